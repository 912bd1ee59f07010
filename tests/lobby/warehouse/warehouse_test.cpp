// The warehouse, as a player uses it, with the lobby server.
#include <gmock/gmock.h>

#include "app/lobby/login.h"
#include "app/lobby/mail.h"
#include "app/town_login.h"
#include "config/tables/items.h"
#include "lobby/bag/coins_module.h"
#include "lobby/farm/farm_module.h"
#include "lobby/mail/mail_module.h"
#include "lobby/shop/shop_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "lobby/warehouse/ware_house_panel.h"
#include "shell/events/windows.h"
#include "shell/post.h"
#include "support/lobby_test.h"
#include "support/screen_rect.h"
#include "ui/framework/app_panel.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::Not;

namespace {

// Items.
constexpr int coins = 2, beans = 10, seed = 1001, wheat = 30201, timber = 30202, axe = 30301, egg = 60001;
constexpr const char *seedName = "小麦种子", *wheatName = "小麦", *timberName = "木材", *eggName = "鸡蛋";

// The buttons that buy the next level and close an item's details, and the tabs of two categories.
constexpr const char *buyLevel = "扩建", *ok = "确定", *materials = "材料", *tools = "工具";

struct WareHouseTest : LobbyTest {
  void Open(PanelType window) {  // with the server's newest list
    WareHouse_Module::GetModule().SendStoreQueryReq();
    RunFrames();
    App_Panel::Instance().ShowWindow(window);
    RunFrames();
  }
  void AddToStore(int item, int count) { server.ChangeItems(account, {{item, count}}, NotifyType_Store); }
  void OpenUseWindow(int useType) {  // the choice of a seed or an egg
    X2MBridge::Post(LMEvent_OpenUseItem_Panel{.UseType = useType});
    RunFrames();
  }
  static constexpr int useSeed = 0, useEgg = 1;
  LobbyAccount& account = server.Account(77);  // the player's
};

struct WareHouseAfterLogin : LobbyTest {
  WareHouseAfterLogin() : LobbyTest(0) {  // 0: not logged in yet
    TownLogin{}.Run(server, hand, [this] { RunFrame(); });
    while (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) RunFrame();
    AccountOf(server, "player_1").store = {{wheat, 3}, {seed, 3}};
  }
};

}  // namespace

TEST_F(WareHouseTest, ShowsItsItemsAndBuysTheNextLevel) {
  for (const int item : {seed, wheat, timber, axe, egg}) account.store[item] = 3;
  Open(PanelType::WindowID_WareHouse);
  // The crops, 15 items in a warehouse for 20, and the next level: its price of 500 coins, and its room for 40 items.
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({eggName, seedName, wheatName, "15/20", "0/500", "扩展仓库容量到:40"}));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(timberName)));
  hand.Press(materials);
  hand.Press(timberName);
  EXPECT_THAT(hand.ReadScreen(),
              IsSupersetOf({"来源：副本", "建造和制作的材料"}));  // where timber is from, and its use
  hand.Press(ok);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("建造和制作的材料")));

  hand.Press(buyLevel);  // he can't pay
  EXPECT_THAT(hand.ReadScreen(), Contains("15/20"));
  server.ChangeItems(account, {{coins, 600}});
  AddToStore(wheat, 4);
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"19/20", "500/500"}));
  hand.Press(buyLevel);
  RunFrames();
  // The third level costs 1000 coins and 20 timber, and has room for 80 items.
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"19/40", "100/1000", "3/20", "扩展仓库容量到:80"}));
  EXPECT_EQ(Player_Module::GetModule().GetCoinNum(CoinType::LumoCoin), 100u);
}

TEST_F(WareHouseTest, ShowsEachItemOnTheScreen) {
  for (const TItem& item : DataTableMgr::Instance().GetAllItem()) {
    if (item.iWarehouseSort > 0) account.store[item.iID] = 1;
  }
  Open(PanelType::WindowID_WareHouse);
  for (const char* const category : {materials, tools}) hand.Press(category);
  RunFrames();
  const Node& window = Node::Find("UIRoot")->GetAllBelow<WareHouse_Panel>().at(0)->GetNode();
  const auto boxes = window.GetAllBelow<WareHouse_Item>();
  EXPECT_GE(boxes.size(), account.store.size());
  ExpectAllFit(window, boxes);
}

TEST_F(WareHouseTest, ScrollsALongListAndOpensAPressedItem) {
  constexpr int itemsPerCategory = 60, firstId = 39000, crops = 1;
  std::string rows = "[Item]\niID iWarehouseSort\n";
  for (int i = 0; i < 2 * itemsPerCategory; ++i) {  // crops, and then materials
    rows += Format("{0} {1}\n", firstId + i, crops + i / itemsPerCategory);
    account.store[firstId + i] = 1;
  }
  AddToSampleGame(rows);
  Open(PanelType::WindowID_WareHouse);
  const Node& window = Node::Find("UIRoot")->GetAllBelow<WareHouse_Panel>().at(0)->GetNode();
  const auto boxes = window.GetAllBelow<WareHouse_Item>();
  ASSERT_EQ(boxes.size(), itemsPerCategory);
  ExpectNoOverlap(boxes);
  const auto isVisible = [&](const WareHouse_Item* box) {
    return ScreenRectOf(box->GetNode()).IsInside(ScreenRectOf(window));
  };
  const auto areDetailsOpen = [&] { return !window.GetAllBelow<WareHouse_OpateItem>().empty(); };
  for (WareHouse_Item* const box : {boxes.front(), boxes.back()}) {
    EXPECT_TRUE(isVisible(box));  // the first box, and later the last one, to which the list has been dragged
    Node& button = box->Btn->GetNode();
    hand.PutFinger(button);
    hand.MoveFinger({5, 5});  // a finger is never quite still
    RunFrames(60);
    hand.LiftFinger();
    EXPECT_TRUE(areDetailsOpen());
    hand.Press(ok);
    hand.Drag(button, {0, 1000});
    EXPECT_FALSE(areDetailsOpen());
  }
  const auto isAtItsTop = [&] { return isVisible(window.GetAllBelow<WareHouse_Item>().front()); };
  EXPECT_FALSE(isAtItsTop());
  hand.Press(materials);
  RunFrames();
  EXPECT_TRUE(isAtItsTop());
  hand.Drag(window.GetAllBelow<WareHouse_Item>().front()->Btn->GetNode(), {0, 1000});
  EXPECT_FALSE(isAtItsTop());
  App_Panel::Instance().CloseWindow(PanelType::WindowID_WareHouse);
  Open(PanelType::WindowID_WareHouse);
  EXPECT_TRUE(isAtItsTop());
}

// The player loses neither crops nor beans. Only a reward for an ad comes without room: he can't get it a second time.
TEST_F(WareHouseTest, TakesNoItemsWithoutRoomUntilTheNextLevel) {
  player.EnterTown();
  account.storeLevel = 2;
  account.store = {{seed, 2}, {timber, 37}};
  server.ChangeItems(account, {{coins, 1000}, {beans, 5}});
  const auto mail = Make<TMailData>();
  mail->vecAccessoryData = {Make<TItemInfo>()};
  mail->vecAccessoryData[0]->iItemId = timber;
  mail->vecAccessoryData[0]->iItemCount = 4;
  SendMail(account, mail);
  Shop_Module::GetModule().Refresh();
  Open(PanelType::WindowID_WareHouse);
  for (const int plot : {1, 2}) {
    Farm_Module::GetModule().GetModuleData().plotToSow = plot;
    Farm_Module::SendReqFarming(seed);
  }
  RunSeconds(110);  // until the wheat is ripe

  const auto harvestFirstPlot = [&] {
    Farm_Module::GetModule().OnContextButton(1);
    RunFrames();
    hand.Press("收割");  // harvest
  };
  constexpr int seedsForBeans = 304;  // an offer of the shop
  const auto buySeeds = [] {
    Shop_Module::GetModule().SendBuySaleItemReq(*Shop_Module::GetModule().Find(seedsForBeans));
  };
  const auto takeFromMail = [&] { Mail_Module::GetModule().SendGetMailAccessoryReq(mail->iMailId, mail->iMailType); };
  const std::function<void()> requests[] = {harvestFirstPlot, buySeeds, takeFromMail};
  constexpr const char* noRoom = "仓库空间不足";
  for (const auto& request : requests) {
    request();
    RunFrames();
    EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({noRoom, "37/40"}));
    RunSeconds(5);  // until this tip has gone
    EXPECT_THAT(hand.ReadScreen(), Not(Contains(noRoom)));
  }
  EXPECT_EQ(account.OwnedCount(beans), 5);
  constexpr bool hasWatchedAd = true;
  Farm_Module::SendReqFarmGet(2, hasWatchedAd);
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains("47/40"));  // 10 wheat

  hand.Press(buyLevel);
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains("27/80"));  // 20 timber less, which the level costs
  for (const auto& request : requests) request();
  RunFrames();
  // 5 bought seeds; 17 pieces of timber and 4 from the mail; 10 wheat from the second plot and 5 from the first.
  EXPECT_EQ(account.store, (std::map{std::pair(seed, 5), {timber, 21}, {wheat, 15}}));
  EXPECT_EQ(account.OwnedCount(beans), 0);
  WareHouse_Module::GetModule().SendStoreQueryReq();
  RunFrames();
  EXPECT_EQ(WareHouse_Module::GetModule().GetModuleData().UsedCapacity, 41);
}

TEST_F(WareHouseTest, BuysNoLevelBeforeThePlayerHasSeenTheCurrentOne) {
  account.storeLevel = 2;
  account.store = {{timber, 20}};
  server.ChangeItems(account, {{coins, 10'000}});
  server.IgnoreNext(E_MSG_ID::E_MSG_ID_STORE_QUERY);  // no reply comes
  Open(PanelType::WindowID_WareHouse);
  hand.Press(buyLevel);
  RunFrames();
  EXPECT_EQ(account.storeLevel, 2);
  Open(PanelType::WindowID_WareHouse);
  hand.Press(buyLevel);  // in the frame in which the list comes
  RunFrames();
  EXPECT_EQ(account.storeLevel, 2);
  RunSeconds(1);
  hand.Press(buyLevel);
  RunFrames();
  EXPECT_EQ(account.storeLevel, 3);
}

TEST_F(WareHouseTest, RequestsARefusedListWhenTheButtonIsPressed) {
  account.store = {{timber, 1000}};
  server.ChangeItems(account, {{coins, 100'000}});
  App_Panel::Instance().ShowWindow(PanelType::WindowID_WareHouse);
  server.RefuseNext(E_MSG_ID::E_MSG_ID_STORE_QUERY, E_SVR_RET_GETUSERDATA_FAILED);
  WareHouse_Module::GetModule().SendStoreQueryReq();
  RunSeconds(2);
  for (const int level : {1, 2}) {  // the first press only requests the list
    hand.Press(buyLevel);
    RunSeconds(2);
    EXPECT_EQ(account.storeLevel, level);
  }
}

TEST_F(WareHouseTest, BuysNoLevelWithinASecondAfterTheLastOne) {
  account.store = {{timber, 20}};
  server.ChangeItems(account, {{coins, 10'000}});
  Open(PanelType::WindowID_WareHouse);
  for (int press = 0; press < 3; ++press) {
    hand.Press(buyLevel);
    RunFrames();
  }
  EXPECT_EQ(account.storeLevel, 2);
  RunSeconds(1);
  hand.Press(buyLevel);
  RunFrames();
  EXPECT_EQ(account.storeLevel, 3);
}

// The press and the reply may come in the same rendered frame.
TEST_F(WareHouseTest, BuysNoLevelInTheFrameInWhichTheLastOneComes) {
  account.store = {{timber, 1000}};
  server.ChangeItems(account, {{coins, 100'000}});
  Open(PanelType::WindowID_WareHouse);
  for (int frames = 0; frames < 12; ++frames) {
    SCOPED_TRACE(frames);
    account.storeLevel = 1;
    WareHouse_Module::GetModule().SendStoreQueryReq();
    RunSeconds(2);
    server.quirks.maxReplySeconds = 0.15;
    hand.Press(buyLevel);
    RunFrames(frames);
    hand.Press(buyLevel);
    server.quirks.maxReplySeconds = 0;
    RunSeconds(1);
    EXPECT_EQ(account.storeLevel, 2);
  }
}

TEST_F(WareHouseAfterLogin, RequestsARefusedListWhenAWindowOpens) {
  const std::pair<const char*, std::function<void()>> windows[] = {
      {wheatName, [] { App_Panel::Instance().ShowWindow(PanelType::WindowID_WareHouse); }},
      {seedName, [] { X2MBridge::Post(LMEvent_OpenUseItem_Panel{.UseType = WareHouseTest::useSeed}); }},
  };
  for (const auto& [expectedItem, open] : windows) {
    WareHouse_Module::GetModule().GetModuleData() = {};  // as if no list had come yet
    server.RefuseNext(E_MSG_ID::E_MSG_ID_STORE_QUERY, E_SVR_RET_FAILED);
    server.DisconnectAll();  // the client logs in again
    RunSeconds(3);
    EXPECT_THAT(WareHouse_Module::GetModule().GetModuleData().GetAllItem(), ElementsAre());
    open();
    RunFrames();
    EXPECT_THAT(hand.ReadScreen(), Contains(expectedItem));
  }
}

// Without the list, the client couldn't tell whether the server has credited the item.
TEST_F(WareHouseAfterLogin, CreditsAnAdsItemOnceThoughTheListWasRefused) {
  WareHouse_Module::GetModule().GetModuleData() = {};  // as if no list had come yet
  server.RefuseNext(E_MSG_ID::E_MSG_ID_STORE_QUERY, E_SVR_RET_FAILED);
  server.DisconnectAll();
  RunSeconds(3);
  constexpr int wheatOffer = 101;  // five wheat
  constexpr bool isForAd = true;
  LoseReplyTo([] { CommonShop_Module::GetModule().SendReqBuySaleItem(wheatOffer, isForAd); });
  RunSeconds(10);
  EXPECT_EQ(AccountOf(server, "player_1").store[wheat], 3 + 5);
}

TEST_F(WareHouseTest, ShowsTheSeedsThoughTheListWasLost) {
  player.EnterTown();
  while (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) RunFrame();
  account.store[seed] = 3;
  const std::function<void()> losses[] = {
      [&] { server.DamageNextReply(E_MSG_ID::E_MSG_ID_STORE_QUERY); },
      [&] { server.RefuseNext(E_MSG_ID::E_MSG_ID_STORE_QUERY, E_SVR_RET_FAILED); },
  };
  for (const auto& lose : losses) {
    WareHouse_Module::GetModule().GetModuleData().msgRspStoreQuery = nullptr;
    lose();
    WareHouse_Module::GetModule().SendStoreQueryReq();
    RunFrames();
    OpenUseWindow(useSeed);
    EXPECT_THAT(hand.ReadScreen(), Contains(seedName));
    App_Panel::Instance().CloseWindow(PanelType::WindowID_UseItem);
  }
}

TEST_F(WareHouseTest, OffersSeedsForAPlotAndEggsForTheRanch) {
  player.EnterTown();
  while (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) RunFrame();
  for (const int item : {seed, wheat, egg}) account.store[item] = 3;
  WareHouse_Module::GetModule().SendStoreQueryReq();
  RunFrames();
  const auto choose = [&](int useType, const char* confirm, const char* item) {
    OpenUseWindow(useType);
    EXPECT_THAT(hand.ReadScreen(), Not(Contains(wheatName)));  // neither a seed nor an egg
    ServiceLog::Take();
    hand.Press(confirm);  // nothing is chosen yet
    EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_UseItem));
    hand.Press(item);
    hand.Press(confirm);
    EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_UseItem));
    return ServiceLog::Take();
  };
  Farm_Module::GetModule().GetModuleData().plotToSow = 1;
  choose(useSeed, "种植", seedName);  // sow
  RunFrames();
  EXPECT_EQ(account.OwnedCount(seed, NotifyType_Store), 2);
  OpenUseWindow(useSeed);
  AddToStore(seed, -2);  // another device has sown them meanwhile
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(seedName)));
  App_Panel::Instance().CloseWindow(PanelType::WindowID_UseItem);
  choose(useEgg, "放养", eggName);                                   // hatch
  EXPECT_THAT(hand.ReadScreen(), Contains("宠物必须在牧场放养！"));  // "pets need a ranch"
}
