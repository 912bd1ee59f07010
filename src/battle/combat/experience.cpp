#include "battle/combat/experience.h"

#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_fight.h"
#include "battle/skill/skill_offers.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/hud.h"
#include "shell/events/windows.h"
#include "shell/post.h"

FP ExpData::ExpToNextLevel() const {
  const auto found = levellist.find(currentlevel);
  return found != levellist.end() ? found->second : FP(-1);
}

static bool IsFightOn() {
  CMapMgr* const map = CMapMgr::Get();
  return map && map->GetRoomFight().ActiveRoom();
}

// Lets the player choose a talent. The window covers all buttons, so it waits for the end of a fight. It shows the
// level that the hero has when it opens: after two levels at once, the same number twice.
static void OfferTalent(const Ref<Entity>& hero, const ExpData& levels) {
  if (hero->IsDisposed()) return;  // he has died for good meanwhile
  constexpr FP untilNextFrame = 0;
  if (IsFightOn()) {
    TimerSystem::Get()->AddDelayToTrrgger([hero, &levels](FP) { OfferTalent(hero, levels); }, untilNextFrame);
  } else {
    // The talents from which the window draws depend on the level, and on those that he has.
    if (hero->IsSelf) CHeroSkillRandom::Instance().Init(dynamic_cast<Player&>(*hero));
    X2MBridge::Post(LMEvent_ShowChoose{.curLevel = levels.currentlevel + 1, .IsSelf = hero->IsSelf});
  }
}

void ExpData::Play(FP amount, Entity& entity) {
  constexpr int newLevelSound = 20034;
  constexpr FP secondsToChoice = 1;
  while (amount != 0 && ExpToNextLevel() >= 0) {  // one round for each level
    const FP max = ExpToNextLevel(), total = currentvalue + amount;
    const bool isLevelUp = total >= max;
    if (isLevelUp) entity.DispatchEvent(EntityEvent::LevelUp, 0, {currentlevel});
    X2MBridge::Post(LMEvent_UpdateExpAdd{.View = entity.EntView,
                                         .originValue = currentvalue,
                                         .curValue = isLevelUp ? FP(0) : total,
                                         .originLevel = currentlevel,
                                         .curLevel = isLevelUp ? currentlevel + 1 : currentlevel,
                                         .curMax = max,
                                         .IsSelf = entity.IsSelf});
    if (!isLevelUp) {
      currentvalue = total;
      return;
    }
    if (entity.IsSelf) CSoundMgr::LPlaySound(newLevelSound);
    TimerSystem::Get()->AddDelayToTrrgger([this, hero = Ref<Entity>(&entity)](FP) { OfferTalent(hero, *this); },
                                          secondsToChoice);
    currentvalue = 0;
    ++currentlevel;
    entity.DataEntity->ExcuteAttributes("MaxLevel", 1);
    amount = total - max;
  }
}

const int CEntityData::initialMaxLevel = 11;  // each level that the hero reaches raises this limit by 1

void CEntityData::InitExp() {
  Exp = 0;
  *exp_data = {.currentlevel = Level, .currentvalue = Exp};
  for (const TExp_exp& row : CDTMgr::Instance().DT_Exp_Exp.GetAllItems()) exp_data->levellist[row.iID] = row.iExp;
}

void CEntityData::AddExp(FP value) {
  ExpAdd += value;
  if (!IsFightOn()) GainLevels();  // otherwise when the room is passed
}

void CEntityData::GainLevels() {
  if (Level == MaxLevel) return;
  exp_data->Play(std::exchange(ExpAdd, 0), *EntSelf);
  Level = exp_data->currentlevel;
  Exp = exp_data->currentvalue;
}

// The fight is won: its experience counts now.
void Player::OnPassRoom(const std::string&, int, const EventArgs&) {
  if (!IsDead()) DataEntity->GainLevels();
}

void Player::OnLevelUpEvent(const std::string&, int, const EventArgs& args) {
  if (!args.empty()) PlayEffect(FX_ID_LEVUP);
}
