#include "battle/objects/traders.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/objects/pickups.h"
#include "battle/world/battle_context.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/events.h"
#include "config/tables/goods.h"
#include "core/log/diagnostic.h"
#include "shell/events/rooms.h"
#include "shell/events/town.h"
#include "shell/post.h"

// --- the merchant

void RoomMerchant::CallAwake() {
  RoomEventObject::CallAwake();
  const auto& table = CDTMgr::Instance().DT_Event_Custom_Demon;
  // Range leaves out its upper end: if the table has several merchants, the last one never comes.
  NpcCfg = table.GetItemByID(RandomMgr::Get().Range(1, table.GetItemCount()));
  if (!NpcCfg) DisableWithError("merchant");
}

// In a team, only this device knows that its player has chosen. On the others, his hero still has the merchant's
// button. So he also has it here, but a press opens no window any more.
bool RoomMerchant::OnDisableOprate(const MLEvent_DisableOprate& event) {
  if (!BattleContext::Get().isTeamBattle || event.nEntityID != ID) return RoomEventObject::OnDisableOprate(event);
  return isDoneForPlayer = true;
}

void RoomMerchant::TriggerOprate(Player& hero) {
  ReleaseButton();
  if (isDoneForPlayer) return;  // also if a friend's hero presses now
  X2MBridge::Post(LMEvent_OnPlalyerOprate{.nEntityID = ID, .PlayerUin = hero.PlayerUinID});
}

// --- booths

void BoothSale::OnBindPhysics(int id) {
  CreateBody(id, {1.5_fp, 5, 1.5_fp}, {});
  good_goods = CDTMgr::Instance().DT_Goods_Goods.GetItemByID(IDType);
}

void BoothSale::CallAwake() {
  RoomEventObject::CallAwake();
  const int players = std::max(1, int(WorldMgr::Get()->GetPlayers().size()));
  constexpr int maxCount = 20;  // more would not fit into any room
  const int count = std::min(RandomBoothCount(players), maxCount);
  // From the middle to both sides. Even counts give -0.5, 0.5, -1.5, 1.5 and so on. Odd ones give 0, -1, 1, -3, 2, -5:
  // from the fourth booth on, there are gaps on one side.
  std::vector<FP> places;
  for (int i = 0; i < count; ++i) {
    if (count % 2 != 0) {
      places.push_back(i % 2 == 0 ? i / 2 : -i);
    } else {
      places.push_back(i % 2 != 0 ? FP(i) / 2 : FP(-i) / 2 - 0.5_fp);
    }
  }
  CreateBooths(places);
  event_Custom_Angels = CDTMgr::Instance().DT_Event_Custom_Angel.RandOneBeanFromPool(count, players);
  for (std::size_t i = 0; i < event_Custom_Angels.size(); ++i) {
    const auto entries = ReadGoods(event_Custom_Angels[i]->sDropList);
    if (entries.empty()) continue;
    const auto advertised =
        PutOnBooth(i, BattleDropObject::CreateDropObjs(entries, DropRule::AtMostOne, EDropItemFrom::eSale));
    if (auto* const pickup = dynamic_cast<ItemPickup*>(advertised.Get())) pickup->CanLookAd = true;
  }
}

// Reads entries such as "0;3;10000": players, booths, weight out of 10,000. An entry counts for all parties, except for
// those with this number of players. So 0 excludes nobody.
int BoothSale::RandomBoothCount(int playerCount) const {
  if (!good_goods) {
    Diagnostic::Error("RandomBoothCount error ! good_goods == null");
    return 0;
  }
  if (good_goods->sArgs.empty()) {
    Diagnostic::Error("RandomBoothCount error ! 配置错误");  // the table is wrong
    return 0;
  }
  int sum = 0;
  for (const auto& fields : CellEntries(good_goods->sArgs, 3, 3)) {
    if (fields[0] == playerCount) continue;
    sum += fields[2];
    if (RandomMgr::Get().Range(0, 10000) < sum) return fields[1];
  }
  return 1;
}

void BoothSale::TriggerOprate(Player& hero) {
  ReleaseButton();
  ShowTips(hero, true);
}
