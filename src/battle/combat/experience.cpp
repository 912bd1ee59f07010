#include "battle/combat/experience.h"

#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/level/room_instance.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/hud.h"
#include "shell/events/windows.h"
#include "shell/post.h"

FP ExpData::getcurrentmax() const {
  if (!levellist) return -1;
  const auto found = levellist->find(currentlevel);
  return found != levellist->end() ? found->second : FP(-1);
}

void ExpData::Play(FP amount, Entity& entity) {
  while (amount != 0 && getcurrentmax() >= 0) {
    const FP max = getcurrentmax(), total = currentvalue + amount;
    const bool up = total >= max;
    if (up) entity.DispatchEvent(EntityEvent::LevelUp, 0, {currentlevel});
    X2MBridge::Post(LMEvent_UpdateExpAdd{.View = entity.EntView,
                                         .originValue = currentvalue,
                                         .curValue = up ? FP(0) : total,
                                         .originLevel = currentlevel,
                                         .curLevel = currentlevel + up,
                                         .curMax = max,
                                         .IsSelf = entity.IsSelf});
    if (!up) {
      currentvalue = total;
      return;
    }
    CSoundMgr::LPlaySound(20034);  // a new level
    // The window for choosing a talent. It shows the level that the hero has then: after two levels at once, the same
    // number twice.
    TimerSystem::Get()->AddDelayToTrrgger(
        [this, keep = Ref<Entity>(&entity)](FP) {
          X2MBridge::Post(LMEvent_ShowChoose{.curLevel = currentlevel + 1, .IsSelf = keep->IsSelf});
        },
        1);
    currentvalue = 0;
    ++currentlevel;
    entity.DataEntity->ExcuteAttributes("MaxLevel", 1);
    amount = total - max;
  }
}

const int CEntityData::initialMaxLevel = 11;  // each level that the hero reaches raises this limit by 1

void CEntityData::InitExp() {
  Exp = 0;
  explist.clear();
  for (const TExp_exp& row : CDTMgr::Instance().DT_Exp_Exp.GetAllItems()) explist[row.iID] = row.iExp;
  exp_data->Init(Level, Exp, explist);
}

void CEntityData::AddExp(FP value) {
  ExpAdd += value;
  const CMapMgr* const map = CMapMgr::Get();
  const CRoomInstance* const room = map ? map->GetCurRoomInstance() : nullptr;
  if (!room || room->RoomState() != ERoomState::eFight) CanLevelUp();  // in a fight: when the room is passed
}

void CEntityData::CanLevelUp() {
  if (Level == MaxLevel) return;
  exp_data->Play(std::exchange(ExpAdd, 0), *EntSelf);
  Level = exp_data->currentlevel;
  Exp = exp_data->currentvalue;
}

// The experience of the fight counts now.
void Player::OnPassRoom(const std::string&, int, const EventArgs&) {
  if (!IsDead()) DataEntity->CanLevelUp();
}

void Player::OnLevelUpEvent(const std::string&, int, const EventArgs& args) {
  if (!args.empty()) PlayEffect(FX_ID_LEVUP);
}
