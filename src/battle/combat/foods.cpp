// Food that a hero eats in battle: it heals, gives energy, or changes an attribute for a while.
#include "battle/combat/foods.h"

#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/level/room_instance.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/frame_time.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/goods.h"
#include "config/tables/items.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"
#include "proto/enums.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/reports.h"
#include "shell/post.h"

namespace {

// Turns the buff rows of eaten food into effects on the hero, and runs them frame by frame.
// AddFoodBuff() decides whether an item may be eaten, fills a FoodBuff with Init(), starts it with
// OnStart() and keeps it in foodBuffs. From then on FrameTick() drives the food and its effects
// until all of them are over, and OnOver() ends the food and takes its icon away. The effects
// reach the hero only through ChangeAttribute(), which looks him up anew for each change.
constexpr struct FoodKind {
  std::string_view key;  // in a buff's row
  FoodBuffType type;
  const char* attribute;  // the change that the hero gets; {0} stands for the value
} kinds[] = {{"HPRecover", FoodBuffType::HP, "HPRecover + {0}"},
             {"MPRecover", FoodBuffType::Energy, "MPRecover + {0}"},
             {"AttackValue", FoodBuffType::Attack, "Attack + {0}"},
             {"AttackSpeed%", FoodBuffType::AttackSpd, "AttackSpeed% + {0}"},
             {"CritDamage%", FoodBuffType::CritStrike, "CritValue% + {0}"},
             {"CriteRate%", FoodBuffType::CritStrikeRate, "CritRate% + {0}"},
             {"ShieldMax", FoodBuffType::ShieldMax, "ShieldMax + {0}"},
             {"MoveSpeed%", FoodBuffType::MoveSpd, "MoveSpeed% + {0}"}};

const FoodKind& FindKind(std::string_view key) {
  const auto* const found = std::ranges::find(kinds, key, &FoodKind::key);
  return found != std::end(kinds) ? *found : kinds[0];  // food with an unknown key heals
}

}  // namespace

// --- one effect

void FoodBuffAction::ChangeAttribute(int64_t amount) const {
  Player* const hero = WorldMgr::Get()->EntHost();
  if (!hero) return;
  // Taking a change back is the same text with the opposite sign: 30 gives "Attack + 30", and -30
  // gives "Attack + -30".
  const std::string change = Format(attribute, amount);
  if (BattleContext::Get().isTeamBattle) {  // all devices have to apply it in the same frame
    hero->BattleData().AddAttrFrame(change);
  } else {
    hero->DataEntity->ExcuteAttributes(change);
  }
}

void FoodBuffAction::StartPortions() {
  StartTime = curTime = WorldMgr::Get()->CurTime();
  lastPortionTime = 0;  // long ago: the first portion comes in the next frame
  hadPortion = false;
}

// HP and energy come in portions. All other effects begin at once, and OnOver() takes them back.
void FoodBuffAction::OnStart() {
  StartPortions();
  if (!ComesInPortions()) ChangeAttribute(value);
}

void FoodBuffAction::OnUpdate() {
  if (isOver) return;
  curTime += FP(LogicFrameDelta) / 1000;
  // The end is checked before a portion is given. With Duration 3 and Interval 1, started at 10 s,
  // short frames bring portions just after 10, 11 and 12 s, and the effect ends just after 13 s
  // without a fourth.
  const bool isTimeUp = Duration > 0 && curTime > StartTime + Duration;
  // An attribute never sets hadPortion, so without a Duration it doesn't end here, but only when
  // FoodBuff::OnOver() ends it.
  const bool hadOnlyPortion = Duration <= 0 && hadPortion;
  if (isTimeUp || hadOnlyPortion) return OnOver();
  if (!ComesInPortions() || curTime <= lastPortionTime + Interval) return;
  ChangeAttribute(value);
  lastPortionTime = curTime;
  hadPortion = true;
}

// Must run once per start: a second call would take an attribute's change back twice. Callers
// check isOver first.
void FoodBuffAction::OnOver() {
  isOver = true;
  if (!ComesInPortions()) ChangeAttribute(-value);
}

void FoodBuffAction::Reset() {
  // An attribute isn't restarted, because StartPortions() doesn't apply its change again, and
  // OnOver() would then take back more than was given.
  if (!CanRestart()) return;
  isOver = false;
  StartPortions();
}

// --- all effects of a food

void FoodBuff::Init(int item, std::string_view buffStrs) {
  itemID = item;
  for (const int id : CellNumbers(buffStrs, ';')) {
    const auto row = CDTMgr::Instance().DT_Buff_Alone.GetItemByID(id);
    if (row && !row->sAttributes.empty()) AddEffect(*row);
  }
}

void FoodBuff::AddEffect(const TBuff_alone& row) {
  const auto words = Split(row.sAttributes, ' ');  // "HPRecover + 1000/50": 50 HP every 1000 ms
  if (words.size() != 3) {
    Diagnostic::Error("[FoodBuff]  GetFoodBuffAction=> attrs.length!=3");
    return;
  }
  const FoodKind& kind = FindKind(words[0]);
  const auto numbers = CellNumbers(words[2], '/');
  if (numbers.empty()) return;
  // A lone number is the value, and Interval stays 0. With two, the interval in ms comes first:
  // "1000/50" gives value 50 and Interval 1.
  const bool hasInterval = numbers.size() > 1;
  FoodBuffAction action;
  action.mBuffType = kind.type;
  action.attribute = kind.attribute;
  action.value = (hasInterval ? numbers[1] : numbers[0]) * CDT_Goods_Goods::GetSymbol(words[1]);
  action.Duration = FP::FromFloat(float(row.iTime) / 1000.0f);
  action.Interval = hasInterval ? FP(numbers[0]) / 1000 : FP(0);
  // Of several effects with the same longest duration, the first provides the icon.
  if (action.Duration > MaxDuration) {
    MaxDuration = action.Duration;
    MaxDurationBuffID = row.iBuffID;
  }
  buffTypeLst.push_back(kind.type);
  ExecuteActions.push_back(action);
}

void FoodBuff::ShowIcon(bool show) const {
  const Player* const hero = WorldMgr::Get()->EntHost();
  if (MaxDurationBuffID < 1 || MaxDuration <= 0 || !hero) return;
  if (show) {
    X2MBridge::Send_LMEvent_AddFoodBuffIcon(hero->mPlayerView, MaxDurationBuffID, MaxDuration.Floor());
  } else {
    X2MBridge::Send_LMEvent_RemoveFoodBuffIcon(hero->mPlayerView, MaxDurationBuffID);
  }
}

// Food that heals over time and also raises Attack may be eaten again, though only the healing
// restarts. If it has a single portion as well, it may not.
bool FoodBuff::IsWorthEatingAgain() const {
  return std::ranges::any_of(ExecuteActions, &FoodBuffAction::CanRestart) &&
         std::ranges::none_of(ExecuteActions, &FoodBuffAction::ComesAtOnce);
}
bool FoodBuff::IsHealPending() const { return std::ranges::any_of(ExecuteActions, &FoodBuffAction::IsPending); }

void FoodBuff::OnStart() {
  for (FoodBuffAction& action : ExecuteActions) action.OnStart();
  ShowIcon(true);
}

void FoodBuff::FrameTick() {
  // An effect that ends in this tick still leaves isFinish false. If the last one ends in tick 10,
  // isFinish becomes true in tick 11, and the component removes the food in tick 12.
  isFinish = true;
  for (FoodBuffAction& action : ExecuteActions) {
    if (action.IsOver()) continue;
    isFinish = false;
    action.OnUpdate();
  }
}

void FoodBuff::OnReset() {
  if (ExecuteActions.empty()) return;
  // Without this, the component would remove a food that had just finished, although its effects
  // run again.
  isFinish = false;
  for (FoodBuffAction& action : ExecuteActions) action.Reset();
  ShowIcon(true);
}

void FoodBuff::OnOver() {
  isFinish = true;
  for (FoodBuffAction& action : ExecuteActions) {
    // Effects that ended by themselves have already taken their change back.
    if (!action.IsOver()) action.OnOver();
  }
  ShowIcon(false);
}

// --- effects of goods and food that come at once. These functions of the tables are here because they need the battle

void CDT_Goods_Goods::GetAttribute(Entity& entity, const GoodData& data) {
  entity.DataEntity->ExcuteAttributes(data.goodType, data.value);
}
void CDT_Goods_Food::GetGoods(Entity& entity, const TGoods_Food& food) {
  for (const std::string& change : CDTMgr::SpliteStrToString(food.sValues, '|')) GetAttribute(entity, change);
}

// --- the component

namespace {

constexpr int notWhileFighting = 10;  // an iUseType

void TakeOutOfBag(int propID, int localPosInt) {
  X2MBridge::Post(LMEvent_ChangeBagItem{.propID = propID, .count = -1, .localPosInt = localPosInt});
}

}  // namespace

// Food with any other iUseType needs only a living hero. Without a current room, the restricted
// kind is refused without a tip.
bool FoodBuffComp::IsAllowToAddFoodBuff(int useType) const {
  auto& hero = static_cast<Player&>(*mEntity);  // only players have this component
  if (hero.IsDead()) return false;
  if (useType != notWhileFighting) return true;
  const CMapMgr* const map = CMapMgr::Get();
  const CRoomInstance* const room = map ? map->GetCurRoomInstance() : nullptr;
  if (!room) return false;
  if (room->RoomState() != ERoomState::eFight) return true;
  X2MBridge::Send_LMEvent_ShowBuffTip(hero.mPlayerView, "战斗中无法使用", 1.5_fp);
  return false;
}

// Every refusal returns before TakeOutOfBag(), so that the item stays in the bag. A new check has
// to keep to this order.
void FoodBuffComp::AddFoodBuff(int itemID, int propID, int localPosInt) {
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(itemID);
  if (!item) return;
  if (!BattleContext::Get().InBattle()) return TakeOutOfBag(propID, localPosInt);  // in the town, food has no effect
  if (!IsAllowToAddFoodBuff(item->iUseType)) return;
  const auto same = std::ranges::find(foodBuffs, itemID, [](const auto& food) { return food->itemID; });
  if (same != foodBuffs.end()) {
    if (!(*same)->IsWorthEatingAgain()) return;
    (*same)->OnReset();
  } else {
    const auto food = Make<FoodBuff>();
    food->Init(itemID, item->sValues);
    // New food ends older food with the same effect, but not before that has healed the hero.
    if (const auto older = FindSameEffect(*food)) {
      if (older->IsHealPending()) return;
      std::erase(foodBuffs, older);
      // Has to come before the new food starts: both may show the icon of the same row, and a
      // later removal could take the new one away.
      older->OnOver();
    }
    food->OnStart();
    foodBuffs.push_back(food);
  }
  TakeOutOfBag(propID, localPosInt);
  constexpr int eatingSound = 20035;
  CSoundMgr::LPlaySound(eatingSound);
  X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE::EN_ACHI_TYPE_USE_FOOD_NUM, 1);
}

// Compares only the types, not the values: foods with HP and Attack and with Attack and ShieldMax
// match because of Attack. Food without effects matches nothing.
Ref<FoodBuff> FoodBuffComp::FindSameEffect(const FoodBuff& fresh) const {
  const auto found = std::ranges::find_if(foodBuffs, [&](const auto& food) {
    return std::ranges::find_first_of(food->GetFoodBuffList(), fresh.GetFoodBuffList()) !=
           food->GetFoodBuffList().end();
  });
  return found != foodBuffs.end() ? *found : nullptr;
}

void FoodBuffComp::FrameTick() {
  // The loop runs over a copy, because erasing from foodBuffs would invalidate its iterators.
  const auto foods = foodBuffs;
  for (const auto& food : foods) {
    if (!food->isFinish) {
      food->FrameTick();
      continue;
    }
    // The effects are over by now, so this only removes the icon.
    food->OnOver();
    std::erase(foodBuffs, food);
  }
}
