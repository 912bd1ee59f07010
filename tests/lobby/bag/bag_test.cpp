// The bag and the balances, with notifications of the lobby server.
#include <gmock/gmock.h>

#include "battle/world/battle_context.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/coins_module.h"
#include "lobby/bag/neutral_module.h"
#include "net/proto_controller.h"
#include "proto/enums.h"
#include "proto/zone.h"
#include "support/config.h"
#include "support/recorder.h"
#include "support/sample_game.h"
#include "support/table_rows.h"
#include "support/ui.h"

using enum E_MSG_ID;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::SizeIs;

namespace {

class BagTest : public UiTest {
 protected:
  enum { bread = items::bread, apple = items::apple, axe = items::axe };

  BagTest() {
    LoadTables("");
    Player_Module::GetModule();  // listens to notifications from now on
  }

  // The tables have three items, of which only the axe wears out. bagSize: slots; empty: no limit.
  static void LoadTables(const std::string& bagSize) {
    constexpr int bagSizeRow = 2001;
    LoadConfig(TableRow("Global", {{"iID", bagSizeRow}, {"sParam1", bagSize}}) + TableRow("Item", {{"iID", bread}}) +
               TableRow("Item", {{"iID", apple}}) +
               TableRow("Item", {{"iID", axe}, {"iUseType", 1}, {"sDurable", "100;5"}}));
  }

  struct Change {
    int slot = 0, id = 0;
    int count = 0;   // that the slot has now
    int change = 0;  // how many came; below 0: how many went
    int wear = 100, uid = 0;
  };
  // Receives a notification that these slots of the bag, or these balances, have changed.
  static void NotifyChanges(EN_NotifyType kind, const std::vector<Change>& changes) {
    const auto group = Make<TChangeTypeInfo>();
    group->usType = kind;
    for (const Change& change : changes) {
      const auto item = Make<TChangeItem>();
      item->usIndex = change.slot;
      item->iID = change.id;
      item->iCurCnt = change.count;
      item->iChangeCnt = change.change;
      item->shWear = int16_t(change.wear);
      item->lUniqID = change.uid;
      group->astChangeItemlist.push_back(item);
    }
    const auto notification = Make<TMsgChangeNotify>();
    notification->astChangeTypeList = {group};
    ProtoController::simuRecvMsg(E_MSG_ID_CHANGE_NOTIFY, notification);
  }

  BackPack_Module& bag = BackPack_Module::GetModule();
  const std::vector<PropData>& items = bag.GetModuleData()._Item;
};

}  // namespace

TEST_F(BagTest, TakesOverTheServersBalances) {
  constexpr int coin = int(CoinType::LumoCoin), bean = int(CoinType::LumoBeans), ticket = int(CoinType::AdTicket);
  constexpr int noCurrency = 7, unknown = 99;
  Player_Module& player = Player_Module::GetModule();
  Recorder recorder;
  Recorder::Take();
  NotifyChanges(NotifyType_Profile, {{.id = bean, .count = 7, .change = 7},
                                     {.id = coin, .count = -5},                 // damaged: counts as 0
                                     {.id = unknown, .count = 1, .change = 1},  // changes no balance
                                     {.id = ticket, .count = 4, .change = 4}});
  EXPECT_THAT(Recorder::Take(), IsSupersetOf({"news LumoBeanChange", "news LumoCoinChange", "news AdTicketChange"}));
  EXPECT_EQ(player.GetCoinNumById(bean), 7u);
  EXPECT_EQ(bag.GetModuleData().GetAllItemCount(coin), 0);  // not -5
  EXPECT_TRUE(player.CheckEnoughCoin(CoinType::LumoCoin, 0));
  EXPECT_TRUE(player.CheckEnoughCoin(CoinType::AdTicket, 4));
  EXPECT_FALSE(player.CheckEnoughCoin(CoinType::AdTicket, 5));

  ErrorLog errors;
  EXPECT_EQ(player.GetCoinNumById(noCurrency), 0u);
  constexpr bool showsTip = false;
  EXPECT_FALSE(player.CheckEnoughCoin(CoinType::GoldCoin, 1, showsTip));
  // "no currency", "gold coins can't be read". They only exist during a run, so the account has none
  EXPECT_THAT(errors.Take(), ElementsAre("非货币类型 itemId:7", "接口缺失 无法得到货币 type:GoldCoin"));
}

TEST_F(BagTest, PassesTheServersChangesToTheBattle) {
  NotifyChanges(NotifyType_Item, {{.slot = 0, .id = bread, .count = 5, .change = 5},
                                  {.slot = 1, .id = axe, .count = 1, .change = 1, .wear = 40, .uid = 9}});
  EXPECT_EQ(items.size(), 2u);
  NotifyChanges(NotifyType_Item, {{.slot = 0, .id = bread, .count = 3, .change = -2},
                                  {.slot = 1, .id = apple, .count = 2, .change = 2},  // in place of the axe
                                  {.slot = 5, .id = axe, .count = 1, .change = 1, .wear = 80, .uid = 11}});
  const std::vector<PropData> expected = {{.Numebr = 3, .Locaposint = 0, .IiD = bread},
                                          {.Numebr = 2, .Locaposint = 1, .IiD = apple},
                                          {.Numebr = 1, .Locaposint = 5, .IiD = axe, .Wear = 80, .UID = 11}};
  EXPECT_EQ(items, expected);
  EXPECT_EQ(BattleContext::Get().bag, expected);
  NotifyChanges(NotifyType_Item, {{.slot = 0, .id = bread, .count = 0, .change = -3}});
  EXPECT_EQ(items.size(), 2u);
}

TEST_F(BagTest, LogsAndLeavesOutDamagedChanges) {
  constexpr int unknown = 777;  // an item that the tables lack
  ErrorLog errors;
  NotifyChanges(NotifyType_Item, {{.slot = 0, .id = apple, .count = 2, .change = 2},
                                  {.slot = 1, .id = unknown, .count = 1, .change = 1},
                                  {.slot = -1, .id = bread, .count = 1, .change = 1},
                                  {.slot = 2, .id = bread, .count = -3, .change = 1}});
  const std::vector<PropData> onlyApples = {{.Numebr = 2, .Locaposint = 0, .IiD = apple}};
  EXPECT_EQ(items, onlyApples);
  EXPECT_EQ(BattleContext::Get().bag, onlyApples);
  EXPECT_THAT(errors.Take(), SizeIs(3));
  NotifyChanges(NotifyType_Item, {{.slot = 0, .id = unknown, .count = 1, .change = 1}});
  EXPECT_THAT(items, IsEmpty());  // the server has replaced the apples
  EXPECT_THAT(errors.Take(), SizeIs(1));
}

TEST_F(BagTest, IsEmptyAfterALogOut) {
  NotifyChanges(NotifyType_Item, {{.slot = 0, .id = bread, .count = 5, .change = 5}});
  EXPECT_EQ(BattleContext::Get().bag.size(), 1u);
  ModuleBase::ClearAllData();  // a part of each log-out
  EXPECT_THAT(items, IsEmpty());
  EXPECT_THAT(BattleContext::Get().bag, IsEmpty());
}

TEST_F(BagTest, IsFullWhenNoSlotAndNoStackHasRoom) {
  LoadTables("3");
  NotifyChanges(NotifyType_Item, {{.slot = 0, .id = bread, .count = 95, .change = 95},
                                  {.slot = 1, .id = apple, .count = 1, .change = 1}});
  EXPECT_FALSE(bag.IsBackPackFull(axe, 1));  // the third slot is free
  NotifyChanges(NotifyType_Item, {{.slot = 2, .id = bread, .count = 96, .change = 96}});
  EXPECT_FALSE(bag.IsBackPackFull(bread, 4));  // 95 + 4 = 99, as many as a slot holds
  EXPECT_TRUE(bag.IsBackPackFull(bread, 5));
  EXPECT_TRUE(bag.IsBackPackFull(axe, 1));
  NotifyChanges(NotifyType_Item, {{.slot = 1, .id = axe, .count = 1, .change = 1, .uid = 7}});
  EXPECT_TRUE(bag.IsBackPackFull(axe, 1));  // two axes need two slots
  LoadTables("many");                       // not a number. Then the server decides what fits
  ErrorLog errors;
  EXPECT_FALSE(bag.IsBackPackFull(axe, 1));
  EXPECT_EQ(errors.Take().size(), 1u);
}

// With this food, the player catches wild animals.
TEST(Creatures, ReadTheirFoodFromTheCell) {
  constexpr int firstFood = 1001, secondFood = 1002, otherItem = 1003;
  // type;item;count;chance in percent. The type isn't used here. The second and third entry are damaged.
  const auto params = Neutral_Module::GetMonsterParams("2;1001;1;30|2;1001;1|x;1;1;1|2;1002;1;60|2;1002;1;70|");
  EXPECT_EQ(params.parameters.size(), 3u);
  EXPECT_EQ(params.GetCatchPRbyFeedID(firstFood), 30);
  EXPECT_EQ(params.GetCatchPRbyFeedID(secondFood), 60);  // the first of its two entries
  EXPECT_EQ(params.GetCatchPRbyFeedID(otherItem), 0);
  EXPECT_TRUE(Neutral_Module::GetMonsterParams("").parameters.empty());
}
