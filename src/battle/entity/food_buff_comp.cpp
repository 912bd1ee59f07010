/*
 * Keeps the foods that act on a hero. Eating one in battle first passes the check on its use type;
 * then a running food of the same id is reset, or a new one is started after an older one with a
 * shared effect has made room. The bag is told last, so a refused food stays in it. FrameTick()
 * drives the foods and takes out the finished ones.
 */
#include "battle/entity/food_buff_comp.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/level/room_instance.h"
#include "battle/run.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "shell/events/reports.h"
#include "shell/post.h"

namespace {

constexpr int notWhileFighting = 10;  // a use type

void ChangeItem(int propID, int localPosInt) {
  X2MBridge::Post(LMEvent_ChangeBagItem{.propID = propID, .count = -1, .localPosInt = localPosInt});
}

}  // namespace

bool FoodBuffComp::IsAllowToAddFoodBuff(int useType) const {
  if (useType != notWhileFighting) return true;
  const CMapMgr* const map = CMapMgr::Get();
  const CRoomInstance* const room = map ? map->GetCurRoomInstance() : nullptr;
  if (!room) return false;
  if (room->RoomState() != ERoomState::eFight) return true;
  X2MBridge::Send_LMEvent_ShowBuffTip(static_cast<Player*>(mEntity)->mPlayerView, "战斗中无法使用", 1.5_fp);
  return false;
}

void FoodBuffComp::AddFoodBuff(int buffID, int propID, int localPosInt) {
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(buffID);
  if (!item) return;
  if (!BattleRun::Get().InBattle()) return ChangeItem(propID, localPosInt);
  if (!IsAllowToAddFoodBuff(item->iUseType)) return;
  const auto same = std::ranges::find(foodBuffs, buffID, [](const auto& food) { return food->foodBuffID; });
  if (same != foodBuffs.end()) {
    (*same)->OnReset();
  } else {
    const auto food = Make<FoodBuff>();
    food->Init(buffID, item->sValues);
    // The older food ends before OnStart(), so a shared effect is over before it begins anew.
    CoverBuffOfSameEffect(*food);
    food->OnStart();
    foodBuffs.push_back(food);
  }
  ChangeItem(propID, localPosInt);
}

// The first that shares an effect with the new one makes room for it.
void FoodBuffComp::CoverBuffOfSameEffect(const FoodBuff& fresh) {
  const auto older = std::ranges::find_if(foodBuffs, [&](const auto& food) {
    return std::ranges::find_first_of(food->GetFoodBuffList(), fresh.GetFoodBuffList()) !=
           food->GetFoodBuffList().end();
  });
  if (older == foodBuffs.end()) return;
  // Copied before the erase, which makes the iterator invalid, since OnOver() still needs the
  // food.
  const auto food = *older;
  foodBuffs.erase(older);
  food->OnOver();
}

void FoodBuffComp::FrameTick() {
  // The loop runs over a copy, because the erase below would break an iteration over foodBuffs
  // itself.
  const auto foods = foodBuffs;
  for (const auto& food : foods) {
    // A food that finishes during its tick is ended in the next call.
    if (!food->isFinish) {
      food->FrameTick();
      continue;
    }
    food->OnOver();
    std::erase(foodBuffs, food);
  }
}
