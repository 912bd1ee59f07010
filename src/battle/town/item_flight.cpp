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

void LobbyItemFly(int itemId, TSVector dropPos, FP zOffset, FP flyTime, std::function<void()> flySucc,
                  std::function<void()> flyFail) {
  constexpr int weapon = 3;  // iItemType
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(itemId);
  if (!row) return flyFail();
  const BaseEntity* const wareHouse = row->iItemType != weapon ? GetLobbyEntity(CangKu) : nullptr;
  const auto drop = BattleDropObject::CreateItem(itemId, {.uin = BattleContext::Get().uin});
  drop->ItemCanOperate = !wareHouse;
  std::vector<Weak<CGameObjFoodEntity4001>> items;
  for (const auto& made : WorldMgr::Get()->LobbyDrop(dropPos + TSVector{0, 0, zOffset}, {drop})) {
    if (auto* const item = dynamic_cast<CGameObjFoodEntity4001*>(made.Get())) items.push_back(item);
  }
  TimerSystem& timers = *TimerSystem::Get();
  if (!wareHouse) return void(timers.AddDelayToTrrgger([=](FP) { flySucc(); }, 1));
  timers.AddDelayToTrrgger(
      [=, &timers, target = wareHouse->Position()](FP) {
        for (const auto& item : items) {
          if (item) FlyItem(*item, target, flyTime);
        }
        timers.AddDelayToTrrgger(
            [=](FP) {
              for (const auto& item : items) {
                if (!item) continue;
                item->CanOperate = true;  // otherwise it isn't ticked, and stays
                item->SetIsDeleate(true);
              }
              flySucc();
            },
            flyTime);
      },
      1);
}

void FlyItem(const CGameObjFoodEntity4001& item, TSVector worldPos, FP flyTime) {
  if (!item.Item_Data || !item.BaseEntView) return;
  X2MBridge::Post(
      LMEvent_MoveLobbyObj{.View = item.BaseEntView, .TargetWorldPos = worldPos, .FlyTime = flyTime.ToFloat()});
}
