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

enum { coins = 2, beans = 10, seed = 1001, wheat = 30201, timber = 30202, axe = 30301, egg = 60001 };

struct WareHouseTest : LobbyTest {
  void Open(PanelType window) {
    WareHouse_Module::GetModule().SendStoreQueryReq();
    RunFrames();
    App_Panel::Instance().ShowWindow(window);
    RunFrames();
  }
  void AddToStore(int item, int count) { server.ChangeItems(account, {{item, count}}, NotifyType_Store); }
  LobbyAccount& account = server.Account(77);
};

struct WareHouseAfterLogin : LobbyTest {
  WareHouseAfterLogin() : LobbyTest(0) {
    TownLogin{}.Run(server, hand, [this] { RunFrame(); });
    while (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) RunFrame();
    AccountOf(server, "player_1").store = {{wheat, 3}, {seed, 3}};
  }
};

}  // namespace

TEST_F(WareHouseTest, ShowsItsItemsAndBuysTheNextLevel) {
  for (const int item : {seed, wheat, timber, axe, egg}) account.store[item] = 3;
  Open(PanelType::WindowID_WareHouse);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"鸡蛋", "小麦种子", "小麦", "15/20", "0/500", "扩展仓库容量到:40"}));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("木材")));
  hand.Press("材料");
  hand.Press("木材");
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"来源：副本", "建造和制作的材料"}));
  hand.Press("确定");
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("建造和制作的材料")));

  hand.Press("扩建");  // he can't pay
  EXPECT_THAT(hand.ReadScreen(), Contains("15/20"));
  server.ChangeItems(account, {{coins, 600}});
  AddToStore(wheat, 4);
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"19/20", "500/500"}));
  hand.Press("扩建");
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"19/40", "100/1000", "3/20", "扩展仓库容量到:80"}));
  EXPECT_EQ(Player_Module::GetModule().GetCoinNum(CoinType::LumoCoin), 100u);
}

TEST_F(WareHouseTest, ShowsEachItemOnTheScreen) {
  for (const TItem& item : DataTableMgr::Instance().GetAllItem()) {
    if (item.iWarehouseSort > 0) account.store[item.iID] = 1;
  }
  Open(PanelType::WindowID_WareHouse);
  for (const char* const category : {"材料", "工具"}) hand.Press(category);
  RunFrames();
  const Node& window = Node::Find("UIRoot")->GetAllBelow<WareHouse_Panel>().at(0)->GetNode();
  const auto boxes = window.GetAllBelow<WareHouse_Item>();
  EXPECT_GE(boxes.size(), account.store.size());
  ExpectAllFit(window, boxes);
}

TEST_F(WareHouseTest, ScrollsALongListAndOpensAPressedItem) {
  constexpr int kinds = 60;
  std::string rows = "[Item]\niID iWarehouseSort\n";
  for (int kind = 0; kind < 2 * kinds; ++kind) {
    rows += Format("{0} {1}\n", 39000 + kind, 1 + kind / kinds);
    account.store[39000 + kind] = 1;
  }
  AddToSampleGame(rows);
  Open(PanelType::WindowID_WareHouse);
  const Node& window = Node::Find("UIRoot")->GetAllBelow<WareHouse_Panel>().at(0)->GetNode();
  const auto boxes = window.GetAllBelow<WareHouse_Item>();
  ASSERT_EQ(boxes.size(), kinds);
  ExpectNoOverlap(boxes);
  const auto isSeen = [&](const WareHouse_Item* box) {
    return ScreenRectOf(box->GetNode()).IsInside(ScreenRectOf(window));
  };
  const auto isOpen = [&] { return !window.GetAllBelow<WareHouse_OpateItem>().empty(); };
  for (WareHouse_Item* const box : {boxes.front(), boxes.back()}) {
    EXPECT_TRUE(isSeen(box));
    Node& thing = box->Btn->GetNode();
    hand.PutFinger(thing);
    hand.MoveFinger({5, 5});  // a finger is never quite still
    RunFrames(60);
    hand.LiftFinger();
    EXPECT_TRUE(isOpen());
    hand.Press("确定");
    hand.Drag(thing, {0, 1000});
    EXPECT_FALSE(isOpen());
  }
  const auto isAtItsTop = [&] { return isSeen(window.GetAllBelow<WareHouse_Item>().front()); };
  EXPECT_FALSE(isAtItsTop());
  hand.Press("材料");
  RunFrames();
  EXPECT_TRUE(isAtItsTop());
  hand.Drag(window.GetAllBelow<WareHouse_Item>().front()->Btn->GetNode(), {0, 1000});
  EXPECT_FALSE(isAtItsTop());
  App_Panel::Instance().CloseWindow(PanelType::WindowID_WareHouse);
  Open(PanelType::WindowID_WareHouse);
  EXPECT_TRUE(isAtItsTop());
}

// The player loses neither crops nor beans. Only what he has watched an ad for comes without room.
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
  for (const int soil : {1, 2}) {
    Farm_Module::GetModule().GetModuleData().plotToSow = soil;
    Farm_Module::SendReqFarming(seed);
  }
  RunSeconds(110);

  const std::function<void()> gifts[] = {
      [&] {
        Farm_Module::GetModule().OnContextButton(1);
        RunFrames();
        hand.Press("收割");
      },
      [] { Shop_Module::GetModule().SendBuySaleItemReq(*Shop_Module::GetModule().Find(304)); },
      [&] { Mail_Module::GetModule().SendGetMailAccessoryReq(mail->iMailId, mail->iMailType); },
  };
  for (const auto& ask : gifts) {
    ask();
    RunFrames();
    EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"仓库空间不足", "37/40"}));
    RunSeconds(5);
    EXPECT_THAT(hand.ReadScreen(), Not(Contains("仓库空间不足")));
  }
  EXPECT_EQ(account.OwnedCount(beans), 5);
  Farm_Module::SendReqFarmGet(2, true);
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains("47/40"));

  hand.Press("扩建");
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains("27/80"));
  for (const auto& ask : gifts) ask();
  RunFrames();
  EXPECT_EQ(account.store, (std::map{std::pair(int(seed), 5), {timber, 21}, {wheat, 15}}));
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
  hand.Press("扩建");
  RunFrames();
  EXPECT_EQ(account.storeLevel, 2);
  Open(PanelType::WindowID_WareHouse);
  hand.Press("扩建");  // in the frame in which the list comes
  RunFrames();
  EXPECT_EQ(account.storeLevel, 2);
  RunSeconds(1);
  hand.Press("扩建");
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
    hand.Press("扩建");
    RunSeconds(2);
    EXPECT_EQ(account.storeLevel, level);
  }
}

TEST_F(WareHouseTest, BuysNoLevelWithinASecondAfterTheLastOne) {
  account.store = {{timber, 20}};
  server.ChangeItems(account, {{coins, 10'000}});
  Open(PanelType::WindowID_WareHouse);
  for (int press = 0; press < 3; ++press) {
    hand.Press("扩建");
    RunFrames();
  }
  EXPECT_EQ(account.storeLevel, 2);
  RunSeconds(1);
  hand.Press("扩建");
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
    hand.Press("扩建");
    RunFrames(frames);
    hand.Press("扩建");
    server.quirks.maxReplySeconds = 0;
    RunSeconds(1);
    EXPECT_EQ(account.storeLevel, 2);
  }
}

TEST_F(WareHouseAfterLogin, RequestsARefusedListWhenAWindowOpens) {
  const std::pair<const char*, std::function<void()>> looks[] = {
      {"小麦", [] { App_Panel::Instance().ShowWindow(PanelType::WindowID_WareHouse); }},
      {"小麦种子", [] { X2MBridge::Post(LMEvent_OpenUseItem_Panel{.UseType = 0}); }},
  };
  for (const auto& [thing, look] : looks) {
    WareHouse_Module::GetModule().GetModuleData() = {};
    server.RefuseNext(E_MSG_ID::E_MSG_ID_STORE_QUERY, E_SVR_RET_FAILED);
    server.DisconnectAll();  // the client logs in again
    RunSeconds(3);
    EXPECT_THAT(WareHouse_Module::GetModule().GetModuleData().GetAllItem(), ElementsAre());
    look();
    RunFrames();
    EXPECT_THAT(hand.ReadScreen(), Contains(thing));
  }
}

// Without the list, the client couldn't tell whether the server has credited the item.
TEST_F(WareHouseAfterLogin, CreditsAnAdsItemOnceThoughTheListWasRefused) {
  WareHouse_Module::GetModule().GetModuleData() = {};
  server.RefuseNext(E_MSG_ID::E_MSG_ID_STORE_QUERY, E_SVR_RET_FAILED);
  server.DisconnectAll();
  RunSeconds(3);
  LoseReplyTo([] { CommonShop_Module::GetModule().SendReqBuySaleItem(101, true); });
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
    X2MBridge::Post(LMEvent_OpenUseItem_Panel{.UseType = 0});
    RunFrames();
    EXPECT_THAT(hand.ReadScreen(), Contains("小麦种子"));
    App_Panel::Instance().CloseWindow(PanelType::WindowID_UseItem);
  }
}

TEST_F(WareHouseTest, OffersSeedsForAPlotAndEggsForTheRanch) {
  player.EnterTown();
  while (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) RunFrame();
  for (const int item : {seed, wheat, egg}) account.store[item] = 3;
  WareHouse_Module::GetModule().SendStoreQueryReq();
  RunFrames();
  // use: 0 for a seed, 1 for an egg.
  const auto choose = [&](int use, const char* confirm, const char* item) {
    X2MBridge::Post(LMEvent_OpenUseItem_Panel{.UseType = use});
    RunFrames();
    EXPECT_THAT(hand.ReadScreen(), Not(Contains("小麦")));
    ServiceLog::Take();
    hand.Press(confirm);  // nothing is chosen yet
    EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_UseItem));
    hand.Press(item);
    hand.Press(confirm);
    EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_UseItem));
    return ServiceLog::Take();
  };
  Farm_Module::GetModule().GetModuleData().plotToSow = 1;
  choose(0, "种植", "小麦种子");
  RunFrames();
  EXPECT_EQ(account.OwnedCount(seed, NotifyType_Store), 2);
  X2MBridge::Post(LMEvent_OpenUseItem_Panel{.UseType = 0});
  RunFrames();
  AddToStore(seed, -2);  // sown by a machine meanwhile
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("小麦种子")));
  App_Panel::Instance().CloseWindow(PanelType::WindowID_UseItem);
  choose(1, "放养", "鸡蛋");
  EXPECT_THAT(hand.ReadScreen(), Contains("宠物必须在牧场放养！"));
}
