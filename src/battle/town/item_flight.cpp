/*
 * Lays an item on the ground and plays its way into the warehouse with two timers, the second
 * started by the first. The callbacks hold weak references and tell the view to move the item,
 * then remove it and report the end.
 */
#include "battle/town/item_flight.h"

#include "battle/level/drop_chances.h"
#include "battle/objects/pickups.h"
#include "battle/town/houses.h"
#include "battle/world/battle_context.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "shell/events/town.h"
#include "shell/post.h"

void LobbyItemFly(int itemId, TSVector workshopPos, std::function<void()> onEnd) {
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(itemId);
  if (!row) return onEnd();
  constexpr int weaponType = 3;  // in iItemType
  // Null for a weapon as well as for a town without a warehouse, so both cases take the short way
  // below.
  const BaseEntity* const warehouse = row->iItemType != weaponType ? GetLobbyEntity(CangKu) : nullptr;
  const bool flies = warehouse != nullptr;

  // Lay the item down in front of the workshop.
  const auto drop = BattleDropObject::CreateItem(itemId, {.uin = BattleContext::Get().uin});
  // An item that is going to fly can't be taken by the hero while it rests.
  drop->ItemCanOperate = !flies;
  constexpr TSVector toFront{0, 0, -3};
  // Weak, because an item may be gone when a timer fires; each callback checks again.
  std::vector<Weak<ItemPickup>> items;
  for (const auto& dropped : WorldMgr::Get()->LobbyDrop(workshopPos + toFront, {drop})) {
    if (auto* const item = dynamic_cast<ItemPickup*>(dropped.Get())) items.push_back(item);
  }

  constexpr FP restTime = 1, flyTime = 2;  // s
  TimerSystem& timers = *TimerSystem::Get();
  if (!flies) {
    timers.AddDelayToTrrgger([=](FP) { onEnd(); }, restTime);
    return;
  }

  // Let it rest, fly and vanish.
  timers.AddDelayToTrrgger(
      [=, &timers, target = warehouse->Position()](FP) {
        for (const auto& item : items) {
          if (item) FlyItem(*item, target, flyTime);
        }
        // Started only now, so the flight time counts from take-off: onEnd comes 1 + 2 = 3 s after
        // the drop, but after 1 s if the item stays.
        timers.AddDelayToTrrgger(
            [=](FP) {
              for (const auto& item : items) {
                if (item) RemoveShownItem(*item);
              }
              onEnd();
            },
            flyTime);
      },
      restTime);
}

// Without data or a view nothing is posted; the second timer still removes the item.
void FlyItem(const ItemPickup& item, TSVector worldPos, FP flyTime) {
  if (!item.Item_Data || !item.BaseEntView) return;
  X2MBridge::Post(
      LMEvent_MoveLobbyObj{.View = item.BaseEntView, .TargetWorldPos = worldPos, .FlyTime = flyTime.ToFloat()});
}

void RemoveShownItem(ItemPickup& item) {
  item.CanOperate = true;  // otherwise the item isn't ticked, and its tick removes it
  item.RemoveFromWorld();
}
