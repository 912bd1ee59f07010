#include <gmock/gmock.h>

#include "app/lobby/first_steps.h"
#include "app/lobby/login.h"
#include "app/pilot.h"
#include "app/town_login.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/town/people.h"
#include "battle/town/town_context.h"
#include "battle/world/battle_context.h"
#include "battle/world/game_mgr.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "core/config/save_local_data.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/coins_module.h"
#include "lobby/farm/farm_module.h"
#include "lobby/first_steps/battle_guide_manager.h"
#include "lobby/first_steps/battle_guide_module.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/login/login_panel.h"
#include "lobby/services/ads.h"
#include "lobby/services/voice.h"
#include "lobby/shop/shop_module.h"
#include "lobby/team/battle_module.h"
#include "lobby/team/team_up_module.h"
#include "net/lobby_codec.h"
#include "net/proto_controller.h"
#include "platform/engine/settings.h"
#include "platform/net/socket.h"
#include "platform/services/services.h"
#include "platform/text.h"
#include "proto/account.h"
#include "proto/counts.h"
#include "proto/role.h"
#include "proto/single_play.h"
#include "proto/zone.h"
#include "support/bad_link.h"
#include "support/lobby_test.h"
#include "support/recorder.h"
#include "support/wait_for.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "view/controls/skill_btns.h"
#include "view/marl_game_view_mgr.h"

using enum E_MSG_ID;
using enum PanelType;
using testing::AnyOf;
using testing::Contains;
using testing::ElementsAre;
using testing::Not;

void RegisterLogin(LobbyServer& server);  // registers its usual replies

namespace {

// --- the login window
constexpr const char *accountField = "账号", *passwordField = "密码";
constexpr const char *loginButton = "登录", *registerButton = "注册";
constexpr const char* guestButton = "游客注册";  // registers a guest: the server makes up his name and password
constexpr const char* noticeButton = "公告";
constexpr const char *phoneField = "手机号", *phoneLoginButton = "手机登录";  // in a part that no button opens

// --- a new player's first hero
constexpr int ranger = 1001;
constexpr const char *rangersName = "妮妮", *wardensName = "卡卡";
constexpr const char *randomNameButton = "随机", *enterGameButton = "进入游戏";

// --- other windows
constexpr const char* okButton = "确定";  // also tries again to connect, or closes the message after a log-out
constexpr const char* startRunButton = "开始战斗";

constexpr int beans = int(CoinType::LumoBeans), adTickets = int(CoinType::AdTicket);
constexpr int wheat = 30201, bread = 30101, axe = 30301;
constexpr int wheatOffer = 101, offeredWheat = 5;  // the merchant sells 5 wheat

constexpr int64_t notLoggedIn = 0;  // in place of an account: the client shows the login window

// The player takes the reward of a run. The client reports it until the server has credited the items.
void TakeRunReward(const std::vector<PropData>& items) {
  BackPack_Module::GetModule().SendChangeItemReq(items, OrginType::Battle);
}
void TakeRunReward(int item, int count) { TakeRunReward({{.Numebr = count, .IiD = item}}); }

void RequestAdTickets() {  // the client does this after each ad
  constexpr bool showsTickets = false;
  Shop_Module::GetModule().SendBuyAdTicketByWatchAdReq(showsTickets);
}
void BuyWheatForAd() {
  constexpr bool hasWatchedAd = true;
  CommonShop_Module::GetModule().SendReqBuySaleItem(wheatOffer, hasWatchedAd);
}

struct LoginTest : LobbyTest {
  LoginTest() : LobbyTest(notLoggedIn) {
    SaveLocalData::DeleteKey("dorn_vok_account_number");  // the device remembers no account
    Login_Module::bFirstLogin = true;
  }
  ~LoginTest() override { FrameSyncMgr::pilot = {}; }
  void WaitForLoginWindow() {
    while (!IsOpen(WindowID_Login)) RunFrame();
    RunFrame();
  }
  // Registers an account that has done the first steps. Its name and password stay in the login window's fields.
  void Register(const std::string& account) {
    hand.Type(accountField, account);
    hand.Type(passwordField, "password");
    hand.Press(registerButton);
    RunSeconds(0.2);
    SkipFirstSteps(AccountOf(server, account));
  }
  // Registers an account, logs in, and waits for the town.
  void LogIn(const std::string& account) {
    TownLogin{.account = account}.Run(server, hand, [this] { RunFrame(); });
  }
  // The same with a new player. He comes to the intro, which is followed by the choice of his hero.
  void LogInAsNewPlayer(const std::string& account) {
    TownLogin{.account = account, .stopsAtIntro = true}.Run(server, hand, [this] { RunFrame(); });
  }
  // For use after a login, which sends many requests: the client handles one reply in each frame.
  void WaitForReplies(double seconds) { RunSeconds(seconds); }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  // The names of the accounts that the device remembers, the last used one first.
  std::vector<std::string> RememberedAccounts() {
    std::vector<std::string> names;
    for (const auto& account : LoginAccounts::GetModule().All()) names.push_back(account.sAccount);
    return names;
  }
  // --- what the town only has when the server has replied to its requests
  static bool HasPeople() {
    constexpr int pangda = 2002;
    return GetNpc(pangda) != nullptr;
  }
  static bool HasFarm() {
    constexpr std::size_t plotsInTown = 18;
    return Farm_Module::GetModule().GetModuleData().spawnedPlots.size() == plotsInTown;
  }
  static bool IsTownComplete() {
    return HasPeople() && TownContext::Get().store && !BattleContext::Get().tasks.empty() && HasFarm();
  }
  // The client handles one message in each frame. So the next reply has to wait until it has handled 20 others.
  static void DelayNextReply(LobbyClient& client) {
    for (int i = 0; i < 20; ++i) client.SendReply(E_MSG_ID_HELLO, TMsgResHello());
  }
  // Opens a part of the login window that no button opens, and returns it.
  template <class Part>
  Part& ShowPart() {
    WaitForLoginWindow();
    for (const auto& root : Node::Roots()) {
      for (Part* const part : root->GetAllBelow<Part>(true)) {
        part->GetNode().SetActive(true);
        return *part;
      }
    }
    throw Failure("no such part");
  }
};

}  // namespace

TEST_F(LoginTest, EntersTheTownAndEntersAgainAfterALostConnection) {
  LogIn("player_1");
  EXPECT_TRUE(CGameBoot::IsLobbyState());
  EXPECT_FALSE(IsOpen(WindowID_Login));
  EXPECT_GT(Login_Module::Uin, 0);
  EXPECT_EQ(Login_Module::ZoneId, 1);
  EXPECT_TRUE(RoleEditing_Module::GetModule().GetModuleData().currSelectRole);

  int entries = 0, hellos = 0;
  server.OnPlayerEnter([&](LobbyAccount&) { ++entries; });
  server.On(E_MSG_ID_HELLO, [&](LobbyClient& client, const TMsgReqHello&) {
    ++hellos;
    client.SendReply(E_MSG_ID_HELLO, TMsgResHello());
  });
  const Component* const town = CGameBoot::Instance()->Launcher();
  std::vector<std::string> rewardedAds;
  const auto tryToWatch = [&](const char* ad) {  // RIZeRezeded: the ads
    const bool isShown = RIZeRezeded::ShowAd([&rewardedAds, ad](AdPlayState) { rewardedAds.push_back(ad); },
                                             QVAdTypeEnum::Reward, AdSituationEnum::Shop);
    RunSeconds(1);
    return isShown;
  };

  // The server can't be reached for a minute. The player watches an ad meanwhile.
  server.Close();
  RunSeconds(1);
  EXPECT_TRUE(tryToWatch("first"));
  EXPECT_FALSE(tryToWatch("second"));  // refused, since the first ad hasn't given its reward yet
  EXPECT_THAT(rewardedAds, ElementsAre());
  RunSeconds(58);
  ASSERT_TRUE(IsOpen(WindowID_CommonPopPanel));  // asks whether to try again

  server.Open();
  hand.Press(okButton);
  RunSeconds(45);  // hellos are sent every 20 s
  EXPECT_EQ(entries, 1);
  EXPECT_GE(hellos, 2);
  EXPECT_EQ(CGameBoot::Instance()->Launcher(), town);  // the same scene goes on
  EXPECT_THAT(rewardedAds, ElementsAre("first"));
}

TEST_F(LoginTest, EntersAgainWhenTheServerAsksForIt) {
  LogIn("player_1");
  WaitForReplies(3);
  int entries = 0;
  server.OnPlayerEnter([&](LobbyAccount&) { ++entries; });
  for (int expectedEntries = 1; expectedEntries < 3; ++expectedEntries) {
    server.Push(Login_Module::Uin, E_MSG_ID_PUSH_RELOGIN, *Make<TMsgPushReLoginNotify>());
    RunSeconds(3);
    EXPECT_EQ(entries, expectedEntries);
  }
}

TEST_F(LoginTest, EntersAgainOnEachNewConnection) {
  LogIn("player_1");
  WaitForReplies(3);
  int entries = 0;
  server.OnPlayerEnter([&](const LobbyAccount& account) {
    if (entries++ == 0) DelayNextReply(*account.client);
  });
  server.DisconnectAll();
  while (entries == 0) RunFrame();
  RunFrame();
  server.DisconnectAll();  // before the client has handled the reply to the first entry
  RunSeconds(4);
  EXPECT_EQ(entries, 2);

  server.RefuseNext(E_MSG_ID_ENTER_GAME, E_SVR_RET_LOGIN_OVERLOAD);
  server.DisconnectAll();
  RunSeconds(2);
  server.DisconnectAll();  // before the client tries again after the refusal
  RunSeconds(20);
  EXPECT_EQ(entries, 3);
}

// The server replies twice to the first entry, and then the connection ends. The second reply must not count for the
// next entry.
TEST_F(LoginTest, IgnoresTheReplyToAnEntryOnAnOlderConnection) {
  LogIn("player_1");
  WaitForReplies(3);
  int entries = 0;
  server.OnPlayerEnter([&](const LobbyAccount& account) {
    if (entries++ > 0) return;
    DelayNextReply(*account.client);
    account.client->SendReply(E_MSG_ID_ENTER_GAME, TMsgResEnterGame());
  });
  server.DisconnectAll();
  while (entries == 0) RunFrame();
  RunFrame();
  server.RefuseNext(E_MSG_ID_ENTER_GAME, E_SVR_RET_TOKEN_EXPIRE);
  server.DisconnectAll();
  RunSeconds(4);
  EXPECT_FALSE(Login_Control::IsLogined);
}

TEST_F(LoginTest, StopsRepeatingTheReportOfARewardUntilAnotherOneIsAdded) {
  LogIn("player_1");
  WaitForReplies(3);
  int entries = 0, reports = 0;
  bool doesReply = false;
  server.OnPlayerEnter([&](const LobbyAccount&) { ++entries; });
  server.On(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, [&](LobbyClient& client, const TMsgReqBatchChangeItemNum&) {
    ++reports;
    if (doesReply) client.SendReply(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, TMsgResBatchChangeItemNum());
  });
  const auto expectAfterNextReward = [&](int expectedEntries, int expectedReports) {  // since the start of the test
    TakeRunReward(beans, 1);
    RunSeconds(100);
    EXPECT_EQ(std::pair(entries, reports), std::pair(expectedEntries, expectedReports));
  };
  // Without a reply, the client enters the game again, and the server's new lists show whether the reward was credited.
  // If not, the client reports it once more. It enters only once for each reward, until the player earns another one.
  expectAfterNextReward(1, 2);  // reported, one entry, reported again
  expectAfterNextReward(3, 4);  // an entry for the first reward, another one for the second
  doesReply = true;
  expectAfterNextReward(4, 7);  // one more entry; all three are reported, and get their replies
}

TEST_F(LoginTest, ReportsTheNextRewardWhenAnEarlierOneGetsNoReply) {
  LogIn("player_1");
  WaitForReplies(3);
  const int breadBefore = AccountOf(server, "player_1").OwnedCount(bread);
  server.On(E_MSG_ID_WATCH_AD, [](LobbyClient&, const TMsgReqWatchAD&) {});  // never replies
  RequestAdTickets();
  RunSeconds(20);
  TakeRunReward(bread, 1);
  RunSeconds(100);
  EXPECT_EQ(AccountOf(server, "player_1").OwnedCount(bread), breadBefore + 1);
}

TEST_F(LoginTest, GetsTheTicketsOfTwoAdsWhenTheSecondReplyIsLost) {
  LogIn("player_1");
  WaitForReplies(3);
  constexpr int ticketsOfAnAd = 2;
  LobbyAccount& account = AccountOf(server, "player_1");
  const int ticketsBefore = account.OwnedCount(adTickets);
  int requests = 0;
  server.On(E_MSG_ID_WATCH_AD, [&](LobbyClient& client, const TMsgReqWatchAD&) {
    ++requests;  // the first one is for the first ad, the others are for the second
    if (requests == 2) return client.Close();
    if (requests == 3) server.ChangeItems(account, {{adTickets, ticketsOfAnAd}});
    client.SendReply(E_MSG_ID_WATCH_AD, TMsgResWatchAD());
  });
  for (int ad = 0; ad < 2; ++ad) RequestAdTickets();
  RunSeconds(0.5);
  server.ChangeItems(account, {{adTickets, ticketsOfAnAd}});  // those of the first ad, long after its reply
  RunSeconds(20);
  EXPECT_EQ(account.OwnedCount(adTickets), ticketsBefore + 2 * ticketsOfAnAd);
}

TEST_F(LoginTest, GetsTheGoodsForAnAdWhenTheConnectionIsLost) {
  LogIn("player_1");
  WaitForReplies(3);
  const Ref offer = Shop_Module::GetModule().AdShopGoods(AdShopGroupType::Free).at(0);
  const auto countOwned = [&] { return AccountOf(server, "player_1").OwnedCount(offer->iItemId); };
  const int ownedBefore = countOwned();
  for (bool* const fault : {&server.ignoresRequests, &server.dropsReplies}) {  // loses the request, or its reply
    *fault = true;
    Shop_Module::GetModule().BuyForAd(*offer);
    RunSeconds(1);
    *fault = false;
    server.DisconnectAll();
    RunSeconds(10);
  }
  const int countInOffer = CDTMgr::Instance().DT_SaleItem.GetDataById(offer->iSaleId)->iItemNum;
  EXPECT_EQ(countOwned(), ownedBefore + 2 * countInOffer);
}

TEST_F(LoginTest, GetsTheMerchantsGoodsForAnAdWhenTheConnectionIsLost) {
  LogIn("player_1");
  WaitForReplies(3);
  const int wheatBefore = AccountOf(server, "player_1").OwnedCount(wheat, NotifyType_Store);
  server.ignoresRequests = true;
  BuyWheatForAd();
  RunSeconds(1);
  server.ignoresRequests = false;
  server.DisconnectAll();
  RunSeconds(10);
  EXPECT_EQ(AccountOf(server, "player_1").OwnedCount(wheat, NotifyType_Store), wheatBefore + offeredWheat);
}

TEST_F(LoginTest, ReportsALostRewardAgainWhenThePlayerFindsTheSameItem) {
  LogIn("player_1");
  WaitForReplies(3);
  const int breadBefore = AccountOf(server, "player_1").OwnedCount(bread);
  server.IgnoreNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM);
  TakeRunReward(bread, 1);
  BackPack_Module::GetModule().PickUp({.Numebr = 1, .IiD = bread});  // must not be mistaken for the reward
  RunSeconds(40);
  EXPECT_EQ(AccountOf(server, "player_1").OwnedCount(bread), breadBefore + 2);
}

TEST_F(LoginTest, ReportsALostRewardAgainWhenABrokenToolComesBack) {
  LogIn("player_1");
  WaitForReplies(3);
  LobbyAccount& account = AccountOf(server, "player_1");
  BackPack_Module& bag = BackPack_Module::GetModule();
  server.ChangeItems(account, {{axe, 1}});
  RunSeconds(1);
  PropData brokenAxe = *bag.GetModuleData().Find({.IiD = axe});
  brokenAxe.Wear = 0;
  server.IgnoreNext(E_MSG_ID_ITEM_WEAR_UPDATA);  // so the server's next list still has the axe
  bag.UpdateItemWear(brokenAxe);
  RunSeconds(40);
  const int beansBefore = account.OwnedCount(beans);
  server.IgnoreNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM);
  // The broken axe, which the next list brings back, must not be mistaken for the axe of this reward.
  TakeRunReward({{.Numebr = 1, .IiD = axe}, {.Numebr = 5, .IiD = beans}});
  RunSeconds(60);
  EXPECT_EQ(account.OwnedCount(beans), beansBefore + 5);
}

TEST_F(LoginTest, ReportsWhatHappensBeforeThePlayerHasEnteredAgain) {
  LogIn("player_1");
  LobbyAccount& account = AccountOf(server, "player_1");
  server.ChangeItems(account, {{axe, 1}});
  WaitForReplies(3);
  int finishedRuns = 0;
  server.On(E_MSG_ID_SINGLE_PLAY_FINISH, [&](LobbyClient& client, const TMsgReqSinglePlayFinish&) {
    ++finishedRuns;
    client.SendReply(E_MSG_ID_SINGLE_PLAY_FINISH, TMsgResSinglePlayFinish());
  });
  const int lostConnection = QVNetwork::Instance()->ConnectionNumber();
  server.DisconnectAll();
  while (QVNetwork::Instance()->ConnectionNumber() == lostConnection) RunFrame();

  // There is a new connection, but the player hasn't entered the game on it yet. He begins a run, breaks his axe, and
  // finishes the run.
  Battle_Module::GetModule().SendSingleGameStartReq();
  PropData tool = BackPack_Module::GetModule().GetModuleData()._Item.back();
  ASSERT_EQ(tool.IiD, axe);
  tool.Wear = 0;
  BackPack_Module::GetModule().UpdateItemWear(tool);
  constexpr bool isWon = true;
  Battle_Module::GetModule().SendGameOver(isWon);
  RunSeconds(20);
  EXPECT_EQ(account.OwnedCount(axe), 0);
  EXPECT_EQ(finishedRuns, 1);
}

TEST_F(LoginTest, EntersAgainWhenTheReplyToTheEntryWasDamaged) {
  LogIn("player_1");
  server.Close();
  RunSeconds(1);
  bool isRewarded = false;  // by an ad, which gives its reward when the player has entered again
  RIZeRezeded::ShowAd([&](AdPlayState) { isRewarded = true; }, QVAdTypeEnum::Reward, AdSituationEnum::Shop);
  RunSeconds(59);
  ASSERT_TRUE(IsOpen(WindowID_CommonPopPanel));  // asks whether to try again
  server.DamageNextReply(E_MSG_ID_ENTER_GAME);
  server.Open();
  hand.Press(okButton);
  RunSeconds(2);
  EXPECT_FALSE(isRewarded);
  TakeFailures();  // about the damaged reply
  RunSeconds(6);   // the client tries again after 5 s
  EXPECT_TRUE(isRewarded);
}

TEST_F(LoginTest, GetsBothALostRewardAndTheGoodsOfAnAdWatchedOffLine) {
  LogIn("player_1");
  WaitForReplies(5);
  LobbyAccount& account = server.Account(Login_Module::Uin);
  server.ignoresRequests = true;
  TakeRunReward(wheat, 3);
  RunSeconds(1);
  server.Close();
  server.ignoresRequests = false;
  RunSeconds(1);
  RIZeRezeded::ShowAd([](AdPlayState) { BuyWheatForAd(); }, QVAdTypeEnum::Reward, AdSituationEnum::DIQIFreeBuy);
  RunSeconds(58);  // until the client asks whether to try again
  server.Open();
  hand.Press(okButton);
  RunSeconds(10);
  EXPECT_EQ(account.OwnedCount(wheat) + account.OwnedCount(wheat, NotifyType_Store), 3 + offeredWheat);
}

TEST_F(LoginTest, LogsInWhenThePlayerKeepsPressing) {
  WaitForLoginWindow();
  Register("player_1");
  server.quirks.maxReplySeconds = 40;
  const int connectionsBefore = server.connectionCount;
  for (int presses = 0; presses < 16 && !Login_Control::IsLogined; ++presses) {
    hand.Press(presses % 3 == 1 ? registerButton : loginButton);
    EXPECT_TRUE(IsOpen(WindowID_Logging));
    RunSeconds(5);
  }
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_FALSE(IsOpen(WindowID_Logging));
  EXPECT_EQ(server.connectionCount, connectionsBefore);
}

TEST_F(LoginTest, GivesUpALoginWithoutAReplyAfterAMinute) {
  WaitForLoginWindow();
  Register("player_1");
  server.IgnoreNext(E_MSG_ID_LOGIN_BY_NAME);
  hand.Press(loginButton);
  RunSeconds(55);
  EXPECT_TRUE(IsOpen(WindowID_Logging));
  RunSeconds(6);
  EXPECT_FALSE(IsOpen(WindowID_Logging));
  EXPECT_THAT(hand.ReadScreen(), Contains(testing::StartsWith("网络连接失败")));  // "connection failed"
  hand.Press(loginButton);
  RunSeconds(2);
  EXPECT_TRUE(Login_Control::IsLogined);
}

TEST_F(LoginTest, ConnectsAgainOnlyOnceWhenALoginGetsNoReply) {
  WaitForLoginWindow();
  Register("player_1");
  server.IgnoreNext(E_MSG_ID_LOGIN_BY_NAME);
  hand.Press(loginButton);
  const int connectionsBefore = server.connectionCount;
  while (!ProtoController::IsLoginOverdue()) RunFrame(0.1);
  // Messages from the old connection, of which the client handles one in each frame.
  for (int i = 0; i < 6; ++i) server.Write(LobbyServer::EncodeMessage(E_MSG_ID_HELLO, TMsgResHello()));
  RunSeconds(3);
  EXPECT_EQ(server.connectionCount, connectionsBefore + 1);
}

TEST_F(LoginTest, RepeatsTheEntryWhenTheServerDoesNotReply) {
  WaitForLoginWindow();
  Register("player_1");
  server.IgnoreNext(E_MSG_ID_ENTER_GAME);
  hand.Press(loginButton);
  RunSeconds(14);  // the entry is sent again after 15 s
  EXPECT_FALSE(Login_Control::IsLogined);
  RunSeconds(3);
  EXPECT_TRUE(Login_Control::IsLogined);
}

TEST_F(LoginTest, ConnectsAgainWhenAnEntryGetsNoReplyForTwoMinutes) {
  WaitForLoginWindow();
  Register("player_1");
  // The client repeats the entry, and the server never replies.
  const auto expectNewConnection = [&](const std::function<void()>& enter) {
    server.IgnoreNext(E_MSG_ID_ENTER_GAME);
    enter();
    const int connectionsBefore = server.connectionCount;
    for (int i = 0; i < 11; ++i, server.IgnoreNext(E_MSG_ID_ENTER_GAME)) RunSeconds(10);
    EXPECT_EQ(server.connectionCount, connectionsBefore);  // after 110 s
    RunSeconds(12);
    EXPECT_EQ(server.connectionCount, connectionsBefore + 1);
  };
  // At a login, the player has to press again.
  expectNewConnection([&] { hand.Press(loginButton); });
  EXPECT_FALSE(IsOpen(WindowID_Logging));
  hand.Press(loginButton);
  RunSeconds(20);
  ASSERT_TRUE(Login_Control::IsLogined);
  // After a lost connection, he need not do anything.
  expectNewConnection([&] { server.DisconnectAll(), RunSeconds(1); });
  RunSeconds(20);
  EXPECT_TRUE(AccountOf(server, "player_1").client);
}

TEST_F(LoginTest, HasAZoneWhenThePlayerLogsInBeforeTheListOfZonesIsThere) {
  server.IgnoreNext(E_MSG_ID_QUERY_ZONE_LIST);
  Login_Module::ZoneId = 0;
  LogIn("player_1");
  WaitForReplies(5);
  EXPECT_EQ(Login_Module::ZoneId, 1);
}

TEST_F(LoginTest, RequestsTheListOfZonesAgainWhenItGetsNoReply) {
  server.On(E_MSG_ID_QUERY_ZONE_LIST, [](LobbyClient&, const TMsgReqQueryZoneList&) {});  // no reply
  Login_Module::ZoneId = 0;
  LogIn("player_1");
  WaitForReplies(5);
  RegisterLogin(server);  // from now on, the server replies
  RunSeconds(15);
  EXPECT_EQ(Login_Module::ZoneId, 1);
  server.clientErrors.clear();  // requests without a zone, from before the list came
}

TEST_F(LoginTest, RequestsTheListOfZonesOnceWhenTheEntryIsRefusedManyTimes) {
  int requests = 0;
  bool doesReply = false;
  server.On(E_MSG_ID_QUERY_ZONE_LIST, [&](LobbyClient& client, const TMsgReqQueryZoneList&) {
    ++requests;
    const auto zones = Make<TMsgResQueryZoneList>();
    zones->iNewestZone = 1;
    if (doesReply) client.SendReply(E_MSG_ID_QUERY_ZONE_LIST, zones);
  });
  Login_Module::ZoneId = 1;
  LogIn("player_1");
  WaitForReplies(3);
  requests = 0;
  const auto loseConnection = [&] {  // and refuse to let the player in for 20 s
    server.DisconnectAll();
    for (int second = 0; second < 20; ++second) {
      server.RefuseNext(E_MSG_ID_ENTER_GAME, E_SVR_RET_STOP_SERVICE);
      RunSeconds(1);
    }
    RunSeconds(10);
  };
  loseConnection();
  EXPECT_EQ(requests, 1);
  doesReply = true;
  loseConnection();
  EXPECT_EQ(requests, 2);
  loseConnection();
  EXPECT_EQ(requests, 2);  // the client has the list
}

TEST_F(LoginTest, ClosesTheWaitingWindowWhenALoginEnds) {
  WaitForLoginWindow();
  Register("player_1");
  const auto isStillWaiting = [&](double seconds) {  // after the player has pressed the button
    hand.Press(loginButton);
    RunSeconds(seconds);
    return IsOpen(WindowID_Logging);
  };
  for (const E_MSG_ID id : {E_MSG_ID_LOGIN_BY_NAME, E_MSG_ID_ENTER_GAME}) {
    server.RefuseNext(id, E_SVR_RET_FAILED);
    EXPECT_FALSE(isStillWaiting(0.2));
    server.DamageNextReply(id);
    EXPECT_FALSE(isStillWaiting(20));
  }
  server.RefuseNext(E_MSG_ID_LOGIN_BY_NAME, E_SVR_RET_SUCCESS);  // accepted, but without a token to enter with
  EXPECT_FALSE(isStillWaiting(0.2));
  LoseReplyTo([&] { hand.Press(loginButton); });
  EXPECT_FALSE(IsOpen(WindowID_Logging));

  // The server logs the player out while he enters.
  server.IgnoreNext(E_MSG_ID_ENTER_GAME);
  EXPECT_TRUE(isStillWaiting(1));
  server.Write(LobbyServer::EncodeMessage(E_MSG_ID_PUSH_KICKEDOUT, TMsgPushKickedout(), E_MSG_TYPE_NOTIFY));
  RunSeconds(3);
  EXPECT_FALSE(IsOpen(WindowID_Logging));

  hand.Press(okButton);
  EXPECT_FALSE(isStillWaiting(0.2));
  EXPECT_TRUE(Login_Control::IsLogined);
}

TEST_F(LoginTest, LogsInTheLastChosenAccountWhenLoginsTakeAMinute) {
  WaitForLoginWindow();
  Register("player_2");
  Register("player_1");
  server.quirks.maxReplySeconds = 60;
  hand.Press(loginButton);
  RunSeconds(20);
  hand.Type(accountField, "player_2");
  hand.Press(loginButton);
  RunSeconds(55);
  EXPECT_FALSE(Login_Control::IsLogined);
  RunSeconds(70);  // up to a minute for the login, and the same for the entry
  ASSERT_TRUE(Login_Control::IsLogined);
  EXPECT_EQ(Login_Module::Uin, AccountOf(server, "player_2").uin);
}

TEST_F(LoginTest, AsksForANewLoginWhenTheOldOneHasExpired) {
  LogIn("player_1");
  WaitForReplies(5);
  server.RefuseNext(E_MSG_ID_ENTER_GAME, E_SVR_RET_TOKEN_EXPIRE);
  server.DisconnectAll();
  RunSeconds(5);
  EXPECT_FALSE(Login_Control::IsLogined);
  ASSERT_TRUE(IsOpen(WindowID_Login));
  hand.Press(okButton);  // closes the message that he was logged out
  hand.Press(loginButton);
  RunSeconds(5);
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_TRUE(CGameBoot::IsLobbyState());
}

TEST_F(LoginTest, RepeatsTheEntryWhileTheServerHasAProblem) {
  LogIn("player_1");
  WaitForReplies(5);
  int entries = 0;
  server.OnPlayerEnter([&](LobbyAccount&) { ++entries; });
  for (const int errorCode : {E_SVR_RET_LOGIN_OVERLOAD, E_SVR_RET_FAILED, E_SVR_RET_GETUSERDATA_FAILED}) {
    SCOPED_TRACE(errorCode);
    entries = 0;
    const int ticketsBefore = server.Account(Login_Module::Uin).OwnedCount(adTickets);
    server.RefuseNext(E_MSG_ID_ENTER_GAME, errorCode);
    server.DisconnectAll();
    RunSeconds(2);
    RequestAdTickets();  // is queued until the player has entered again
    RunSeconds(10);
    EXPECT_EQ(entries, 1);
    ASSERT_TRUE(Login_Control::IsLogined);
    EXPECT_GT(server.Account(Login_Module::Uin).OwnedCount(adTickets), ticketsBefore);
  }
}

// During a run, the server restarts and refuses the player's entry, since it doesn't know his login any more. He can
// finish the run. Then he has to log in again, unless the server has let him in meanwhile.
TEST_F(LoginTest, LetsThePlayerFinishHisRunWhenTheServerHasForgottenHisLogin) {
  const auto pressAndWait = [&](const char* button, bool (*isThere)()) {  // for a scene to load
    hand.Press(button);
    for (int i = 0; i < 400 && (!isThere() || CGameBoot::Instance()->IsSwitching()); ++i) RunFrame();
    RunSeconds(3);
    return isThere();
  };
  const auto isInTown = +[] { return CGameBoot::Instance()->Launcher() != nullptr; };
  const auto refuseEntries = [&](int errorCode) {
    server.On(E_MSG_ID_ENTER_GAME, [errorCode](LobbyClient& client, const TMsgReqEnterGame&) {
      client.Refuse(E_MSG_ID_ENTER_GAME, errorCode);
    });
  };
  const auto acceptEntries = [&] { RegisterLogin(server); };

  enum class Logout {
    Never,     // the server lets the player in again during the run
    InTown,    // soon after the run, with the next attempt to enter
    AtNextRun  // when he starts another run before this attempt
  };
  // All three error codes mean that the server doesn't know the player's login.
  const std::pair<int, Logout> cases[] = {{E_SVR_RET_NO_SESSION, Logout::Never},
                                          {E_SVR_RET_NOT_FOUND_SESSION, Logout::InTown},
                                          {E_SVR_RET_TOKEN_EXPIRE, Logout::AtNextRun}};
  const auto recorder = Make<Recorder>();
  WaitForLoginWindow();
  Register("player_1");
  for (const auto& [errorCode, logout] : cases) {
    SCOPED_TRACE(errorCode);
    if (!Login_Control::IsLogined) pressAndWait(loginButton, isInTown);
    ASSERT_TRUE(pressAndWait(startRunButton, CGameBoot::IsBattleState));

    // The server restarts. The player notices nothing.
    refuseEntries(errorCode);
    Recorder::Take();
    server.DisconnectAll();
    RunSeconds(20);
    EXPECT_TRUE(Login_Control::IsLogined && CGameBoot::IsBattleState());
    for (const std::string& line : Recorder::Take()) EXPECT_FALSE(line.starts_with("tip ")) << line;

    // He comes home.
    if (logout == Logout::Never) acceptEntries(), RunSeconds(6);  // the client tries to enter every 5 s
    player.EnterTown();
    while (IsOpen(WindowID_Loading)) RunFrame();
    if (logout == Logout::AtNextRun) hand.Press(startRunButton);
    if (logout == Logout::InTown) RunSeconds(6);
    EXPECT_EQ(Login_Control::IsLogined, logout == Logout::Never);
    EXPECT_EQ(bool(AccountOf(server, "player_1").client), logout == Logout::Never);

    acceptEntries();
    RunSeconds(3);
    if (logout != Logout::Never) hand.Press(okButton);  // closes the message that he was logged out
  }
  pressAndWait(loginButton, isInTown);
  EXPECT_TRUE(pressAndWait(startRunButton, CGameBoot::IsBattleState));
}

TEST_F(LoginTest, RepeatsARefusedEntryLessOftenAfterAMinute) {
  LogIn("player_1");
  WaitForReplies(5);
  int attempts = 0;
  server.On(E_MSG_ID_ENTER_GAME, [&](LobbyClient& client, const TMsgReqEnterGame&) {
    ++attempts;
    client.Refuse(E_MSG_ID_ENTER_GAME, E_SVR_RET_STOP_SERVICE);
  });
  const auto countAttempts = [&](int seconds) {
    attempts = 0;
    RunSeconds(seconds);
    return attempts;
  };
  server.DisconnectAll();
  EXPECT_GE(countAttempts(50), 10);  // every 5 s
  RunSeconds(50);
  EXPECT_EQ(countAttempts(60), 2);  // every 30 s
  for (int losses = 0; losses < 3; ++losses) server.DisconnectAll(), RunSeconds(2);
  EXPECT_EQ(countAttempts(60), 2);  // lost connections don't change it
}

TEST_F(LoginTest, ShowsOnceWhyTheServerRefusesTheEntry) {
  LogIn("player_1");
  WaitForReplies(5);
  const auto recorder = Make<Recorder>();
  server.DisconnectAll();
  for (int second = 0; second < 20; ++second) {
    server.RefuseNext(E_MSG_ID_ENTER_GAME, E_SVR_RET_STOP_SERVICE);
    RunSeconds(1);
  }
  const auto isReason = [](const std::string& line) { return line.starts_with("tip 服务器维护中"); };  // "maintenance"
  EXPECT_EQ(std::ranges::count_if(Recorder::Take(), isReason), 1);
  RunSeconds(10);
  EXPECT_TRUE(AccountOf(server, "player_1").client);
}

TEST_F(LoginTest, KeepsTheTicketsOfAnAdWhenTheEntryTakesLong) {
  LogIn("player_1");
  WaitForReplies(5);
  LobbyAccount& account = AccountOf(server, "player_1");
  const int ticketsBefore = account.OwnedCount(adTickets);
  server.quirks.maxReplySeconds = 20;
  server.DisconnectAll();
  RunSeconds(2);
  RequestAdTickets();
  RunSeconds(60);
  EXPECT_GT(account.OwnedCount(adTickets), ticketsBefore);
}

TEST_F(LoginTest, FillsATownThatWasLoadedWithoutAConnection) {
  LogIn("player_1");
  WaitForReplies(5);
  server.Close();
  player.EnterTown();
  RunSeconds(60);  // until the client asks whether to try again
  EXPECT_FALSE(HasPeople());
  server.Open();
  hand.Press(okButton);
  RunSeconds(45);
  EXPECT_TRUE(HasPeople());
  EXPECT_TRUE(HasFarm());
}

TEST_F(LoginTest, FillsTheTownWhenRepliesWereLost) {
  LogIn("player_1");
  WaitForReplies(5);
  // The replies with the people, their tasks, the merchant's goods and the farm can't be read.
  for (const auto id :
       {E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO, E_MSG_ID_GET_TASK_INFO, E_MSG_ID_HHZ_STORE, E_MSG_ID_QUERY_FARM_INFO})
    server.DamageNextReply(id);
  player.EnterTown();
  RunSeconds(10);
  EXPECT_TRUE(IsTownComplete());

  // No replies come at all.
  server.ignoresRequests = true;
  player.EnterTown();
  RunSeconds(70);
  EXPECT_FALSE(HasPeople());
  server.ignoresRequests = false;
  RunSeconds(20);
  EXPECT_TRUE(IsTownComplete());
}

TEST_F(LoginTest, FillsTheTownOnTheSameConnectionWhenNoRepliesCameFor20Seconds) {
  LogIn("player_1");
  WaitForReplies(5);
  server.ignoresRequests = true;
  player.EnterTown();
  RunSeconds(20);
  server.ignoresRequests = false;
  const int connectionsBefore = server.connectionCount;
  RunSeconds(20);
  EXPECT_TRUE(IsTownComplete());
  EXPECT_EQ(server.connectionCount, connectionsBefore);
}

TEST_F(LoginTest, ShowsWhatIsWrongWithAnAccountAndLetsThePlayerTryAgain) {
  WaitForLoginWindow();
  struct Case {
    const char *account, *password;
    ECommonText error;
  };
  constexpr auto notRegistered = ECommonText(E_SVR_RET_NOT_REGISTER);  // error codes are the ids of their texts, too
  const Case cases[] = {{"", "", ECommonText::eText_nameInValid},
                        {"abc12", "password", ECommonText::eText_accountLengthLimit},
                        {"1abcdef", "password", ECommonText::eText_accountStartWithLetter},
                        {"abc-def", "password", ECommonText::eText_accountWithLetterAndNum},
                        {"abc_def", "12345", ECommonText::eText_passwordLengthLimit},
                        {"abc_def", "password", notRegistered}};
  for (const auto& [account, password, error] : cases) {
    hand.Type(accountField, account);
    hand.Type(passwordField, password);
    hand.Press(loginButton);
    RunFrames();
    EXPECT_THAT(hand.ReadScreen(), Contains(CommonText(error))) << account;
    RunSeconds(5);  // until the error's text has disappeared
  }
  hand.Press(registerButton);
  RunFrames();
  hand.Press(loginButton);
  RunSeconds(1);
  EXPECT_TRUE(Login_Control::IsLogined);
}

TEST_F(LoginTest, DoesNotConnectWhileThePlayerIsAskedWhetherToTryAgain) {
  // The login window requests this list every 5 s until it has come.
  server.On(E_MSG_ID_QUERY_ZONE_LIST, [](LobbyClient&, const TMsgReqQueryZoneList&) {});
  WaitForLoginWindow();
  server.Close();
  RunSeconds(30);
  ASSERT_TRUE(IsOpen(WindowID_CommonPopPanel));  // asks him
  const int connection = QVNetwork::Instance()->ConnectionNumber();
  RunSeconds(12);
  EXPECT_EQ(QVNetwork::Instance()->ConnectionNumber(), connection);
  server.Open();
  hand.Press(okButton);
  RunSeconds(2);
  EXPECT_TRUE(NetWorkMgr::IsConnected());
}

TEST_F(LoginTest, TheNextPlayerComesToTheTownAfterALogOutInABattle) {
  LogIn("player_1");
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  RunSeconds(3);
  Login_Module::GetModule().LogOut();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  EXPECT_FALSE(CGameBoot::Instance()->Launcher());  // no town has loaded meanwhile
  WaitForLoginWindow();
  RunSeconds(3);
  hand.Press(okButton);  // closes the message that he was logged out
  LogIn("player_2");
  EXPECT_TRUE(CGameBoot::IsLobbyState());
  EXPECT_FALSE(IsOpen(WindowID_Battle) && !IsOpen(WindowID_Lobby));
}

TEST_F(LoginTest, ClearsTypedTextsWhenAnotherPlayerLogsIn) {
  const auto openSearchForFriends = [&](const char* account) {
    LogIn(account);
    RunSeconds(3);
    App_Panel::Instance().ShowWindow(WindowID_Friend);
    RunSeconds(0.5);
    hand.Press("添加好友");  // the tab "add friends"
  };
  openSearchForFriends("player_1");
  hand.Type("请输入账号ID", "4711");  // into the field for an account's id
  Login_Module::GetModule().LogOut();
  RunSeconds(3);
  hand.Press(okButton);
  openSearchForFriends("player_2");
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("4711")));
}

TEST_F(LoginTest, OpensTheLoginWindowWhenThePlayerLogsOutWhileASceneLoads) {
  std::string account = "player_1";
  for (const auto enterScene : {&CGameBoot::EnterToLobby, &CGameBoot::EnterToBattle, &CGameBoot::EnterToInitRole}) {
    LogIn(account);
    bool hasEntered = false;
    (*CGameBoot::Instance().*enterScene)([&] { hasEntered = true; });
    Login_Module::GetModule().LogOut();
    while (CGameBoot::Instance()->IsSwitching()) RunFrame();
    RunSeconds(1);
    EXPECT_FALSE(hasEntered);
    EXPECT_FALSE(CGameBoot::Instance()->Launcher());
    EXPECT_TRUE(IsOpen(WindowID_Login));
    EXPECT_FALSE(IsOpen(WindowID_Lobby) || IsOpen(WindowID_Battle) || IsOpen(WindowID_RoleInit));
    hand.Press(okButton);
    ++account.back();  // "player_2", and then "player_3"
  }
}

TEST_F(LoginTest, ForgetsEverythingOfThePlayerWhenHeIsLoggedOut) {
  // The player has coins, is in a team's room and in its voice channel, and plays the tutorial. He has read how long he
  // may play, and watches an ad.
  LogIn("player_1");
  LobbyAccount& firstAccount = server.Account(Login_Module::Uin);
  server.ChangeItems(firstAccount, {{int(CoinType::LumoCoin), 50}});
  WaitForReplies(3);
  EXPECT_EQ(Player_Module::GetModule().GetCoinNum(CoinType::LumoCoin), 50u);
  TeamUp_Module::GetModule().myRoomInfo = Make<TMatchRoomInfo>();
  const auto playTime = Make<TMsgNotifyAnti>();
  playTime->iType = 1;  // he may go on
  server.Push(firstAccount.uin, E_MSG_ID_PUSH_MSG_ANTI, *playTime);
  SelkoVoiceSdk::JoinChannelSingleMode("1", "31");  // the player's and the team's number
  HeadlessServices::adShowResults.clear();          // the ad doesn't end yet
  bool isRewarded = false;
  RIZeRezeded::ShowAd([&](AdPlayState) { isRewarded = true; }, QVAdTypeEnum::Reward, AdSituationEnum::Shop);
  BattleGuideManager::Instance().StartGuide();
  RunSeconds(1);
  EXPECT_FALSE(SelkoVoiceSdk::MicrophoneState());

  // The server logs him out.
  server.Push(firstAccount.uin, E_MSG_ID_PUSH_KICKEDOUT, *Make<TMsgPushKickedout>());
  RunFrames(20);
  EXPECT_FALSE(Login_Control::IsLogined);
  EXPECT_TRUE(IsOpen(WindowID_Login));
  EXPECT_FALSE(IsOpen(WindowID_Lobby));
  EXPECT_FALSE(TeamUp_Module::GetModule().IsInTeam());
  hand.Press(okButton);
  server.Push(firstAccount.uin, E_MSG_ID_PUSH_RELOGIN, *Make<TMsgPushReLoginNotify>());

  // Nothing of this is left for the next player.
  LogIn("player_2");
  HeadlessServices::adShowResults = {HeadlessServices::adBegins, HeadlessServices::adRewarded,
                                     HeadlessServices::adClosed};
  HeadlessServices::SendAdResult(HeadlessServices::adRewarded);
  RunSeconds(12);
  EXPECT_FALSE(isRewarded);
  EXPECT_TRUE(SelkoVoiceSdk::MicrophoneState());
  EXPECT_FALSE(BattleGuideManager::Instance().isStart);
  EXPECT_FALSE(IsOpen(WindowID_RealNameVerifyTips));
  EXPECT_NE(Login_Module::Uin, firstAccount.uin);
  EXPECT_EQ(Player_Module::GetModule().GetCoinNum(CoinType::LumoCoin), 0u);
  EXPECT_THAT(RememberedAccounts(), testing::UnorderedElementsAre("player_1", "player_2"));
}

TEST_F(LoginTest, DoesNotEnterAgainWhenTheServerHasLoggedThePlayerOut) {
  LogIn("player_1");
  RunSeconds(1);  // until no request is pending
  const auto recorder = Make<Recorder>();
  LobbyClient& client = *server.Account(Login_Module::Uin).client;
  client.Push(E_MSG_ID_PUSH_KICKEDOUT, *Make<TMsgPushKickedout>());
  client.Close();  // before the client has handled the notification
  RunSeconds(10);
  EXPECT_THAT(Recorder::Take(), Not(Contains("sends TMsgReqEnterGame")));
  EXPECT_FALSE(Login_Control::IsLogined);
  EXPECT_THAT(hand.ReadScreen(), Contains("账号被踢下线，请退出游戏！"));  // "your account was logged out"
}

TEST_F(LoginTest, TakesTheAccountOverFromADeviceThatConnectedLater) {
  WaitForLoginWindow();
  Register("player_1");
  const LobbyAccount& account = AccountOf(server, "player_1");
  TcpSocket otherDevice;
  otherDevice.Connect(ResolveHost("127.0.0.1").at(0), server.port, [](const SocketFailure*) {});
  ASSERT_TRUE(WaitFor([&] { return otherDevice.IsConnected(); }));
  const auto entry = Make<TMsgReqEnterGame>();
  entry->stTokenInfo = Make<TTokenInfo>();
  entry->stTokenInfo->sAccessToken = Format("token{0}", account.uin);  // as the server makes them
  otherDevice.Write(MsgEncoder::encodeNetMsg(MsgEncoder::encodeRequest(*entry, E_MSG_ID_ENTER_GAME)));
  ASSERT_TRUE(WaitFor([&] { return server.Poll(), bool(account.client); }));
  hand.Press(loginButton);
  RunSeconds(2);
  EXPECT_TRUE(Login_Control::IsLogined);
}

TEST_F(LoginTest, DeletesOnlyTheChosenAccountFromTheListAndTheStore) {
  WaitForLoginWindow();
  for (const char* const account : {"player_1", "player_2", "player_3"}) {
    hand.Type(accountField, account);
    hand.Type(passwordField, "password");
    hand.Press(registerButton);
    RunSeconds(2);
  }
  hand.Press("账号列表");  // opens the list of accounts
  // The last used account is at the top.
  EXPECT_LT(hand.Find("player_1").WorldTransform().position.y, hand.Find("player_2").WorldTransform().position.y);
  hand.Press("删除", "player_2");  // "delete"
  EXPECT_THAT(RememberedAccounts(), ElementsAre("player_3", "player_1"));

  // What the client finds at its next start, also if the time of a login or the number of accounts is damaged.
  StoredSettings::Set(SaveLocalData::GetHash("dorn_vok_login_time0"), "damaged");
  LoginAccounts withoutTime;
  withoutTime.ReadAccountFromLocal();
  EXPECT_EQ(withoutTime.All().size(), 2u);
  EXPECT_FALSE(SaveLocalData::HasKey("dorn_vok_login_account2"));  // the third place is empty
  EXPECT_FALSE(withoutTime.FindAccountInfo("player_2"));
  StoredSettings::Set(SaveLocalData::GetHash("dorn_vok_account_number"), "damaged");
  LoginAccounts withoutNumber;
  withoutNumber.ReadAccountFromLocal();
  EXPECT_EQ(withoutNumber.All().size(), 2u);
}

TEST_F(LoginTest, ListsTheLastUsedAccountFirstWhenTheClockWasSetBack) {
  LogIn("player_1");
  Login_Module::GetModule().LogOut();
  RunSeconds(1);
  hand.Press(okButton);
  constexpr int64_t aDay = 86'400 * DateTime::ticksPerSecond;
  player.clock.SetWallClock(player.clock.UtcTicks() - aDay);
  LogIn("player_2");
  EXPECT_THAT(RememberedAccounts(), ElementsAre("player_2", "player_1"));
}

TEST_F(LoginTest, ALoginEndsThePendingRegistrationOfAGuest) {
  LogIn("player_1");
  Login_Module& login = Login_Module::GetModule();
  login.LogOut();
  WaitForLoginWindow();
  login.SendRegistryByTourist();
  login.SendLoginReq("player_1", "password", E_LOGIN_TYPE_USERNAME);
  RunSeconds(2);
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_EQ(login.GetModuleData()._sUserName, "player_1");
  EXPECT_THAT(RememberedAccounts(), ElementsAre("player_1"));
}

TEST_F(LoginTest, KeepsWhatThePlayerTypesWhileAGuestIsRegistered) {
  WaitForLoginWindow();
  Register("player_1");
  server.quirks.maxReplySeconds = 2;
  hand.Press(guestButton);
  RunSeconds(0.5);
  hand.Type(accountField, "player_2");  // before the reply comes
  RunSeconds(5);
  EXPECT_THAT(hand.ReadScreen(), Contains("player_2"));
  hand.Press(guestButton);
  RunSeconds(5);
  EXPECT_THAT(hand.ReadScreen(), Contains(testing::StartsWith("guest")));  // the guest's name is in the field
  EXPECT_THAT(RememberedAccounts(), testing::SizeIs(3));                   // player_1 and two guests
}

// An old entry that the server handles late must not end the new login.
TEST_F(LoginTest, LogsInTheLastChosenAccountWhenRepliesOvertakeEachOther) {
  WaitForLoginWindow();
  Register("player_2");
  Register("player_1");
  server.quirks = {.maxReplySeconds = 4, .reordersReplies = true};
  // player_2 would get a message about his play time, in a window.
  server.OnPlayerEnter([&](const LobbyAccount& account) {
    if (account.uin == AccountOf(server, "player_2").uin)
      account.client->Push(E_MSG_ID_PUSH_MSG_ANTI, TMsgNotifyAnti());
  });
  for (const char* const account : {"player_1", "player_2", "player_1"}) {
    hand.Type(accountField, account);
    hand.Press(loginButton);
    RunSeconds(4.5);  // the login has its reply, and the entry is pending
  }
  RunSeconds(20);
  ASSERT_TRUE(Login_Control::IsLogined);
  EXPECT_EQ(Login_Module::Uin, AccountOf(server, "player_1").uin);
  EXPECT_TRUE(AccountOf(server, "player_1").client);
  EXPECT_FALSE(AccountOf(server, "player_2").client);
  EXPECT_FALSE(IsOpen(WindowID_RealNameVerifyTips));
}

TEST_F(LoginTest, StartsInTheSceneOfTheSecondAccountWhenThePlayerLogsInTwice) {
  LogIn("player_1");
  Login_Module& login = Login_Module::GetModule();
  login.LogOut();
  login.SendPlatRegistReq("player_2", "password");  // a new player, who would start with the intro
  RunSeconds(2);
  login.SendLoginReq("player_2", "password", E_LOGIN_TYPE_USERNAME);
  login.SendLoginReq("player_1", "password", E_LOGIN_TYPE_USERNAME);
  RunSeconds(2);
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  EXPECT_EQ(login.GetModuleData()._sUserName, "player_1");
  EXPECT_TRUE(Login_Control::IsLogined && CGameBoot::IsLobbyState());
  EXPECT_FALSE(IsOpen(WindowID_RoleInit));
}

TEST_F(LoginTest, LogsInTheSecondAccountWhileTheFirstOneEntersTheGame) {
  LogIn("player_1");
  Login_Module& login = Login_Module::GetModule();
  login.LogOut();
  login.SendPlatRegistReq("player_2", "password");
  RunSeconds(2);
  login.SendLoginReq("player_2", "password", E_LOGIN_TYPE_USERNAME);
  while (!login.GetModuleData()._loginRsp) RunFrame();
  login.SendLoginReq("player_1", "password", E_LOGIN_TYPE_USERNAME);
  RunSeconds(2);
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_EQ(Login_Module::Uin, AccountOf(server, "player_1").uin);
  EXPECT_EQ(login.GetModuleData()._sUserName, "player_1");
}

TEST_F(LoginTest, LogsInWhenNothingCanBeStored) {
  StoredSettings::Open("/dev/null/settings");  // no file can have this path
  LogIn("player_1");
  EXPECT_TRUE(CGameBoot::IsLobbyState());
  StoredSettings::Open("");
  // After the registration, the login and the entry into the town.
  EXPECT_THAT(TakeFailures(),
              testing::AllOf(testing::SizeIs(3), testing::Each(testing::StartsWith("stored settings: "))));
}

TEST_F(LoginTest, LogsInWithAPhoneNumber) {
  constexpr const char *phone = "13800000000", *tooShort = "1380000000";
  Login_Module::GetModule().SendPlatRegistReq(phone, "password");
  ShowPart<LoginPhone_Panel>();
  RunSeconds(5);  // until the text about the registration has disappeared
  SkipFirstSteps(AccountOf(server, phone));
  hand.Type(phoneField, tooShort);
  hand.Type(passwordField, "password");
  hand.Press(phoneLoginButton);
  EXPECT_THAT(hand.ReadScreen(), Contains("手机号格式不正确"));  // "this is no phone number"
  hand.Type(tooShort, phone);                                    // the field has this text now
  hand.Press(phoneLoginButton);
  RunSeconds(2);
  EXPECT_TRUE(Login_Control::IsLogined);
  const LoginAccountInfo* const account = LoginAccounts::GetModule().FindAccountInfo(phone);
  ASSERT_TRUE(account);
  EXPECT_TRUE(account->isPhone);
}

TEST_F(LoginTest, APhoneLoginKeepsItsCodeAndNeedsOneNewConnection) {
  WaitForLoginWindow();
  Register("player_1");
  server.quirks.maxReplySeconds = 10;
  Login_Module& login = Login_Module::GetModule();
  login.GetModuleData()._sPhoneNumber = "13800000000";
  login.GetModuleData()._sPhoneVerify = "1234";
  const int connectionsBefore = server.connectionCount;
  for (int presses = 0; presses < 3; ++presses) {
    login.SendLoginReq("", "", E_LOGIN_TYPE_PHONE_NUMBER);
    RunSeconds(1);
  }
  EXPECT_EQ(login.GetModuleData()._sPhoneVerify, "1234");
  EXPECT_EQ(server.connectionCount, connectionsBefore + 1);
}

TEST_F(LoginTest, AllowsACodeForAPhoneEveryTwoMinutes) {
  constexpr const char *getCodeButton = "获取验证码", *codeSent = "验证码已发送至 13800000000";
  AccountPart& part = ShowPart<LoginFindPwd_Panel>();
  part.OnLanguageChange();
  EXPECT_THAT(hand.ReadScreen(), Contains("找回密码"));  // "lost password"
  hand.Type("请输入手机号", "13800000000");              // the phone number
  hand.Press(getCodeButton);
  EXPECT_THAT(hand.ReadScreen(), Contains("重新获取\n(119)"));  // "get another one (in 119 s)"
  EXPECT_THAT(hand.ReadScreen(), Contains(codeSent));
  RunSeconds(90);
  hand.Press(part.GetNode().Child("btn_GetVerifyCode"));  // the same button, too early
  EXPECT_THAT(hand.ReadScreen(), Contains(testing::StartsWith("重新获取\n(")));
  RunSeconds(40);
  EXPECT_THAT(hand.ReadScreen(), Contains(getCodeButton));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(codeSent)));
  hand.Type("请输入验证码", "1234");  // the code
  hand.Press("下一步");               // "next"
  EXPECT_EQ(Login_Module::GetModule().GetModuleData()._sPhoneVerify, "1234");
}

TEST_F(LoginTest, AcceptsANewPasswordOnlyIfItIsTypedTwiceAlike) {
  LoginSetPwd& part = ShowPart<LoginSetPwd>();
  part.loginType = E_LOGIN_TYPE_USERNAME;
  part.sInputAccount = "player_1";
  const auto& data = Login_Module::GetModule().GetModuleData();
  const auto typePasswords = [&](const char* first, const char* second) {
    RunSeconds(5);  // until the last error's text has disappeared
    part.GetNode().Child("input_Pwd").Require<InputField>().Set(first);
    part.GetNode().Child("input_PwdVertify").Require<InputField>().Set(second);
    hand.Press(okButton);
  };
  typePasswords("12345", "123456");
  EXPECT_THAT(hand.ReadScreen(), Contains(CommonText(ECommonText::eText_passwordInconformity)));
  EXPECT_EQ(data._sPassword, "");
  typePasswords("12345", "12345");
  EXPECT_THAT(hand.ReadScreen(), Contains(CommonText(ECommonText::eText_passwordLengthLimit)));
  EXPECT_EQ(data._sPassword, "");
  typePasswords("123456", "123456");
  EXPECT_EQ(data._sPassword, "123456");
  EXPECT_EQ(data._sUserName, "player_1");
}

TEST_F(LoginTest, ShowsTheZonesOfTheSelectedGroup) {
  constexpr const char* zoneName = "城镇";
  constexpr int groupId = 3, otherGroupId = 4, zoneId = 31;
  ZoneList_Panel& zones = ShowPart<ZoneList_Panel>();
  auto& group = zones.SpawnGroupOption();
  auto& zone = zones.SpawnZoneOption();
  group.groupID = groupId;
  zones._ZoneDic[groupId] = {&zone};
  group.SelectCallback = [&](int id) { zones.ZoneGroupSelect(id); };
  group.DeselectCallback = [&](int id) { zones.ZoneGroupDeselect(id); };
  zone.SelectCallback = [&] { zones.currZoneID = zoneId, zones.bIsSelectZone = true; };
  zone._txtZoneName->text = zoneName;
  zones.ZoneGroupSelect(otherGroupId);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(zoneName)));
  hand.Press(group.GetNode());
  EXPECT_THAT(hand.ReadScreen(), Contains(zoneName));
  hand.Press(zone.GetNode());
  hand.Press(group.GetNode());  // closes the group again
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(zoneName)));
  hand.Press("返回");  // "back"
  EXPECT_EQ(Login_Module::GetModule().GetModuleData()._zoneID, zoneId);
  zones.DespawnZone(zone);
  EXPECT_EQ(&zones.SpawnZoneOption(), &zone);
}

TEST_F(LoginTest, SaysSoWhenThereIsNoAnnouncement) {
  WaitForLoginWindow();
  RunSeconds(1);
  hand.Press(noticeButton);
  EXPECT_THAT(hand.ReadScreen(), Contains("暂无公告"));  // "no announcements"
}

TEST_F(LoginTest, AcceptsAnAnnouncementThatComesLate) {
  Weak<LobbyClient> requester;
  server.On(E_MSG_ID_SYS_NOTICES, [&](LobbyClient& client, const TMsgReqSysNotices&) { requester = &client; });
  WaitForLoginWindow();
  RunSeconds(20);
  const auto notice = Make<TMsgResSysNotices>();
  notice->sNotices = "新的城镇";  // "a new town"
  requester->SendReply(E_MSG_ID_SYS_NOTICES, notice);
  RunSeconds(1);
  EXPECT_TRUE(Login_Module::GetModule().GetModuleData()._SysNoticeRsp);
}

TEST_F(LoginTest, RequestsThePendingAnnouncementAgainOnANewConnection) {
  int requests = 0;
  server.On(E_MSG_ID_SYS_NOTICES, [&](LobbyClient&, const TMsgReqSysNotices&) { ++requests; });
  WaitForLoginWindow();
  hand.Type(passwordField, "password");
  for (const char* const account : {"player_1", "player_2"}) {  // the client connects again for the second account
    hand.Type(accountField, account);
    hand.Press(loginButton);
    RunSeconds(1);
  }
  EXPECT_EQ(requests, 2);
}

TEST_F(LoginTest, OpensANewAnnouncementByItselfOnlyOnce) {
  constexpr const char* announcement = "新的城镇";  // "a new town"
  server.On(E_MSG_ID_SYS_NOTICES, [](LobbyClient& client, const TMsgReqSysNotices&) {
    const auto notice = Make<TMsgResSysNotices>();
    notice->sTitle = "公告";
    notice->sNotices = announcement;
    client.SendReply(E_MSG_ID_SYS_NOTICES, notice);
  });
  StoredSettings::Delete("AnnoucementTitle");  // no announcement was shown on this device yet
  StoredSettings::Delete("AnnoucementContent");
  const auto isShown = [&] {
    RunFrames(30);
    return std::ranges::count(hand.ReadScreen(), announcement) > 0;
  };
  const auto isShownInNewWindow = [&] {
    App_Panel::Instance().CloseWindow(WindowID_Login);
    App_Panel::Instance().ShowWindow(WindowID_Login);
    return isShown();
  };
  while (!IsOpen(WindowID_Login)) RunFrame();
  App_Panel::Instance().CloseWindow(WindowID_Login);  // before the announcement comes
  EXPECT_FALSE(isShown());
  Login_Module::GetModule().LogOut();  // opens the login window
  RunSeconds(1);
  hand.Press(okButton);
  EXPECT_TRUE(isShown());
  hand.Press("关闭");  // "close"
  EXPECT_THAT(hand.ReadScreen(), Contains(loginButton));
  EXPECT_FALSE(isShownInNewWindow());
  Login_Module::bFirstLogin = true;  // as at the next start
  EXPECT_FALSE(isShownInNewWindow());
}

TEST_F(LoginTest, LeadsANewPlayerFromTheIntroThroughTheTutorial) {
  LogInAsNewPlayer("player_1");
  ASSERT_TRUE(IsOpen(WindowID_RoleInit));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(enterGameButton)));
  RunSeconds(11);  // until the intro is over

  // The player chooses a hero and a name.
  ErrorLog errors;
  hand.Press(rangersName);
  hand.Type("名字", " ");  // into the field for the name
  hand.Press(enterGameButton);
  EXPECT_THAT(hand.ReadScreen(), Contains("名字不能为空"));  // "you need a name"
  hand.Press(randomNameButton);
  EXPECT_THAT(hand.ReadScreen(), Contains(AnyOf("晨风", "小石头", "云雀")));  // the server's proposals
  RunSeconds(2);
  server.quirks.maxReplySeconds = 1;
  hand.Press(enterGameButton);
  while (!RoleEditing_Module::IsFirstHeroPending(ranger)) RunFrame();
  hand.Press(wardensName);                                           // too late: the server already has the choice
  EXPECT_EQ(std::ranges::count(hand.ReadScreen(), rangersName), 2);  // in the list, and as the chosen hero

  // The tutorial begins.
  while (!CGameBoot::IsBattleState() || CGameBoot::Instance()->IsSwitching()) RunFrame();
  EXPECT_FALSE(IsOpen(WindowID_RoleInit));
  EXPECT_TRUE(BattleGuideManager::Instance().isStart);
  server.quirks = {};
  EXPECT_FALSE(Login_Module::GetModule().PlayerName().empty());
  const auto& finished = BattleGuide_Module::GetModule().GetModuleData().finishSteps;  // by NewbieType; 1: finished
  for (int i = 0; i < 200 && (!IsOpen(WindowID_BattleGuide) || finished[1] == 0); ++i) RunFrame();
  EXPECT_TRUE(IsOpen(WindowID_BattleGuide));
  EXPECT_THAT(finished, ElementsAre(1, 1, 0));  // all but the tutorial
  // The town reports the hero's weapons, and a new player has seen no town yet.
  EXPECT_THAT(errors.Take(), ElementsAre(testing::StartsWith("InitWeapon error! weapons is null")));

  // The pilot plays the battle, and the hand presses the button that each step of the tutorial shows.
  Pilot pilot([](const std::string&) {});
  FrameSyncMgr::pilot = [&](PlayerInput& input) {
    pilot.UpdateStats();
    pilot.Play(input);
  };
  std::vector<int> steps;
  bool hasTriedStick = false;  // the player moves once before he is shown how
  for (int i = 0; i < 30'000 && BattleGuideManager::Instance().isStart; ++i) {
    RunFrame(0.033);
    const EBattleGuideStep step = BattleGuideManager::Instance().GetCurGuideStep();
    if (steps.empty() || steps.back() != int(step)) steps.push_back(int(step));
    const auto& buttons = MarlGameViewMgr::Get().SkillButtons;
    if (!buttons || !IsOpen(WindowID_BattleGuide) || IsOpen(WindowID_Loading)) continue;
    if (step == EBattleGuideStep::EGuide_ControlJoyStick && !std::exchange(hasTriedStick, true))
      hand.Drag(buttons->GetNode().Parent()->Child("joyStick"), {40, 0});
    const bool isSkillStep = step == EBattleGuideStep::EGuide_Skill;
    const bool waitsForButton = GameMgr::PauseGame();
    if (waitsForButton) hand.Press((*buttons)[isSkillStep ? SkillBtns::ActiveSkill : SkillBtns::Attack].GetNode());
  }
  EXPECT_THAT(steps, ElementsAre(0, 1, 2, 3));  // the stick, the attack, the skill, and the end
  const int mapsBefore = pilot.maps;
  for (int i = 0; i < 3000 && pilot.maps == mapsBefore; ++i) RunFrame(0.033);
  EXPECT_GT(pilot.maps, mapsBefore);  // the first run follows the tutorial
  EXPECT_THAT(BattleGuide_Module::GetModule().GetModuleData().finishSteps, ElementsAre(1, 1, 1));
}

TEST_F(LoginTest, ReportsTheTutorialThatWasFinishedOffLine) {
  LogInAsNewPlayer("player_1");
  RunSeconds(5);
  const auto& finished = BattleGuide_Module::GetModule().GetModuleData().finishSteps;
  server.Close();
  RunSeconds(1);
  BattleGuide_Module::GetModule().SendSetNewBieStepReq(NewbieType::TutorialBattle);
  RunSeconds(60);  // until the client asks whether to try again
  ASSERT_EQ(finished.back(), 0);
  server.Open();
  hand.Press(okButton);
  RunSeconds(5);
  EXPECT_EQ(finished.back(), 1);
}

TEST_F(LoginTest, StartsTheTutorialWhenTheReplyToTheChoiceOfTheHeroWasLost) {
  LogInAsNewPlayer("player_1");
  RunSeconds(11);  // until the intro is over
  hand.Press(rangersName);
  hand.Press(randomNameButton);
  RunSeconds(2);
  server.DamageNextReply(E_MSG_ID_SELECT_ROLE_NEWBIE);
  hand.Press(enterGameButton);
  RunSeconds(2);
  EXPECT_TRUE(IsOpen(WindowID_RoleInit));
  TakeFailures();  // about the damaged reply
  hand.Press(enterGameButton);
  for (int i = 0; i < 200 && !CGameBoot::IsBattleState(); ++i) RunFrame();
  EXPECT_TRUE(CGameBoot::IsBattleState());
  EXPECT_TRUE(RoleEditing_Module::GetModule().IsSelected(ranger));
  // The server complains that the client has requested a hero whom the player already has.
  EXPECT_EQ(std::exchange(server.clientErrors, {}).size(), 1u);
}

TEST_F(LoginTest, TheHandStopsWalkingWhenThePlayerIsLoggedOut) {
  LogIn("player_1");
  server.Push(Login_Module::Uin, E_MSG_ID_PUSH_KICKEDOUT, *Make<TMsgPushKickedout>());
  hand.WalkTo({40, 0, 0});  // has to return, though the hero is removed before he gets there
  EXPECT_FALSE(MarlGameViewMgr::Get().OwnHeroView());
}

TEST(Login, RemembersTheAccountAtTheNextStart) {
  LobbyServer server;
  RegisterFeatures(server);
  {
    LobbyPlayer player(server.port, notLoggedIn, [&] { server.PollUntilIdle(); });
    Hand hand([&] { player.RunFrame(); });
    SaveLocalData::DeleteKey("dorn_vok_account_number");
    TownLogin{.account = "player_9"}.Run(server, hand, [&] { player.RunFrame(); });
    BattleGuideManager::Instance().StartGuide();  // the client ends during the tutorial
  }
  LobbyPlayer player(server.port, notLoggedIn, [&] { server.PollUntilIdle(); });
  Hand hand([&] { player.RunFrame(); });
  while (!App_Panel::Instance().IsWindowOpened(WindowID_Login)) player.RunFrame();
  player.RunFrame();
  hand.Press(loginButton);
  player.RunSeconds(3);
  EXPECT_TRUE(Login_Control::IsLogined && CGameBoot::IsLobbyState());
  EXPECT_EQ(Login_Module::GetModule().GetModuleData()._sUserName, "player_9");
  EXPECT_FALSE(BattleGuideManager::Instance().isStart);
}

// Random plays with a bad connection. Each number stands for a play, which is the same each time:
//   EVENINGS=1-200 build/debug/tests/test_lobby --gtest_filter=LoginEvenings.*
class LoginEvenings : public testing::Test {
 protected:
  struct RandomPlay {
    explicit RandomPlay(int number) : random(unsigned(number)) {
      RegisterFeatures(server);
      SaveLocalData::DeleteKey("dorn_vok_account_number");
      while (!IsOpen(WindowID_Login)) player.RunFrame();
      player.RunFrame();
      for (const char* const account : {"player_1", "player_2"}) {
        Type(account);
        hand.Press(registerButton);
        player.RunSeconds(0.5);
        SkipFirstSteps(AccountOf(server, account));
      }
    }
    int RandomBelow(int below) { return int(random() % unsigned(below)); }
    static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
    void Type(const std::string& account) {
      hand.Type(accountField, account);
      hand.Type(passwordField, "password");
    }
    void ConfirmRetry() {  // if the client asks whether to connect again
      if (IsOpen(WindowID_CommonPopPanel)) hand.Press(okButton);
    }
    void DisturbLink() {  // ends the connection, or makes it slower or faster
      if (RandomBelow(2) == 1)
        link.Die();
      else
        link.delay = RandomBelow(3) * 10;
    }

    std::minstd_rand random;
    LobbyServer server;
    BadLink link{server};
    LobbyPlayer player{link.port, notLoggedIn, [this] { link.PollUntilIdle(); }};
    Hand hand{[this] { player.RunFrame(); }};
  };
  // Calls `play` for the numbers from 1 to `count`, or for those of the variable EVENINGS: "7", or "1-200".
  static void Play(int count, const std::function<void(RandomPlay&)>& play) {
    const char* const numbers = std::getenv("EVENINGS");
    int first = 1, last = count;
    if (numbers && std::sscanf(numbers, "%d-%d", &first, &last) == 1) last = first;
    for (int number = first; number <= last && !HasFailure(); ++number) {
      SCOPED_TRACE(number);
      RandomPlay evening(number);
      play(evening);
      TakeFailures();
    }
  }
};

TEST_F(LoginEvenings, KeepsTheNewLoginWhenTheServerHandlesAnOldEntryLate) {
  RandomPlay evening(1);
  evening.server.quirks.maxReplySeconds = 20;
  evening.hand.Press(loginButton);
  while (!Login_Module::GetModule().GetModuleData()._loginRsp) evening.player.RunFrame(0.1);
  evening.player.RunSeconds(0.2);  // the client has sent the entry into the game
  evening.link.Die();              // the server notices it after 10 s
  evening.server.quirks.maxReplySeconds = 0;
  for (const char* const account : {"player_1", "player_2"})
    Login_Module::GetModule().SendLoginReq(account, "password", E_LOGIN_TYPE_USERNAME);
  evening.player.RunSeconds(2);
  EXPECT_TRUE(Login_Control::IsLogined);
  evening.player.RunSeconds(15);
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_TRUE(AccountOf(evening.server, "player_2").client);
}

// With slow logins, replies in any order, and lost connections.
TEST_F(LoginEvenings, LogsInTheLastChosenAccountOnABadConnection) {
  Play(5, [](RandomPlay& evening) {
    LobbyServer& server = evening.server;
    server.quirks = RandomQuirks(evening.random);
    server.quirks.maxReplySeconds *= evening.RandomBelow(2) ? 10 : 1;
    server.quirks.reordersReplies = evening.RandomBelow(2);
    std::string chosen;  // the account that the player has chosen last; empty: a new guest
    for (int presses = 0; !Login_Control::IsLogined && presses < 100; ++presses) {
      const bool isDisturbed = presses < 30;  // afterwards, all is fast, and the player only logs in
      if (presses == 30) server.quirks.maxReplySeconds = evening.link.delay = 0;
      if (isDisturbed && evening.RandomBelow(5) == 0) evening.DisturbLink();
      const std::string account =
          chosen.empty() || evening.RandomBelow(5) == 0 ? Format("player_{0}", 1 + evening.RandomBelow(2)) : chosen;
      const bool isGuest = isDisturbed && evening.RandomBelow(10) == 0;
      try {
        evening.ConfirmRetry();
        if (account != chosen) evening.Type(account);
        const bool registers = !isGuest && isDisturbed && evening.RandomBelow(10) == 0;
        evening.hand.Press(isGuest ? guestButton : registers ? registerButton : loginButton);
        chosen = isGuest ? "" : account;
      } catch (const Failure&) {}  // the button is gone: the town loads
      evening.player.RunSeconds(evening.RandomBelow(4) ? 0.3 : evening.RandomBelow(40));
    }
    ASSERT_TRUE(Login_Control::IsLogined);
    EXPECT_EQ(Login_Module::Uin, AccountOf(server, chosen).uin);
    EXPECT_TRUE(AccountOf(server, chosen).client);  // the server agrees
  });
}

TEST_F(LoginEvenings, EntersAgainWithAllRewardsAfterEachLostConnection) {
  Play(3, [](RandomPlay& evening) {
    LobbyServer& server = evening.server;
    evening.hand.Press(loginButton);
    evening.player.RunSeconds(5);
    ASSERT_TRUE(Login_Control::IsLogined);
    LobbyAccount& account = AccountOf(server, "player_2");
    int expectedBeans = account.OwnedCount(beans);
    for (int loss = 0; loss < 5; ++loss) {
      server.quirks = RandomQuirks(evening.random);
      server.quirks.maxReplySeconds *= evening.RandomBelow(2) ? 5 : 1;
      server.quirks.reordersReplies = evening.RandomBelow(2);
      evening.link.Die();
      for (int step = 0; step < 8; ++step) {
        switch (evening.RandomBelow(12)) {
          case 0: server.RefuseNext(E_MSG_ID_ENTER_GAME, E_SVR_RET_STOP_SERVICE); break;
          case 1: server.DamageNextReply(E_MSG_ID_ENTER_GAME); break;
          case 2: server.IgnoreNext(E_MSG_ID_ENTER_GAME); break;
          case 3: evening.DisturbLink(); break;
          case 4: ++expectedBeans; TakeRunReward(beans, 1);
        }
        evening.ConfirmRetry();
        evening.player.RunSeconds(evening.RandomBelow(12));
      }

      // Without more disturbances, everything is in order within two minutes.
      server.quirks.maxReplySeconds = evening.link.delay = 0;
      for (int i = 0; i < 12; ++i) evening.ConfirmRetry(), evening.player.RunSeconds(10);
      ASSERT_TRUE(Login_Control::IsLogined);
      ASSERT_TRUE(account.client);
      EXPECT_EQ(account.OwnedCount(beans), expectedBeans);
      EXPECT_EQ(int(Player_Module::GetModule().GetCoinNumById(beans)), expectedBeans);
    }
  });
}
