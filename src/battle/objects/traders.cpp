#include "battle/objects/traders.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/objects/pickups.h"
#include "battle/objects/weighted_choice.h"
#include "battle/world/battle_context.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/events.h"
#include "config/tables/goods.h"
#include "core/log/diagnostic.h"
#include "shell/events/rooms.h"
#include "shell/post.h"

// --- the merchant

void RoomMerchant::CallAwake() {
  RoomEventObject::CallAwake();
  const auto& table = CDTMgr::Instance().DT_Event_Custom_Demon;
  const int count = table.GetItemCount();
  if (count > 0) NpcCfg = &table.GetAllItems()[std::size_t(RandomMgr::Get().Range(0, count))];
  if (!NpcCfg) DisableWithError("merchant");
}

void RoomMerchant::TriggerOprate(Player& hero) {
  ReleaseButton();
  if (isDoneForPlayer) return;  // also if a friend's hero presses now
  X2MBridge::Post(LMEvent_OnPlalyerOprate{.nEntityID = ID, .PlayerUin = hero.PlayerUinID});  // opens the window
}

std::vector<eFakeEventIdDefs> RoomMerchant::EventKeys() const { return {EventId::M2L_DisableOprate}; }

bool RoomMerchant::HandleEvent(BaseEvent& event) {
  if (event.EventKey() != EventId::M2L_DisableOprate) return eventPassedOn;
  if (event.As<MLEvent_DisableOprate>().nEntityID != ID) return eventPassedOn;
  OnOfferChosen();
  return eventConsumed;
}

// In a team, the other devices don't know what this player has chosen, and his hero still gets the merchant's button
// there. The button has to be the same on all devices. So he also gets it here, but a press opens no window any more.
void RoomMerchant::OnOfferChosen() {
  if (BattleContext::Get().isTeamBattle) {
    isDoneForPlayer = true;
  } else {
    bEnableOprate = false;
  }
}

// --- booths

// How many booths there are, from a cell with entries such as "2;3;10000": players, booths, weight out of 10,000. Only
// the entries for this party count. If there are none, all do.
static int DrawBoothCount(const Row<TGoods_Goods>& row, int players) {
  if (!row) {
    Diagnostic::Error("RandomBoothCount error ! good_goods == null");
    return 0;
  }
  if (row->sArgs.empty()) {
    Diagnostic::Error("RandomBoothCount error ! 配置错误");  // the table is wrong
    return 0;
  }
  struct Choice {
    int players, booths, weight;
  };
  std::vector<Choice> choices;
  for (const auto& fields : CellEntriesOfSize(row->sArgs, 3)) choices.push_back({fields[0], fields[1], fields[2]});
  const auto isForOthers = [&](const Choice& choice) { return choice.players != players; };
  if (!std::ranges::all_of(choices, isForOthers)) std::erase_if(choices, isForOthers);
  const Choice* const choice = ChooseByWeight(choices, &Choice::weight, RandomMgr::Get().Range(0, 10000));
  constexpr int maxBooths = 20;  // more would not fit into any room
  return choice ? std::min(choice->booths, maxBooths) : 1;
}

// From the middle to both sides. Even counts give -0.5, 0.5, -1.5, 1.5 and so on. Odd ones give 0, -1, 1, -2, 2.
static std::vector<FP> BoothPlaces(int count) {
  std::vector<FP> places;
  for (int i = 0; i < count; ++i) {
    if (count % 2 != 0) {
      places.push_back(i % 2 == 0 ? i / 2 : -(i + 1) / 2);
    } else {
      places.push_back(i % 2 != 0 ? FP(i) / 2 : FP(-i) / 2 - 0.5_fp);
    }
  }
  return places;
}

void BoothSale::CallAwake() {
  RoomEventObject::CallAwake();
  const int players = std::max(1, int(WorldMgr::Get()->GetPlayers().size()));
  const int count = DrawBoothCount(CDTMgr::Instance().DT_Goods_Goods.GetItemByID(IDType), players);
  booths.Build(*this, BoothPlaces(count));
  event_Custom_Angels = CDTMgr::Instance().DT_Event_Custom_Angel.RandOneBeanFromPool(count, players);
  for (std::size_t booth = 0; booth < event_Custom_Angels.size(); ++booth) {
    const auto entries = ReadGoods(*this, event_Custom_Angels[booth]->sDropList);
    if (entries.empty()) continue;
    const auto pickup =
        booths.LayGoods(booth, BattleDropObject::CreateDropObjs(entries, DropRule::AtMostOne, EDropItemFrom::eSale));
    auto* const item = dynamic_cast<ItemPickup*>(pickup.Get());
    if (item && booths.IsForAd(booth)) item->CanLookAd = true;
  }
}

void BoothSale::OnDispose() {
  RoomEventObject::OnDispose();
  booths.Remove();
}

// The hero gets the button again at his next step. The text stays until he walks away.
void BoothSale::TriggerOprate(Player& hero) {
  ReleaseButton();
  ShowTips(hero, true);
}

void BoothSale::OnButtonChanged(Player& hero, bool gets) {
  RoomEventObject::OnButtonChanged(hero, gets);
  if (!gets) ShowTips(hero, false);
}

void BoothSale::OnPlayerMove(Player& hero) {
  RoomEventObject::OnPlayerMove(hero);
  // The hero has walked away before he got the button again, or another hero has it now.
  if (!Serves(hero) && readers.contains(hero.ID)) ShowTips(hero, false);
}

void BoothSale::ShowTips(const Player& reader, bool show) {
  if (show) {
    readers.insert(reader.ID);
  } else {
    readers.erase(reader.ID);
  }
  X2MBridge::Post(LMEvent_OnPlalyerOprate{.nEntityID = ID, .bShow = show, .PlayerUin = reader.PlayerUinID});
}
