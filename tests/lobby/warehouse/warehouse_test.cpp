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
#include "lobby/warehouse/use_item_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "lobby/warehouse/ware_house_panel.h"
#include "shell/events/windows.h"
#include "shell/post.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"
#include "support/screen_rect.h"
#include "ui/framework/app_panel.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::Not;

namespace {

using items::wheat, items::timber, items::egg;
constexpr int coins = 2, beans = 10, seed = items::wheatSeed;
constexpr const char *seedName = "小麦种子", *wheatName = "小麦", *timberName = "木材", *eggName = "鸡蛋";

// The buttons that buy the next level and close an item's details, and the tabs of the categories.
constexpr const char *buyLevel = "扩建", *ok = "确定", *crops = "农作物", *materials = "材料", *tools = "工具";

void OpenChoice(int kind) {  // the window in which the player chooses a seed or an egg
  X2MBridge::Post(LMEvent_OpenUseItem_Panel{.UseType = kind});
}

struct WareHouseTest : LobbyTest {
  void Open(PanelType window) {  // with the server's newest list
    WareHouse_Module::GetModule().SendStoreQueryReq();
    RunFrames();
    App_Panel::Instance().ShowWindow(window);
    RunFrames();
  }
  // Each level costs more than the last one. So the button ignores presses for a second after the window has got a new
  // price. Otherwise the player could press twice, and pay a price that he hasn't read.
  void WaitUntilPriceIsRead() { RunSeconds(1); }
  void AddToStore(int item, int count) { server.ChangeItems(account, {{item, count}}, NotifyType_Store); }
  static WareHouse_Panel& Window() { return *Node::Find("UIRoot")->GetAllBelow<WareHouse_Panel>().at(0); }
  static std::vector<WareHouse_Item*> Boxes() { return Window().GetNode().GetAllBelow<WareHouse_Item>(); }
  LobbyAccount& account = server.Account(77);  // the player's
};

// The player has logged in himself. So after a lost connection, the client logs in again and requests all lists.
struct WareHouseAfterLogin : LobbyTest {
  WareHouseAfterLogin() : LobbyTest(0) {  // 0: not logged in yet
    TownLogin{}.Run(server, hand, [this] { RunFrame(); });
    EXPECT_TRUE(RunUntil([] { return !App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading); }));
    Account().store = {{wheat, 3}, {seed, 3}};
  }
  void LogInAgainWithoutList() {  // after a lost connection, and the server refuses the warehouse's list
    WareHouse_Module::GetModule().GetModuleData() = {};  // as if no list had come before
    server.RefuseNext(E_MSG_ID::E_MSG_ID_STORE_QUERY, E_SVR_RET_FAILED);
    server.DisconnectAll();
    RunSeconds(3);  // until the client has logged in again
  }
  LobbyAccount& Account() { return AccountOf(server, TownLogin().account); }
};

}  // namespace

TEST_F(WareHouseTest, ShowsTheItemsOfACategoryAndTheirDetails) {
  for (const int item : {seed, wheat, timber, items::axe, egg}) account.store[item] = 3;
  Open(PanelType::WindowID_WareHouse);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({eggName, seedName, wheatName, "15/20"}));  // the crops; 15 items in all
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(timberName)));
  hand.Press(materials);
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(wheatName)));
  hand.Press(timberName);
  constexpr const char *origin = "来源：副本", *use = "建造和制作的材料";
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({origin, use}));
  hand.Press(ok);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(use)));
}

// The layout of the window comes from artists, who may leave the first tab on.
TEST_F(WareHouseTest, MarksTheChosenCategoryWhateverTheArtShows) {
  const Node& art = Assets::FindTemplate("Prefab/UI/WareHouse/WareHouse_Panel")->Child("offset");
  art.Child("Toggle_Crop").Require<Toggle>().Set(true);
  Open(PanelType::WindowID_WareHouse);
  EXPECT_NE(hand.Find(crops).Require<Text>().color, hand.Find(materials).Require<Text>().color);
}

TEST_F(WareHouseTest, SellsTheNextLevel) {
  Open(PanelType::WindowID_WareHouse);
  // The second level costs 500 coins, and has room for 40 items.
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"0/20", "0/500", "扩展仓库容量到:40"}));
  hand.Press(buyLevel);  // the player can't pay
  RunFrames();
  EXPECT_EQ(account.storeLevel, 1);
  server.ChangeItems(account, {{coins, 600}});
  AddToStore(wheat, 4);
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"4/20", "500/500"}));  // of the coins, never more than needed
  hand.Press(buyLevel);
  RunFrames();
  // The third level costs 1000 coins and 20 timber, and has room for 80 items.
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"4/40", "100/1000", "0/20", "扩展仓库容量到:80"}));
  EXPECT_EQ(Player_Module::GetModule().GetCoinNum(CoinType::LumoCoin), 100u);
}

TEST_F(WareHouseTest, ShowsEachItemOnTheScreen) {
  for (const TItem& item : DataTableMgr::Instance().GetAllItem()) {
    if (item.iWarehouseSort > 0) account.store[item.iID] = 1;
  }
  Open(PanelType::WindowID_WareHouse);
  std::size_t itemCount = 0;
  for (const char* const category : {crops, materials, tools}) {
    if (category != crops) hand.Press(category);
    RunFrames();
    for (const WareHouse_Item* const box : Boxes())
      itemCount += box->Btn->GetNode().IsActive();  // empty boxes aren't active
    ExpectAllFit(Window().GetNode(), Boxes());
  }
  EXPECT_EQ(itemCount, account.store.size());
}

struct WareHouseWithManyItemsTest : WareHouseTest {
  WareHouseWithManyItemsTest() {
    constexpr int firstId = 39000, cropCategory = 1;
    std::string rows = "[Item]\niID iWarehouseSort\n";
    for (int i = 0; i < 2 * itemsPerCategory; ++i) {  // crops, and then materials
      rows += Format("{0} {1}\n", firstId + i, cropCategory + i / itemsPerCategory);
      account.store[firstId + i] = 1;
    }
    AddToSampleGame(rows);
    Open(PanelType::WindowID_WareHouse);
  }
  static bool IsVisible(const WareHouse_Item& box) {
    return ScreenRectOf(box.GetNode()).IsInside(ScreenRectOf(Window().GetNode()));
  }
  static bool IsAtItsTop() { return IsVisible(*Boxes().front()); }
  void ScrollDown() { hand.Drag(Boxes().front()->Btn->GetNode(), {0, 1000}); }
  static constexpr int itemsPerCategory = 60;
};

TEST_F(WareHouseWithManyItemsTest, OpensAPressedItemButNotADraggedOne) {
  const auto boxes = Boxes();
  ASSERT_EQ(boxes.size(), itemsPerCategory);
  ExpectNoOverlap(boxes);
  const auto areDetailsOpen = [] { return !Window().GetNode().GetAllBelow<WareHouse_OpateItem>().empty(); };
  for (WareHouse_Item* const box : {boxes.front(), boxes.back()}) {
    EXPECT_TRUE(IsVisible(*box));  // the last box is visible after the first one was dragged
    Node& button = box->Btn->GetNode();
    hand.PutFinger(button);
    hand.MoveFinger({5, 5});  // a finger is never quite still
    RunFrames(60);            // a long press counts, too
    hand.LiftFinger();
    EXPECT_TRUE(areDetailsOpen());
    hand.Press(ok);
    hand.Drag(button, {0, 1000});
    EXPECT_FALSE(areDetailsOpen());
  }
}

TEST_F(WareHouseWithManyItemsTest, AnotherCategoryAndANewWindowBeginAtTheTop) {
  ScrollDown();
  EXPECT_FALSE(IsAtItsTop());
  hand.Press(materials);
  RunFrames();
  EXPECT_TRUE(IsAtItsTop());
  ScrollDown();
  EXPECT_FALSE(IsAtItsTop());
  App_Panel::Instance().CloseWindow(PanelType::WindowID_WareHouse);
  Open(PanelType::WindowID_WareHouse);
  EXPECT_TRUE(IsAtItsTop());
}

// While the warehouse is full, a harvest, a purchase and an item from a mail are refused, and the player loses neither
// crops nor beans. Only the reward for an ad comes without room, since he has watched the ad already.
TEST_F(WareHouseTest, TakesNoItemsWithoutRoomUntilTheNextLevel) {
  player.EnterTown();
  account.storeLevel = 2;
  account.store = {{seed, 2}, {timber, 37}};  // without the seeds, there is room for 3 more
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
  RunSeconds(110);  // the wheat is ripe after 100 s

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
  Farm_Module::SendReqFarmGet(2, hasWatchedAd);  // only the second plot, so that the first is still ripe below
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
  EXPECT_EQ(WareHouse_Module::GetModule().GetModuleData().UsedCapacity, 5 + 21 + 15);
}

// --- the next level. WaitUntilPriceIsRead() tells why the button doesn't always work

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
  hand.Press(buyLevel);  // the list has come less than a second ago
  RunFrames();
  EXPECT_EQ(account.storeLevel, 2);
  WaitUntilPriceIsRead();
  hand.Press(buyLevel);
  RunFrames();
  EXPECT_EQ(account.storeLevel, 3);
}

TEST_F(WareHouseTest, BuysALevelAsSoonAsTheWindowHasOpened) {
  account.storeLevel = 2;
  account.store = {{timber, 20}};
  server.ChangeItems(account, {{coins, 10'000}});
  Open(PanelType::WindowID_WareHouse);
  hand.Press(buyLevel);
  RunFrames();
  EXPECT_EQ(account.storeLevel, 3);
}

TEST_F(WareHouseTest, BuysNoLevelWithinASecondAfterTheLastOne) {
  account.store = {{timber, 20}};
  server.ChangeItems(account, {{coins, 10'000}});
  Open(PanelType::WindowID_WareHouse);
  for (int press = 0; press < 3; ++press) {  // the first press buys a level, and the others are ignored
    hand.Press(buyLevel);
    RunFrames();
  }
  EXPECT_EQ(account.storeLevel, 2);
  WaitUntilPriceIsRead();
  hand.Press(buyLevel);
  RunFrames();
  EXPECT_EQ(account.storeLevel, 3);
}

// Between the two presses are 0 to 11 rendered frames. So the second press comes before the reply to the first one, in
// the same frame as this reply, or after it. The button has to ignore it in each case.
TEST_F(WareHouseTest, BuysOneLevelWhenThePlayerPressesTwice) {
  account.store = {{timber, 1000}};
  server.ChangeItems(account, {{coins, 100'000}});
  Open(PanelType::WindowID_WareHouse);
  std::set<bool> hadReply;  // at the second press
  for (int frames = 0; frames < 12; ++frames) {
    SCOPED_TRACE(frames);
    account.storeLevel = 1;
    WareHouse_Module::GetModule().SendStoreQueryReq();
    RunSeconds(2);
    server.quirks.maxReplySeconds = 0.15;  // less than 11 frames
    hand.Press(buyLevel);
    RunFrames(frames);
    hadReply.insert(WareHouse_Module::GetModule().GetModuleData().StoreLevel == 2);
    hand.Press(buyLevel);
    server.quirks.maxReplySeconds = 0;
    RunSeconds(1);
    EXPECT_EQ(account.storeLevel, 2);
  }
  EXPECT_EQ(hadReply.size(), 2u);  // both cases have occurred
}

// --- a list that was refused or lost

TEST_F(WareHouseAfterLogin, RequestsARefusedListWhenAWindowOpens) {
  const std::pair<const char*, std::function<void()>> windows[] = {
      {wheatName, [] { App_Panel::Instance().ShowWindow(PanelType::WindowID_WareHouse); }},
      {seedName, [] { OpenChoice(UseItem_Module::ChoosesSeed); }},
  };
  for (const auto& [expectedItem, open] : windows) {
    LogInAgainWithoutList();
    EXPECT_THAT(WareHouse_Module::GetModule().GetModuleData().GetAllItem(), ElementsAre());
    open();
    RunFrames();
    EXPECT_THAT(hand.ReadScreen(), Contains(expectedItem));
    App_Panel::Instance().CloseWindow(PanelType::WindowID_WareHouse);
  }
}

TEST_F(WareHouseAfterLogin, RequestsARefusedListWhenTheButtonIsPressed) {
  Account().store = {{timber, 1000}};
  server.ChangeItems(Account(), {{coins, 100'000}});
  App_Panel::Instance().ShowWindow(PanelType::WindowID_WareHouse);
  LogInAgainWithoutList();
  for (const int level : {1, 2}) {  // the first press only requests the list
    hand.Press(buyLevel);
    RunSeconds(2);
    EXPECT_EQ(Account().storeLevel, level);
  }
}

// If the reply about an ad's item is lost, the client looks into the warehouse's list whether the server has credited
// the item. If not, the client requests it again.
TEST_F(WareHouseAfterLogin, CreditsAnAdsItemOnceThoughTheListWasRefused) {
  LogInAgainWithoutList();
  constexpr int wheatOffer = 101;  // five wheat
  constexpr bool isForAd = true;
  LoseReplyTo([] { CommonShop_Module::GetModule().SendReqBuySaleItem(wheatOffer, isForAd); });
  RunSeconds(10);  // until the client has the list
  EXPECT_EQ(Account().store[wheat], 3 + 5);
}

TEST_F(WareHouseTest, ShowsTheSeedsThoughTheListWasLost) {
  GoToTown();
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
    OpenChoice(UseItem_Module::ChoosesSeed);
    RunFrames();
    EXPECT_THAT(hand.ReadScreen(), Contains(seedName));
    App_Panel::Instance().CloseWindow(PanelType::WindowID_UseItem);
  }
}

struct ChoiceTest : WareHouseTest {
  ChoiceTest() {
    GoToTown();
    for (const int item : {seed, wheat, egg}) account.store[item] = 3;
    WareHouse_Module::GetModule().SendStoreQueryReq();
    RunFrames();
  }
  void Open(int kind) {
    OpenChoice(kind);
    RunFrames();
  }
  void Choose(const char* item, const char* confirm) {
    hand.Press(confirm);  // does nothing, since nothing is chosen yet
    EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_UseItem));
    hand.Press(item);
    hand.Press(confirm);
    EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_UseItem));
  }
};

TEST_F(ChoiceTest, OffersOnlySeedsForAPlot) {
  Open(UseItem_Module::ChoosesSeed);
  for (const char* const other : {wheatName, eggName}) EXPECT_THAT(hand.ReadScreen(), Not(Contains(other)));
  Farm_Module::GetModule().GetModuleData().plotToSow = 1;
  Choose(seedName, "种植");  // sow
  RunFrames();
  EXPECT_EQ(account.OwnedCount(seed, NotifyType_Store), 2);
}

TEST_F(ChoiceTest, OffersOnlyEggsForTheRanch) {
  Open(UseItem_Module::ChoosesEgg);
  for (const char* const other : {wheatName, seedName}) EXPECT_THAT(hand.ReadScreen(), Not(Contains(other)));
  Choose(eggName, "放养");                                           // hatch
  EXPECT_THAT(hand.ReadScreen(), Contains("宠物必须在牧场放养！"));  // "pets need a ranch": the hero isn't there
}

TEST_F(ChoiceTest, OffersNoSeedThatAnotherDeviceHasSown) {
  Open(UseItem_Module::ChoosesSeed);
  EXPECT_THAT(hand.ReadScreen(), Contains(seedName));
  AddToStore(seed, -3);
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(seedName)));
}
