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
#include "support/ui.h"

using enum E_MSG_ID;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;

namespace {

class BagTest : public UiTest {
 protected:
  enum { bread = 30101, apple = 30102, axe = 30301 };

  // The bag has 3 slots (row 2001), and only the axe wears out.
  BagTest() {
    LoadConfig(R"(
[Global]
iID sParam1
2001 3

[Item]
iID sDurable
30101 ""
30102 ""
30301 100;5
)");
    Player_Module::GetModule();  // listens from now on
  }

  static Ref<TChangeItem> MakeChange(int slot, int id, int count, int by, int wear = 100, int uid = 0) {
    const auto made = Make<TChangeItem>();
    made->usIndex = slot;
    made->iID = id;
    made->iCurCnt = count;
    made->iChangeCnt = by;
    made->shWear = int16_t(wear);
    made->lUniqID = uid;
    return made;
  }
  static void NotifyChanges(int type, std::initializer_list<Ref<TChangeItem>> changes) {
    const auto news = Make<TMsgChangeNotify>();
    const auto kind = Make<TChangeTypeInfo>();
    kind->usType = type;
    kind->astChangeItemlist = changes;
    news->astChangeTypeList = {kind};
    ProtoController::simuRecvMsg(E_MSG_ID_CHANGE_NOTIFY, news);
  }

  BackPack_Module& bag = BackPack_Module::GetModule();
  const std::vector<PropData>& items = bag.GetModuleData()._Item;
};

}  // namespace

TEST_F(BagTest, TakesOverTheServersBalances) {
  Player_Module& player = Player_Module::GetModule();
  Recorder recorder;
  Recorder::Take();
  NotifyChanges(NotifyType_Profile,
                {MakeChange(0, 10, 7, 7), MakeChange(0, 2, -5, 0), MakeChange(0, 99, 1, 1), MakeChange(0, 12, 4, 4)});
  EXPECT_THAT(Recorder::Take(), IsSupersetOf({"news LumoBeanChange", "news LumoCoinChange", "news AdTicketChange"}));
  EXPECT_EQ(player.GetCoinNumById(10), 7u);
  EXPECT_EQ(bag.GetModuleData().GetAllItemCount(2), 0);
  EXPECT_TRUE(player.CheckEnoughCoin(CoinType::LumoCoin, 0, true));
  EXPECT_TRUE(player.CheckEnoughCoin(CoinType::AdTicket, 4, true));
  EXPECT_FALSE(player.CheckEnoughCoin(CoinType::AdTicket, 5, true));

  ErrorLog errors;
  EXPECT_EQ(player.GetCoinNumById(7), 0u);
  EXPECT_FALSE(player.CheckEnoughCoin(CoinType::GoldCoin, 1, false));
  EXPECT_THAT(errors.Take(), ElementsAre("非货币类型 itemId:7", "接口缺失 无法得到货币 type:GoldCoin"));
}

TEST_F(BagTest, PassesTheServersChangesToTheBattle) {
  ErrorLog errors;
  NotifyChanges(NotifyType_Item, {MakeChange(0, bread, 5, 5), MakeChange(1, axe, 1, 1, 40, 9), MakeChange(2, 777, 1, 1),
                                  MakeChange(-1, bread, 1, 1)});
  EXPECT_EQ(items.size(), 2u);
  // Counts alone change in a slot that keeps its item; another item brings its own wear and id.
  NotifyChanges(NotifyType_Item,
                {MakeChange(0, bread, 3, -2), MakeChange(1, apple, 2, 2, 100, 0), MakeChange(5, axe, 1, 1, 80, 11),
                 MakeChange(6, bread, -3, 1), MakeChange(7, 778, 1, 1)});
  const std::vector<PropData> now = {{.Numebr = 3, .Locaposint = 0, .IiD = bread},
                                     {.Numebr = 2, .Locaposint = 1, .IiD = apple},
                                     {.Numebr = 1, .Locaposint = 5, .IiD = axe, .Wear = 80, .UID = 11}};
  EXPECT_EQ(items, now);
  EXPECT_EQ(BattleContext::Get().bag, now);
  NotifyChanges(NotifyType_Item, {MakeChange(0, bread, 0, -3)});
  EXPECT_EQ(items.size(), 2u);
  NotifyChanges(NotifyType_Item, {MakeChange(1, 777, 1, 1)});  // an unknown item replaces the apples
  EXPECT_EQ(items.size(), 1u);
  EXPECT_EQ(errors.Take().size(), 5u);  // one for each invalid entry

  ModuleBase::ClearAllData();
  EXPECT_THAT(items, IsEmpty());
  EXPECT_THAT(BattleContext::Get().bag, IsEmpty());
}

// A slot holds up to 99 items, but in a full bag, a pick-up may only fill it to 98.
TEST_F(BagTest, IsFullWhenNoSlotAndNoStackHasRoom) {
  NotifyChanges(NotifyType_Item, {MakeChange(0, bread, 95, 95), MakeChange(1, apple, 1, 1)});
  EXPECT_FALSE(bag.IsBackPackFull(axe, 1));
  NotifyChanges(NotifyType_Item, {MakeChange(2, bread, 96, 96)});
  EXPECT_FALSE(bag.IsBackPackFull(bread, 3));
  EXPECT_TRUE(bag.IsBackPackFull(bread, 4));  // 95 + 4 = 99
  EXPECT_TRUE(bag.IsBackPackFull(axe, 1));
  LoadConfig("[Global]\niID sParam1\n2001 many\n");
  ErrorLog errors;
  EXPECT_FALSE(bag.IsBackPackFull(axe, 1));
  EXPECT_EQ(errors.Take().size(), 1u);
}

TEST(Creatures, ReadTheirFoodFromTheCell) {
  const auto params = Neutral_Module::GetMonsterParams("2;1001;1;30|2;1001;1|x;1;1;1|2;1002;1;60|2;1002;1;70|");
  EXPECT_EQ(params.parameters.size(), 3u);
  EXPECT_EQ(params.GetCatchPRbyFeedID(1001), 30);
  EXPECT_EQ(params.GetCatchPRbyFeedID(1002), 60);
  EXPECT_EQ(params.GetCatchPRbyFeedID(1003), 0);
  EXPECT_TRUE(Neutral_Module::GetMonsterParams("").parameters.empty());
}
