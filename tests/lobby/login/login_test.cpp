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

struct LoginTest : LobbyTest {
  LoginTest() : LobbyTest(0) {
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
    hand.Type("账号", account);
    hand.Type("密码", "password");
    hand.Press("注册");
    RunSeconds(0.2);
    SkipFirstSteps(AccountOf(server, account));
  }
  void LogIn(const std::string& account, bool isNew = false) {
    TownLogin{.account = account, .stopsAtIntro = isNew}.Run(server, hand, [this] { RunFrame(); });
  }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  // The accounts that the device remembers.
  std::vector<std::string> RememberedAccounts() {
    std::vector<std::string> names;
    for (const auto& account : LoginAccounts::GetModule().All()) names.push_back(account.sAccount);
    return names;
  }
  static bool IsTownComplete() {
    return GetNpc(2002) && TownContext::Get().store && !BattleContext::Get().tasks.empty() &&
           Farm_Module::GetModule().GetModuleData().spawnedPlots.size() == 18u;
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
  std::vector<std::string> paid;
  const auto watches = [&](const char* ad) {  // RIZeRezeded: the ads
    const bool comes = RIZeRezeded::ShowAd([&paid, ad](AdPlayState) { paid.push_back(ad); }, QVAdTypeEnum::Reward,
                                           AdSituationEnum::Shop);
    RunSeconds(1);
    return comes;
  };
  server.Close();  // until Open() below, a minute later
  RunSeconds(1);
  EXPECT_TRUE(watches("first"));
  EXPECT_FALSE(watches("second"));  // refused, since the first ad hasn't given its reward yet
  EXPECT_THAT(paid, ElementsAre());
  RunSeconds(58);
  ASSERT_TRUE(IsOpen(WindowID_CommonPopPanel));
  server.Open();
  hand.Press("确定");
  RunSeconds(45);
  EXPECT_EQ(entries, 1);
  EXPECT_GE(hellos, 2);
  EXPECT_EQ(CGameBoot::Instance()->Launcher(), town);  // the same scene goes on
  EXPECT_THAT(paid, ElementsAre("first"));
}

TEST_F(LoginTest, EntersAgainWhenTheServerAsksForIt) {
  LogIn("player_1");
  RunSeconds(3);  // the client handles one message in each frame
  int entries = 0;
  server.OnPlayerEnter([&](LobbyAccount&) { ++entries; });
  for (int times = 1; times < 3; ++times) {
    server.Push(Login_Module::Uin, E_MSG_ID_PUSH_RELOGIN, *Make<TMsgPushReLoginNotify>());
    RunSeconds(3);
    EXPECT_EQ(entries, times);
  }
}

TEST_F(LoginTest, EntersAgainOnEachNewConnection) {
  LogIn("player_1");
  RunSeconds(3);
  int entries = 0;
  server.OnPlayerEnter([&](const LobbyAccount& account) {
    for (int i = 0; i < 20 && entries == 0; ++i) account.client->SendReply(E_MSG_ID_HELLO, TMsgResHello());
    ++entries;
  });
  server.DisconnectAll();
  while (entries == 0) RunFrame();
  RunFrame();
  server.DisconnectAll();  // while the reply to the entry waits behind 20 hellos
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
  RunSeconds(3);
  int entries = 0;
  server.OnPlayerEnter([&](const LobbyAccount& account) {
    for (int i = 0; i < 20 && entries == 0; ++i) account.client->SendReply(E_MSG_ID_HELLO, TMsgResHello());
    if (entries++ == 0) account.client->SendReply(E_MSG_ID_ENTER_GAME, TMsgResEnterGame());
  });
  server.DisconnectAll();
  while (entries == 0) RunFrame();
  RunFrame();
  server.RefuseNext(E_MSG_ID_ENTER_GAME, E_SVR_RET_TOKEN_EXPIRE);
  server.DisconnectAll();
  RunSeconds(4);
  EXPECT_FALSE(Login_Control::IsLogined);
}

TEST_F(LoginTest, StopsAskingAServerThatNeverRepliesToARewardReport) {
  LogIn("player_1");
  RunSeconds(3);
  int entries = 0, asked = 0;
  bool answers = false;
  server.OnPlayerEnter([&](const LobbyAccount&) { ++entries; });
  server.On(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, [&](LobbyClient& client, const TMsgReqBatchChangeItemNum&) {
    ++asked;
    if (answers) client.SendReply(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, TMsgResBatchChangeItemNum());
  });
  for (const auto& [entriesByThen, askedByThen] : {std::pair(1, 2), std::pair(3, 4), std::pair(4, 7)}) {
    answers = entriesByThen == 4;
    BackPack_Module::GetModule().SendChangeItemReq({{.Numebr = 1, .IiD = int(CoinType::LumoBeans)}}, OrginType::Battle);
    RunSeconds(100);
    EXPECT_EQ(std::pair(entries, asked), std::pair(entriesByThen, askedByThen));
  }
}

TEST_F(LoginTest, ReportsTheNextRewardWhenAnEarlierOneGetsNoReply) {
  LogIn("player_1");
  RunSeconds(3);
  constexpr int bread = 30101;
  const int had = AccountOf(server, "player_1").OwnedCount(bread);
  server.On(E_MSG_ID_WATCH_AD, [](LobbyClient&, const TMsgReqWatchAD&) {});
  Shop_Module::GetModule().SendBuyAdTicketByWatchAdReq(false);
  RunSeconds(20);
  BackPack_Module::GetModule().SendChangeItemReq({{.Numebr = 1, .IiD = bread}}, OrginType::Battle);
  RunSeconds(100);
  EXPECT_EQ(AccountOf(server, "player_1").OwnedCount(bread), had + 1);
}

TEST_F(LoginTest, GetsTheTicketsOfTwoAdsWhenTheSecondReplyIsLost) {
  LogIn("player_1");
  RunSeconds(3);
  constexpr int tickets = 12;
  LobbyAccount& account = AccountOf(server, "player_1");
  const int had = account.OwnedCount(tickets);
  int asked = 0;
  server.On(E_MSG_ID_WATCH_AD, [&](LobbyClient& client, const TMsgReqWatchAD&) {
    if (++asked == 2) return client.Close();
    if (asked == 3) server.ChangeItems(account, {{tickets, 2}});
    client.SendReply(E_MSG_ID_WATCH_AD, TMsgResWatchAD());
  });
  for (int ad = 0; ad < 2; ++ad) Shop_Module::GetModule().SendBuyAdTicketByWatchAdReq(false);
  RunSeconds(0.5);
  server.ChangeItems(account, {{tickets, 2}});  // the tickets of the first ad
  RunSeconds(20);
  EXPECT_EQ(account.OwnedCount(tickets), had + 4);
}

TEST_F(LoginTest, GetsTheGoodsForAnAdWhenTheConnectionIsLost) {
  LogIn("player_1");
  RunSeconds(3);
  const Ref offer = Shop_Module::GetModule().AdShopGoods(AdShopGroupType::Free).at(0);
  const auto owned = [&] { return AccountOf(server, "player_1").OwnedCount(offer->iItemId); };
  const int had = owned();
  for (bool* const isLost : {&server.ignoresRequests, &server.dropsReplies}) {
    *isLost = true;
    Shop_Module::GetModule().BuyForAd(*offer);
    RunSeconds(1);
    *isLost = false;
    server.DisconnectAll();
    RunSeconds(10);
  }
  EXPECT_EQ(owned(), had + 2 * CDTMgr::Instance().DT_SaleItem.GetDataById(offer->iSaleId)->iItemNum);
}

TEST_F(LoginTest, GetsTheMerchantsGoodsForAnAdWhenTheConnectionIsLost) {
  LogIn("player_1");
  RunSeconds(3);
  constexpr int sale = 101, wheat = 30201;
  const int had = AccountOf(server, "player_1").OwnedCount(wheat, NotifyType_Store);
  server.ignoresRequests = true;
  CommonShop_Module::GetModule().SendReqBuySaleItem(sale, true);
  RunSeconds(1);
  server.ignoresRequests = false;
  server.DisconnectAll();
  RunSeconds(10);
  EXPECT_EQ(AccountOf(server, "player_1").OwnedCount(wheat, NotifyType_Store), had + 5);
}

TEST_F(LoginTest, ReportsALostRewardAgainWhenThePlayerFindsTheSameItem) {
  LogIn("player_1");
  RunSeconds(3);
  constexpr int bread = 30101;
  const int had = AccountOf(server, "player_1").OwnedCount(bread);
  server.IgnoreNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM);
  BackPack_Module::GetModule().SendChangeItemReq({{.Numebr = 1, .IiD = bread}}, OrginType::Battle);
  BackPack_Module::GetModule().PickUp({.Numebr = 1, .IiD = bread});
  RunSeconds(40);
  EXPECT_EQ(AccountOf(server, "player_1").OwnedCount(bread), had + 2);
}

TEST_F(LoginTest, ReportsALostRewardAgainWhenABrokenToolComesBack) {
  LogIn("player_1");
  RunSeconds(3);
  constexpr int axe = 30301, beans = 10;
  LobbyAccount& account = AccountOf(server, "player_1");
  BackPack_Module& bag = BackPack_Module::GetModule();
  server.ChangeItems(account, {{axe, 1}});
  RunSeconds(1);
  PropData broken = *bag.GetModuleData().Find({.IiD = axe});
  broken.Wear = 0;
  server.IgnoreNext(E_MSG_ID_ITEM_WEAR_UPDATA);  // so the server's next list still has the tool
  bag.UpdateItemWear(broken);
  RunSeconds(40);
  const int had = account.OwnedCount(beans);
  server.IgnoreNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM);
  bag.SendChangeItemReq({{.Numebr = 1, .IiD = axe}, {.Numebr = 5, .IiD = beans}}, OrginType::Battle);
  RunSeconds(60);
  EXPECT_EQ(account.OwnedCount(beans), had + 5);
}

TEST_F(LoginTest, ReportsWhatHappensBeforeThePlayerHasEnteredAgain) {
  LogIn("player_1");
  LobbyAccount& account = AccountOf(server, "player_1");
  constexpr int axe = 30301;
  server.ChangeItems(account, {{axe, 1}});
  RunSeconds(3);
  int runs = 0;
  server.On(E_MSG_ID_SINGLE_PLAY_FINISH, [&](LobbyClient& client, const TMsgReqSinglePlayFinish&) {
    ++runs;
    client.SendReply(E_MSG_ID_SINGLE_PLAY_FINISH, TMsgResSinglePlayFinish());
  });
  const int lost = QVNetwork::Instance()->ConnectionNumber();
  server.DisconnectAll();
  while (QVNetwork::Instance()->ConnectionNumber() == lost) RunFrame();
  Battle_Module::GetModule().SendSingleGameStartReq();
  PropData tool = BackPack_Module::GetModule().GetModuleData()._Item.back();
  ASSERT_EQ(tool.IiD, axe);
  tool.Wear = 0;
  BackPack_Module::GetModule().UpdateItemWear(tool);
  Battle_Module::GetModule().SendGameOver(true);
  RunSeconds(20);
  EXPECT_EQ(account.OwnedCount(axe), 0);
  EXPECT_EQ(runs, 1);
}

TEST_F(LoginTest, EntersAgainWhenTheReplyToTheEntryWasDamaged) {
  LogIn("player_1");
  server.Close();
  RunSeconds(1);
  bool isPaid = false;
  RIZeRezeded::ShowAd([&](AdPlayState) { isPaid = true; }, QVAdTypeEnum::Reward, AdSituationEnum::Shop);
  RunSeconds(59);
  ASSERT_TRUE(IsOpen(WindowID_CommonPopPanel));
  server.DamageNextReply(E_MSG_ID_ENTER_GAME);
  server.Open();
  hand.Press("确定");
  RunSeconds(2);
  EXPECT_FALSE(isPaid);
  TakeFailures();
  RunSeconds(6);
  EXPECT_TRUE(isPaid);
}

TEST_F(LoginTest, GetsBothALostRewardAndTheGoodsOfAnAdWatchedOffLine) {
  constexpr int wheat = 30201, merchantsWheat = 101;
  LogIn("player_1");
  RunSeconds(5);
  LobbyAccount& account = server.Account(Login_Module::Uin);
  server.ignoresRequests = true;
  BackPack_Module::GetModule().SendChangeItemReq({{.Numebr = 3, .IiD = wheat}}, OrginType::Battle);
  RunSeconds(1);
  server.Close();
  server.ignoresRequests = false;
  RunSeconds(1);
  const auto buy = [](AdPlayState) { CommonShop_Module::GetModule().SendReqBuySaleItem(merchantsWheat, true); };
  RIZeRezeded::ShowAd(buy, QVAdTypeEnum::Reward, AdSituationEnum::DIQIFreeBuy);
  RunSeconds(58);
  server.Open();
  hand.Press("确定");
  RunSeconds(10);
  EXPECT_EQ(account.OwnedCount(wheat) + account.OwnedCount(wheat, NotifyType_Store), 3 + 5);
}

TEST_F(LoginTest, LogsInWhenThePlayerKeepsPressing) {
  WaitForLoginWindow();
  Register("player_1");
  server.quirks.maxReplySeconds = 40;
  const int before = server.connectionCount;
  for (int presses = 0; presses < 16 && !Login_Control::IsLogined; ++presses) {
    hand.Press(presses % 3 == 1 ? "注册" : "登录");
    EXPECT_TRUE(IsOpen(WindowID_Logging));
    RunSeconds(5);
  }
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_FALSE(IsOpen(WindowID_Logging));
  EXPECT_EQ(server.connectionCount, before);
}

TEST_F(LoginTest, GivesUpALoginWithoutAReplyAfterAMinute) {
  WaitForLoginWindow();
  Register("player_1");
  server.IgnoreNext(E_MSG_ID_LOGIN_BY_NAME);
  hand.Press("登录");
  RunSeconds(55);
  EXPECT_TRUE(IsOpen(WindowID_Logging));
  RunSeconds(6);
  EXPECT_FALSE(IsOpen(WindowID_Logging));
  EXPECT_THAT(hand.ReadScreen(), Contains(testing::StartsWith("网络连接失败")));
  hand.Press("登录");
  RunSeconds(2);
  EXPECT_TRUE(Login_Control::IsLogined);
}

TEST_F(LoginTest, ClosesOneConnectionWhenALoginGetsNoReply) {
  WaitForLoginWindow();
  Register("player_1");
  server.IgnoreNext(E_MSG_ID_LOGIN_BY_NAME);
  hand.Press("登录");
  const int before = server.connectionCount;
  while (!ProtoController::IsLoginOverdue()) RunFrame(0.1);
  // The client handles one of these in each frame.
  for (int i = 0; i < 6; ++i) server.Write(LobbyServer::EncodeMessage(E_MSG_ID_HELLO, TMsgResHello()));
  RunSeconds(3);
  EXPECT_EQ(server.connectionCount, before + 1);
}

TEST_F(LoginTest, RepeatsTheEntryWhenTheServerDoesNotReply) {
  WaitForLoginWindow();
  Register("player_1");
  server.IgnoreNext(E_MSG_ID_ENTER_GAME);
  hand.Press("登录");
  RunSeconds(14);
  EXPECT_FALSE(Login_Control::IsLogined);
  RunSeconds(3);
  EXPECT_TRUE(Login_Control::IsLogined);
}

TEST_F(LoginTest, ConnectsAgainWhenAnEntryGetsNoReplyForTwoMinutes) {
  WaitForLoginWindow();
  Register("player_1");
  // The client repeats the entry, and the server never replies.
  const auto entersInVain = [&](const std::function<void()>& enter) {
    server.IgnoreNext(E_MSG_ID_ENTER_GAME);
    enter();
    const int before = server.connectionCount;
    for (int i = 0; i < 11; ++i, server.IgnoreNext(E_MSG_ID_ENTER_GAME)) RunSeconds(10);
    EXPECT_EQ(server.connectionCount, before);
    RunSeconds(12);
    EXPECT_EQ(server.connectionCount, before + 1);
  };
  entersInVain([&] { hand.Press("登录"); });
  EXPECT_FALSE(IsOpen(WindowID_Logging));
  hand.Press("登录");
  RunSeconds(20);
  ASSERT_TRUE(Login_Control::IsLogined);
  entersInVain([&] { server.DisconnectAll(), RunSeconds(1); });
  RunSeconds(20);
  EXPECT_TRUE(AccountOf(server, "player_1").client);
}

TEST_F(LoginTest, HasAZoneWhenThePlayerLogsInBeforeTheListOfZonesIsThere) {
  server.IgnoreNext(E_MSG_ID_QUERY_ZONE_LIST);
  Login_Module::ZoneId = 0;
  LogIn("player_1");
  RunSeconds(5);
  EXPECT_EQ(Login_Module::ZoneId, 1);
}

TEST_F(LoginTest, RequestsTheListOfZonesAgainWhenItGetsNoReply) {
  server.On(E_MSG_ID_QUERY_ZONE_LIST, [](LobbyClient&, const TMsgReqQueryZoneList&) {});
  Login_Module::ZoneId = 0;
  LogIn("player_1");
  RunSeconds(5);
  RegisterLogin(server);
  RunSeconds(15);
  EXPECT_EQ(Login_Module::ZoneId, 1);
  server.clientErrors.clear();  // requests without a zone, from before the list came
}

TEST_F(LoginTest, RequestsTheListOfZonesOnceWhenTheEntryIsRefusedManyTimes) {
  int asked = 0;
  bool answers = false;
  server.On(E_MSG_ID_QUERY_ZONE_LIST, [&](LobbyClient& client, const TMsgReqQueryZoneList&) {
    ++asked;
    const auto zones = Make<TMsgResQueryZoneList>();
    zones->iNewestZone = 1;
    if (answers) client.SendReply(E_MSG_ID_QUERY_ZONE_LIST, zones);
  });
  Login_Module::ZoneId = 1;
  LogIn("player_1");
  RunSeconds(3);
  asked = 0;
  for (const int askedByThen : {1, 2, 2}) {
    answers = askedByThen == 2;
    server.DisconnectAll();
    for (int second = 0; second < 20; ++second) {
      server.RefuseNext(E_MSG_ID_ENTER_GAME, E_SVR_RET_STOP_SERVICE);
      RunSeconds(1);
    }
    RunSeconds(10);
    EXPECT_EQ(asked, askedByThen);
  }
}

TEST_F(LoginTest, ClosesTheWaitingWindowWhenALoginEnds) {
  WaitForLoginWindow();
  Register("player_1");
  const auto isUnderWay = [&](double seconds) {
    hand.Press("登录");
    RunSeconds(seconds);
    return IsOpen(WindowID_Logging);
  };
  for (const E_MSG_ID id : {E_MSG_ID_LOGIN_BY_NAME, E_MSG_ID_ENTER_GAME}) {
    server.RefuseNext(id, E_SVR_RET_FAILED);
    EXPECT_FALSE(isUnderWay(0.2));
    server.DamageNextReply(id);
    EXPECT_FALSE(isUnderWay(20));
  }
  server.RefuseNext(E_MSG_ID_LOGIN_BY_NAME, E_SVR_RET_SUCCESS);  // accepted, but without a token to enter with
  EXPECT_FALSE(isUnderWay(0.2));
  LoseReplyTo([&] { hand.Press("登录"); });
  EXPECT_FALSE(IsOpen(WindowID_Logging));

  server.IgnoreNext(E_MSG_ID_ENTER_GAME);
  EXPECT_TRUE(isUnderWay(1));
  server.Write(LobbyServer::EncodeMessage(E_MSG_ID_PUSH_KICKEDOUT, TMsgPushKickedout(), E_MSG_TYPE_NOTIFY));
  RunSeconds(3);
  EXPECT_FALSE(IsOpen(WindowID_Logging));
  hand.Press("确定");
  EXPECT_FALSE(isUnderWay(0.2));
  EXPECT_TRUE(Login_Control::IsLogined);
}

// Only the server that checks accounts is slow.
TEST_F(LoginTest, LogsInTheLastAccountWhenLoginsTakeAMinute) {
  WaitForLoginWindow();
  Register("player_2");
  Register("player_1");
  server.quirks.maxReplySeconds = 60;
  hand.Press("登录");
  RunSeconds(20);
  hand.Type("账号", "player_2");
  hand.Press("登录");
  RunSeconds(55);
  EXPECT_FALSE(Login_Control::IsLogined);
  RunSeconds(70);
  ASSERT_TRUE(Login_Control::IsLogined);  // without another press
  EXPECT_EQ(Login_Module::Uin, AccountOf(server, "player_2").uin);
}

TEST_F(LoginTest, AsksForANewLoginWhenTheOldOneHasExpired) {
  LogIn("player_1");
  RunSeconds(5);
  server.RefuseNext(E_MSG_ID_ENTER_GAME, E_SVR_RET_TOKEN_EXPIRE);
  server.DisconnectAll();
  RunSeconds(5);
  EXPECT_FALSE(Login_Control::IsLogined);
  ASSERT_TRUE(IsOpen(WindowID_Login));
  hand.Press("确定");
  hand.Press("登录");
  RunSeconds(5);
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_TRUE(CGameBoot::IsLobbyState());
}

TEST_F(LoginTest, RepeatsTheEntryWhileTheServerHasAProblem) {
  LogIn("player_1");
  RunSeconds(5);
  int entries = 0;
  server.OnPlayerEnter([&](LobbyAccount&) { ++entries; });
  for (const int trouble : {E_SVR_RET_LOGIN_OVERLOAD, E_SVR_RET_FAILED, E_SVR_RET_GETUSERDATA_FAILED}) {
    entries = 0;
    const int tickets = server.Account(Login_Module::Uin).OwnedCount(int(CoinType::AdTicket));
    server.RefuseNext(E_MSG_ID_ENTER_GAME, trouble);
    server.DisconnectAll();
    RunSeconds(2);
    Shop_Module::GetModule().SendBuyAdTicketByWatchAdReq(false);  // is queued until the player has entered again
    RunSeconds(10);
    EXPECT_EQ(entries, 1) << trouble;
    ASSERT_TRUE(Login_Control::IsLogined) << trouble;
    EXPECT_GT(server.Account(Login_Module::Uin).OwnedCount(int(CoinType::AdTicket)), tickets) << trouble;
  }
}

// The server has restarted and refuses the player's entry. All three codes mean that it doesn't know him. In the first
// case it lets him in again before he is home. In the others he has to log in again, at home or when he starts the next
// run.
TEST_F(LoginTest, LetsThePlayerFinishHisRunWhenTheServerHasForgottenHisLogin) {
  const auto pressAndWait = [&](const char* button, bool (*isThere)()) {
    hand.Press(button);
    for (int i = 0; i < 400 && (!isThere() || CGameBoot::Instance()->IsSwitching()); ++i) RunFrame();
    RunSeconds(3);
    return isThere();
  };
  const auto isInTown = +[] { return CGameBoot::Instance()->Launcher() != nullptr; };
  // 0: lets the player in.
  const auto replyToEntries = [&](int code) {
    server.On(E_MSG_ID_ENTER_GAME,
              [code](LobbyClient& client, const TMsgReqEnterGame&) { client.Refuse(E_MSG_ID_ENTER_GAME, code); });
    if (code == 0) RegisterLogin(server);
  };
  // When the client logs the player out: not at all, soon after he is home, or when he starts the next run.
  enum class Logout { Never, InTown, AtNextRun };
  const std::pair<int, Logout> cases[] = {{E_SVR_RET_NO_SESSION, Logout::Never},
                                          {E_SVR_RET_NOT_FOUND_SESSION, Logout::InTown},
                                          {E_SVR_RET_TOKEN_EXPIRE, Logout::AtNextRun}};
  const auto recorder = Make<Recorder>();
  WaitForLoginWindow();
  Register("player_1");
  for (const auto& [code, end] : cases) {
    SCOPED_TRACE(code);
    if (!Login_Control::IsLogined) pressAndWait("登录", isInTown);
    ASSERT_TRUE(pressAndWait("开始战斗", CGameBoot::IsBattleState));
    replyToEntries(code);
    Recorder::Take();
    server.DisconnectAll();
    RunSeconds(20);
    EXPECT_TRUE(Login_Control::IsLogined && CGameBoot::IsBattleState());
    // Without an error on the screen.
    for (const std::string& line : Recorder::Take()) EXPECT_FALSE(line.starts_with("tip ")) << line;
    if (end == Logout::Never) replyToEntries(0), RunSeconds(6);
    player.EnterTown();
    while (IsOpen(WindowID_Loading)) RunFrame();
    if (end == Logout::AtNextRun) hand.Press("开始战斗");
    if (end == Logout::InTown) RunSeconds(6);  // the client tries to enter every 5 s
    EXPECT_EQ(Login_Control::IsLogined, end == Logout::Never);
    EXPECT_EQ(bool(AccountOf(server, "player_1").client), end == Logout::Never);
    replyToEntries(0);
    RunSeconds(3);
    if (end != Logout::Never) hand.Press("确定");  // in the message that he was logged out
  }
  pressAndWait("登录", isInTown);
  EXPECT_TRUE(pressAndWait("开始战斗", CGameBoot::IsBattleState));
}

TEST_F(LoginTest, RepeatsARefusedEntryLessOftenAfterAMinute) {
  LogIn("player_1");
  RunSeconds(5);
  int asked = 0;
  server.On(E_MSG_ID_ENTER_GAME, [&](LobbyClient& client, const TMsgReqEnterGame&) {
    ++asked;
    client.Refuse(E_MSG_ID_ENTER_GAME, E_SVR_RET_STOP_SERVICE);
  });
  const auto askedIn = [&](int seconds) {
    RunSeconds(seconds);
    return std::exchange(asked, 0);
  };
  server.DisconnectAll();
  EXPECT_GE(askedIn(50), 10);
  RunSeconds(50);
  asked = 0;
  EXPECT_EQ(askedIn(60), 2);
  for (int losses = 0; losses < 3; ++losses) server.DisconnectAll(), RunSeconds(2);
  asked = 0;
  EXPECT_EQ(askedIn(60), 2);
}

TEST_F(LoginTest, ShowsOnceWhyTheServerRefusesTheEntry) {
  LogIn("player_1");
  RunSeconds(5);
  int times = 0;
  const auto recorder = Make<Recorder>();
  server.DisconnectAll();
  for (int second = 0; second < 20; ++second) {
    server.RefuseNext(E_MSG_ID_ENTER_GAME, E_SVR_RET_STOP_SERVICE);
    RunSeconds(1);
  }
  for (const std::string& line : Recorder::Take()) times += line.starts_with("tip 服务器维护中");
  EXPECT_EQ(times, 1);
  RunSeconds(10);
  EXPECT_TRUE(AccountOf(server, "player_1").client);
}

TEST_F(LoginTest, KeepsTheTicketsOfAnAdWhenTheEntryTakesLong) {
  LogIn("player_1");
  RunSeconds(5);
  LobbyAccount& account = AccountOf(server, "player_1");
  const int tickets = account.OwnedCount(int(CoinType::AdTicket));
  server.quirks.maxReplySeconds = 20;
  server.DisconnectAll();
  RunSeconds(2);
  Shop_Module::GetModule().SendBuyAdTicketByWatchAdReq(false);
  RunSeconds(60);
  EXPECT_GT(account.OwnedCount(int(CoinType::AdTicket)), tickets);
}

// The town's requests were lost when it loaded.
TEST_F(LoginTest, FillsTheTownWhenTheConnectionIsBack) {
  LogIn("player_1");
  RunSeconds(5);
  server.Close();
  player.EnterTown();
  RunSeconds(60);
  EXPECT_FALSE(GetNpc(2002));
  server.Open();
  hand.Press("确定");
  RunSeconds(45);
  EXPECT_TRUE(GetNpc(2002));
  EXPECT_EQ(Farm_Module::GetModule().GetModuleData().spawnedPlots.size(), 18u);
}

// Some replies are damaged, and then none come at all.
TEST_F(LoginTest, FillsTheTownWhenRepliesWereLost) {
  LogIn("player_1");
  RunSeconds(5);  // until the server has replied to everything
  for (const auto id :
       {E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO, E_MSG_ID_GET_TASK_INFO, E_MSG_ID_HHZ_STORE, E_MSG_ID_QUERY_FARM_INFO})
    server.DamageNextReply(id);
  player.EnterTown();
  RunSeconds(10);
  EXPECT_TRUE(IsTownComplete());
  server.ignoresRequests = true;
  player.EnterTown();
  RunSeconds(70);
  EXPECT_FALSE(GetNpc(2002));
  server.ignoresRequests = false;
  RunSeconds(20);
  EXPECT_TRUE(IsTownComplete());
}

TEST_F(LoginTest, FillsTheTownOnTheSameConnectionAfterASilence) {
  LogIn("player_1");
  RunSeconds(5);
  server.ignoresRequests = true;
  player.EnterTown();
  RunSeconds(20);
  server.ignoresRequests = false;
  const int before = server.connectionCount;
  RunSeconds(20);
  EXPECT_TRUE(IsTownComplete());
  EXPECT_EQ(server.connectionCount, before);
}

TEST_F(LoginTest, ShowsWhatIsWrongWithAnAccountAndLetsThePlayerTryAgain) {
  WaitForLoginWindow();
  struct Case {
    const char *account, *password;
    int expectedTextId;  // id of the error's text
  };
  for (const auto& [account, password, told] : std::initializer_list<Case>{{"", "", 200015},
                                                                           {"abc12", "password", 200057},
                                                                           {"1abcdef", "password", 200060},
                                                                           {"abc-def", "password", 200058},
                                                                           {"abc_def", "12345", 200059},
                                                                           {"abc_def", "password", 5}}) {
    hand.Type("账号", account);
    hand.Type("密码", password);
    hand.Press("登录");
    for (int i = 0; i < 5; ++i) RunFrame();
    EXPECT_THAT(hand.ReadScreen(), Contains(ProtoErrorTip::GetErrorText(told))) << account;
    RunSeconds(5);  // until the error's text has disappeared
  }
  hand.Press("注册");
  for (int i = 0; i < 5; ++i) RunFrame();
  hand.Press("登录");
  RunSeconds(1);
  EXPECT_TRUE(Login_Control::IsLogined);
}

TEST_F(LoginTest, DoesNotConnectWhileThePlayerIsAskedWhetherToTryAgain) {
  server.On(E_MSG_ID_QUERY_ZONE_LIST, [](LobbyClient&, const TMsgReqQueryZoneList&) {});
  WaitForLoginWindow();
  server.Close();
  RunSeconds(30);
  ASSERT_TRUE(IsOpen(WindowID_CommonPopPanel));
  const int before = QVNetwork::Instance()->ConnectionNumber();
  RunSeconds(12);
  EXPECT_EQ(QVNetwork::Instance()->ConnectionNumber(), before);
  server.Open();
  hand.Press("确定");
  RunSeconds(2);
  EXPECT_TRUE(NetWorkMgr::IsConnected());
}

TEST_F(LoginTest, ShowsTheTownToTheNextPlayerAfterALogOutInABattle) {
  LogIn("player_1");
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  RunSeconds(3);
  Login_Module::GetModule().LogOut();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  EXPECT_FALSE(CGameBoot::Instance()->Launcher());  // no town has loaded meanwhile
  WaitForLoginWindow();
  RunSeconds(3);
  hand.Press("确定");
  LogIn("player_2");
  EXPECT_TRUE(CGameBoot::IsLobbyState());
  EXPECT_FALSE(IsOpen(WindowID_Battle) && !IsOpen(WindowID_Lobby));
}

TEST_F(LoginTest, ClearsTypedTextsWhenAnotherPlayerLogsIn) {
  const auto open = [&](const char* name) {
    LogIn(name);
    RunSeconds(3);
    App_Panel::Instance().ShowWindow(WindowID_Friend);
    RunSeconds(0.5);
    hand.Press("添加好友");
  };
  open("player_1");
  hand.Type("请输入账号ID", "4711");
  Login_Module::GetModule().LogOut();
  RunSeconds(3);
  hand.Press("确定");
  open("player_2");
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("4711")));
}

TEST_F(LoginTest, OpensTheLoginWindowWhenThePlayerLogsOutWhileASceneLoads) {
  std::string name = "player_1";
  for (const auto enter : {&CGameBoot::EnterToLobby, &CGameBoot::EnterToBattle, &CGameBoot::EnterToInitRole}) {
    LogIn(name);
    bool entered = false;
    (*CGameBoot::Instance().*enter)([&] { entered = true; });
    Login_Module::GetModule().LogOut();
    while (CGameBoot::Instance()->IsSwitching()) RunFrame();
    RunSeconds(1);
    EXPECT_FALSE(entered);
    EXPECT_FALSE(CGameBoot::Instance()->Launcher());
    EXPECT_TRUE(IsOpen(WindowID_Login));
    EXPECT_FALSE(IsOpen(WindowID_Lobby) || IsOpen(WindowID_Battle) || IsOpen(WindowID_RoleInit));
    hand.Press("确定");
    ++name.back();
  }
}

TEST_F(LoginTest, ForgetsEverythingOfThePlayerWhenHeIsLoggedOut) {
  LogIn("player_1");
  LobbyAccount& first = server.Account(Login_Module::Uin);
  server.ChangeItems(first, {{int(CoinType::LumoCoin), 50}});
  RunSeconds(3);  // the client handles one message in each frame
  EXPECT_EQ(Player_Module::GetModule().GetCoinNum(CoinType::LumoCoin), 50u);
  TeamUp_Module::GetModule().myRoomInfo = Make<TMatchRoomInfo>();
  const auto notice = Make<TMsgNotifyAnti>();
  notice->iType = 1;  // the player may go on
  server.Push(first.uin, E_MSG_ID_PUSH_MSG_ANTI, *notice);
  SelkoVoiceSdk::JoinChannelSingleMode("1", "31");
  HeadlessServices::adShowResults.clear();  // the ad doesn't end yet
  bool isPaid = false;
  RIZeRezeded::ShowAd([&](AdPlayState) { isPaid = true; }, QVAdTypeEnum::Reward, AdSituationEnum::Shop);
  BattleGuideManager::Instance().StartGuide();
  RunSeconds(1);
  EXPECT_FALSE(SelkoVoiceSdk::MicrophoneState());
  server.Push(first.uin, E_MSG_ID_PUSH_KICKEDOUT, *Make<TMsgPushKickedout>());
  for (int i = 0; i < 20; ++i) RunFrame();
  EXPECT_FALSE(Login_Control::IsLogined);
  EXPECT_TRUE(IsOpen(WindowID_Login));
  EXPECT_FALSE(IsOpen(WindowID_Lobby));
  EXPECT_FALSE(TeamUp_Module::GetModule().IsInTeam());
  hand.Press("确定");
  server.Push(first.uin, E_MSG_ID_PUSH_RELOGIN, *Make<TMsgPushReLoginNotify>());

  LogIn("player_2");
  HeadlessServices::adShowResults = {"1", "4", "3"};
  HeadlessServices::SendAdResult("4");  // the ad was watched
  RunSeconds(12);
  EXPECT_FALSE(isPaid);
  EXPECT_TRUE(SelkoVoiceSdk::MicrophoneState());
  EXPECT_FALSE(BattleGuideManager::Instance().isStart);
  EXPECT_FALSE(IsOpen(WindowID_RealNameVerifyTips));
  EXPECT_NE(Login_Module::Uin, first.uin);
  EXPECT_EQ(Player_Module::GetModule().GetCoinNum(CoinType::LumoCoin), 0u);
  EXPECT_THAT(RememberedAccounts(), testing::UnorderedElementsAre("player_1", "player_2"));
}

TEST_F(LoginTest, DoesNotEnterAgainWhenAnotherDeviceHasLoggedIn) {
  LogIn("player_1");
  RunSeconds(1);  // until no request is pending
  const auto recorder = Make<Recorder>();
  LobbyClient& client = *server.Account(Login_Module::Uin).client;
  client.Push(E_MSG_ID_PUSH_KICKEDOUT, *Make<TMsgPushKickedout>());
  client.Close();  // before the client has handled the notification
  RunSeconds(10);
  EXPECT_THAT(Recorder::Take(), Not(Contains("sends TMsgReqEnterGame")));
  EXPECT_FALSE(Login_Control::IsLogined);
  EXPECT_THAT(hand.ReadScreen(), Contains("账号被踢下线，请退出游戏！"));
}

TEST_F(LoginTest, TakesTheGameOverFromADeviceThatConnectedLater) {
  WaitForLoginWindow();
  Register("player_1");
  const LobbyAccount& account = AccountOf(server, "player_1");
  TcpSocket otherDevice;
  otherDevice.Connect(ResolveHost("127.0.0.1").at(0), server.port, [](const SocketFailure*) {});
  ASSERT_TRUE(WaitFor([&] { return otherDevice.IsConnected(); }));
  const auto entry = Make<TMsgReqEnterGame>();
  entry->stTokenInfo = Make<TTokenInfo>();
  entry->stTokenInfo->sAccessToken = Format("token{0}", account.uin);
  otherDevice.Write(MsgEncoder::encodeNetMsg(MsgEncoder::encodeRequest(*entry, E_MSG_ID_ENTER_GAME)));
  ASSERT_TRUE(WaitFor([&] { return server.Poll(), bool(account.client); }));
  hand.Press("登录");
  RunSeconds(2);
  EXPECT_TRUE(Login_Control::IsLogined);
}

TEST_F(LoginTest, DeletesOnlyTheChosenAccountFromTheListAndTheStore) {
  WaitForLoginWindow();
  for (const char* const account : {"player_1", "player_2", "player_3"}) {
    hand.Type("账号", account);
    hand.Type("密码", "password");
    hand.Press("注册");
    RunSeconds(2);
  }
  hand.Press("账号列表");
  EXPECT_LT(hand.Find("player_1").WorldTransform().position.y, hand.Find("player_2").WorldTransform().position.y);
  hand.Press("删除", "player_2");
  EXPECT_THAT(RememberedAccounts(), ElementsAre("player_3", "player_1"));
  StoredSettings::Set(SaveLocalData::GetHash("dorn_vok_login_time0"), "damaged");
  LoginAccounts stored;  // as at the next start
  stored.ReadAccountFromLocal();
  EXPECT_EQ(stored.All().size(), 2u);
  EXPECT_FALSE(SaveLocalData::HasKey("dorn_vok_login_account2"));
  EXPECT_FALSE(stored.FindAccountInfo("player_2"));
  StoredSettings::Set(SaveLocalData::GetHash("dorn_vok_account_number"), "damaged");
  LoginAccounts all;
  all.ReadAccountFromLocal();
  EXPECT_EQ(all.All().size(), 2u);
}

TEST_F(LoginTest, ListsTheLastUsedAccountFirstWhenTheClockWasSetBack) {
  LogIn("player_1");
  Login_Module::GetModule().LogOut();
  RunSeconds(1);
  hand.Press("确定");
  player.clock.SetWallClock(player.clock.UtcTicks() - 86'400 * DateTime::ticksPerSecond);
  LogIn("player_2");
  EXPECT_THAT(RememberedAccounts(), ElementsAre("player_2", "player_1"));
}

TEST_F(LoginTest, LogsInTheTypedAccountWhileAGuestIsRegistered) {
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
  hand.Press("游客注册");
  RunSeconds(0.5);
  hand.Type("账号", "player_2");
  RunSeconds(5);
  EXPECT_THAT(hand.ReadScreen(), Contains("player_2"));
  hand.Press("游客注册");
  RunSeconds(5);
  EXPECT_THAT(hand.ReadScreen(), Contains(testing::StartsWith("guest")));
  EXPECT_THAT(RememberedAccounts(), testing::SizeIs(3));
}

// Each reply takes 4 s, and a later one may come first. An old entry that the server handles late must not end the new
// login.
TEST_F(LoginTest, LogsInTheLastChosenAccountWhenRepliesOvertakeEachOther) {
  WaitForLoginWindow();
  Register("player_2");
  Register("player_1");
  server.quirks = {.maxReplySeconds = 4, .reordersReplies = true};
  server.OnPlayerEnter([&](const LobbyAccount& account) {
    if (account.uin == AccountOf(server, "player_2").uin)
      account.client->Push(E_MSG_ID_PUSH_MSG_ANTI, TMsgNotifyAnti());
  });
  for (const char* const account : {"player_1", "player_2", "player_1"}) {
    hand.Type("账号", account);
    hand.Press("登录");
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
  StoredSettings::Open("/dev/null/settings");
  LogIn("player_1");
  EXPECT_TRUE(CGameBoot::IsLobbyState());
  StoredSettings::Open("");
  // After the registration, the login and the entry into the town.
  EXPECT_THAT(TakeFailures(),
              testing::AllOf(testing::SizeIs(3), testing::Each(testing::StartsWith("stored settings: "))));
}

TEST_F(LoginTest, LogsInWithAPhoneNumber) {
  Login_Module::GetModule().SendPlatRegistReq("13800000000", "password");
  ShowPart<LoginPhone_Panel>();
  RunSeconds(5);  // until the error's text has disappeared
  SkipFirstSteps(AccountOf(server, "13800000000"));
  hand.Type("手机号", "1380000000");
  hand.Type("密码", "password");
  hand.Press("手机登录");
  EXPECT_THAT(hand.ReadScreen(), Contains("手机号格式不正确"));
  hand.Type("1380000000", "13800000000");
  hand.Press("手机登录");
  RunSeconds(2);
  EXPECT_TRUE(Login_Control::IsLogined);
  const LoginAccountInfo* const account = LoginAccounts::GetModule().FindAccountInfo("13800000000");
  ASSERT_TRUE(account);
  EXPECT_TRUE(account->isPhone);
}

TEST_F(LoginTest, KeepsThePhonesCodeWhenThePlayerLogsInWithAnotherAccountFirst) {
  WaitForLoginWindow();
  Register("player_1");
  server.quirks.maxReplySeconds = 10;
  Login_Module& login = Login_Module::GetModule();
  login.GetModuleData()._sPhoneNumber = "13800000000";
  login.GetModuleData()._sPhoneVerify = "1234";
  const int before = server.connectionCount;
  for (int presses = 0; presses < 3; ++presses) {
    login.SendLoginReq("", "", E_LOGIN_TYPE_PHONE_NUMBER);
    RunSeconds(1);
  }
  EXPECT_EQ(login.GetModuleData()._sPhoneVerify, "1234");
  EXPECT_EQ(server.connectionCount, before + 1);
}

TEST_F(LoginTest, AllowsACodeForAPhoneEveryTwoMinutes) {
  AccountPart& part = ShowPart<LoginFindPwd_Panel>();
  part.OnLanguageChange();
  EXPECT_THAT(hand.ReadScreen(), Contains("找回密码"));
  hand.Type("请输入手机号", "13800000000");
  hand.Press("获取验证码");
  EXPECT_THAT(hand.ReadScreen(), Contains("重新获取\n(119)"));
  EXPECT_THAT(hand.ReadScreen(), Contains("验证码已发送至 13800000000"));
  RunSeconds(90);
  hand.Press(part.GetNode().Child("btn_GetVerifyCode"));
  EXPECT_THAT(hand.ReadScreen(), Contains(testing::StartsWith("重新获取\n(")));
  RunSeconds(40);
  EXPECT_THAT(hand.ReadScreen(), Contains("获取验证码"));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("验证码已发送至 13800000000")));
  hand.Type("请输入验证码", "1234");
  hand.Press("下一步");
  EXPECT_EQ(Login_Module::GetModule().GetModuleData()._sPhoneVerify, "1234");
}

TEST_F(LoginTest, AcceptsANewPasswordOnlyIfItIsTypedTwiceAlike) {
  LoginSetPwd& part = ShowPart<LoginSetPwd>();
  part.loginType = E_LOGIN_TYPE_USERNAME;
  part.sInputAccount = "player_1";
  const auto& data = Login_Module::GetModule().GetModuleData();
  // told: the id of the error's text. 0: the password is accepted.
  for (const auto& [first, second, told] : std::initializer_list<std::tuple<const char*, const char*, int>>{
           {"12345", "123456", 200053}, {"12345", "12345", 200059}, {"123456", "123456", 0}}) {
    part.GetNode().Child("input_Pwd").Require<InputField>().Set(first);
    part.GetNode().Child("input_PwdVertify").Require<InputField>().Set(second);
    hand.Press("确定");
    if (told != 0) { EXPECT_THAT(hand.ReadScreen(), Contains(ProtoErrorTip::GetErrorText(told))); }
    EXPECT_EQ(data._sPassword, told == 0 ? "123456" : "");
    RunSeconds(5);
  }
  EXPECT_EQ(data._sUserName, "player_1");
}

TEST_F(LoginTest, ShowsTheZonesOfTheSelectedGroup) {
  ZoneList_Panel& zones = ShowPart<ZoneList_Panel>();
  auto& group = zones.SpawnGroupOption();
  auto& zone = zones.SpawnZoneOption();
  zones._ZoneDic[group.groupID = 3] = {&zone};
  group.SelectCallback = [&](int id) { zones.ZoneGroupSelect(id); };
  group.DeselectCallback = [&](int id) { zones.ZoneGroupDeselect(id); };
  zone.SelectCallback = [&] { zones.currZoneID = 31, zones.bIsSelectZone = true; };
  zone._txtZoneName->text = "城镇";
  zones.ZoneGroupSelect(4);  // there is no such group
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("城镇")));
  hand.Press(group.GetNode());
  EXPECT_THAT(hand.ReadScreen(), Contains("城镇"));
  hand.Press(zone.GetNode());
  hand.Press(group.GetNode());
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("城镇")));
  hand.Press("返回");
  EXPECT_EQ(Login_Module::GetModule().GetModuleData()._zoneID, 31);
  zones.DespawnZone(zone);
  EXPECT_EQ(&zones.SpawnZoneOption(), &zone);
}

TEST_F(LoginTest, SaysSoWhenThereIsNoAnnouncement) {
  WaitForLoginWindow();
  RunSeconds(1);
  hand.Press("公告");
  EXPECT_THAT(hand.ReadScreen(), Contains("暂无公告"));
}

TEST_F(LoginTest, AcceptsAnAnnouncementThatComesLate) {
  Weak<LobbyClient> asks;
  server.On(E_MSG_ID_SYS_NOTICES, [&](LobbyClient& client, const TMsgReqSysNotices&) { asks = &client; });
  WaitForLoginWindow();
  RunSeconds(20);
  const auto notice = Make<TMsgResSysNotices>();
  notice->sNotices = "新的城镇";
  asks->SendReply(E_MSG_ID_SYS_NOTICES, notice);
  RunSeconds(1);
  EXPECT_TRUE(Login_Module::GetModule().GetModuleData()._SysNoticeRsp);
}

TEST_F(LoginTest, RequestsThePendingAnnouncementAgainOnANewConnection) {
  int asked = 0;
  server.On(E_MSG_ID_SYS_NOTICES, [&](LobbyClient&, const TMsgReqSysNotices&) { ++asked; });
  WaitForLoginWindow();
  hand.Type("密码", "password");
  for (const char* const account : {"player_1", "player_2"}) {
    hand.Type("账号", account);
    hand.Press("登录");
    RunSeconds(1);
  }
  EXPECT_EQ(asked, 2);
}

TEST_F(LoginTest, ShowsANewAnnouncementOnceInARun) {
  server.On(E_MSG_ID_SYS_NOTICES, [](LobbyClient& client, const TMsgReqSysNotices&) {
    const auto notice = Make<TMsgResSysNotices>();
    notice->sTitle = "公告";
    notice->sNotices = "新的城镇";
    client.SendReply(E_MSG_ID_SYS_NOTICES, notice);
  });
  StoredSettings::Delete("AnnoucementTitle");
  StoredSettings::Delete("AnnoucementContent");
  const auto isShown = [&] {
    for (int i = 0; i < 30; ++i) RunFrame();
    return std::ranges::count(hand.ReadScreen(), "新的城镇") > 0;
  };
  const auto open = [&] {
    App_Panel::Instance().CloseWindow(WindowID_Login);
    App_Panel::Instance().ShowWindow(WindowID_Login);
    return isShown();
  };
  while (!IsOpen(WindowID_Login)) RunFrame();
  App_Panel::Instance().CloseWindow(WindowID_Login);  // before the announcement comes
  EXPECT_FALSE(isShown());
  Login_Module::GetModule().LogOut();
  RunSeconds(1);
  hand.Press("确定");
  EXPECT_TRUE(isShown());
  hand.Press("关闭");
  EXPECT_THAT(hand.ReadScreen(), Contains("登录"));
  EXPECT_FALSE(open());
  Login_Module::bFirstLogin = true;  // as at the next start
  EXPECT_FALSE(open());
}

TEST_F(LoginTest, LeadsANewPlayerFromTheIntroThroughTheTutorial) {
  LogIn("player_1", true);
  ASSERT_TRUE(IsOpen(WindowID_RoleInit));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("进入游戏")));
  RunSeconds(11);  // until the intro is over
  ErrorLog errors;
  hand.Press("妮妮");
  hand.Type("名字", " ");
  hand.Press("进入游戏");
  EXPECT_THAT(hand.ReadScreen(), Contains("名字不能为空"));
  hand.Press("随机");
  EXPECT_THAT(hand.ReadScreen(), Contains(AnyOf("晨风", "小石头", "云雀")));  // the server's proposals
  RunSeconds(2);
  server.quirks.maxReplySeconds = 1;
  hand.Press("进入游戏");
  while (!RoleEditing_Module::IsFirstHeroPending(1001)) RunFrame();
  hand.Press("卡卡");  // the server already has the choice
  EXPECT_EQ(std::ranges::count(hand.ReadScreen(), "妮妮"), 2);
  while (!CGameBoot::IsBattleState() || CGameBoot::Instance()->IsSwitching()) RunFrame();
  EXPECT_FALSE(IsOpen(WindowID_RoleInit));
  EXPECT_TRUE(BattleGuideManager::Instance().isStart);
  server.quirks = {};
  EXPECT_FALSE(Login_Module::GetModule().PlayerName().empty());
  const auto& finished = BattleGuide_Module::GetModule().GetModuleData().finishSteps;
  for (int i = 0; i < 200 && (!IsOpen(WindowID_BattleGuide) || finished[1] == 0); ++i) RunFrame();
  EXPECT_TRUE(IsOpen(WindowID_BattleGuide));
  EXPECT_THAT(finished, ElementsAre(1, 1, 0));
  // The town reports the hero's weapons, and a new player has seen no town yet.
  EXPECT_THAT(errors.Take(), ElementsAre(testing::StartsWith("InitWeapon error! weapons is null")));

  Pilot pilot([](const std::string&) {});
  FrameSyncMgr::pilot = [&](PlayerInput& input) {
    pilot.UpdateStats();
    pilot.Play(input);
  };
  std::vector<int> steps;
  bool triesStick = false;  // the player moves once before he is shown how
  for (int i = 0; i < 30'000 && BattleGuideManager::Instance().isStart; ++i) {
    RunFrame(0.033);
    const EBattleGuideStep step = BattleGuideManager::Instance().GetCurGuideStep();
    if (steps.empty() || steps.back() != int(step)) steps.push_back(int(step));
    const auto& buttons = MarlGameViewMgr::Get().SkillButtons;
    if (!buttons || !IsOpen(WindowID_BattleGuide) || IsOpen(WindowID_Loading)) continue;
    if (step == EBattleGuideStep::EGuide_ControlJoyStick && !std::exchange(triesStick, true))
      hand.Drag(buttons->GetNode().Parent()->Child("joyStick"), {40, 0});
    if (GameMgr::PauseGame())
      hand.Press(
          (*buttons)[step == EBattleGuideStep::EGuide_Skill ? SkillBtns::ActiveSkill : SkillBtns::Attack].GetNode());
  }
  EXPECT_THAT(steps, ElementsAre(0, 1, 2, 3));  // the stick, the attack, the skill, and the end
  const int maps = pilot.maps;
  for (int i = 0; i < 3000 && pilot.maps == maps; ++i) RunFrame(0.033);
  EXPECT_GT(pilot.maps, maps);  // the first run follows the tutorial
  EXPECT_THAT(BattleGuide_Module::GetModule().GetModuleData().finishSteps, ElementsAre(1, 1, 1));
}

TEST_F(LoginTest, ReportsTheTutorialThatWasFinishedOffLine) {
  LogIn("player_1", true);
  RunSeconds(5);
  const auto& finished = BattleGuide_Module::GetModule().GetModuleData().finishSteps;
  server.Close();
  RunSeconds(1);
  BattleGuide_Module::GetModule().SendSetNewBieStepReq(NewbieType::TutorialBattle);
  RunSeconds(60);
  ASSERT_EQ(finished.back(), 0);
  server.Open();
  hand.Press("确定");
  RunSeconds(5);
  EXPECT_EQ(finished.back(), 1);
}

TEST_F(LoginTest, StartsTheTutorialWhenTheReplyToTheChoiceOfTheHeroWasLost) {
  LogIn("player_1", true);
  RunSeconds(11);  // until the intro is over
  hand.Press("妮妮");
  hand.Press("随机");
  RunSeconds(2);
  server.DamageNextReply(E_MSG_ID_SELECT_ROLE_NEWBIE);
  hand.Press("进入游戏");
  RunSeconds(2);
  EXPECT_TRUE(IsOpen(WindowID_RoleInit));
  TakeFailures();
  hand.Press("进入游戏");
  for (int i = 0; i < 200 && !CGameBoot::IsBattleState(); ++i) RunFrame();
  EXPECT_TRUE(CGameBoot::IsBattleState());
  EXPECT_TRUE(RoleEditing_Module::GetModule().IsSelected(1001));
  EXPECT_EQ(std::exchange(server.clientErrors, {}).size(),
            1u);  // the client asks for a hero that the player already has
}

TEST_F(LoginTest, EndsAScriptedWalkWhenThePlayerIsLoggedOut) {
  LogIn("player_1");
  server.Push(Login_Module::Uin, E_MSG_ID_PUSH_KICKEDOUT, *Make<TMsgPushKickedout>());
  hand.WalkTo({40, 0, 0});  // also returns when there is no hero any more
  EXPECT_FALSE(MarlGameViewMgr::Get().OwnHeroView());
}

TEST(Login, RemembersTheAccountAtTheNextStart) {
  LobbyServer server;
  RegisterFeatures(server);
  for (const bool again : {false, true}) {
    LobbyPlayer player(server.port, 0, [&] { server.PollUntilIdle(); });
    Hand hand([&] { player.RunFrame(); });
    if (!again) {
      SaveLocalData::DeleteKey("dorn_vok_account_number");
      TownLogin{.account = "player_9"}.Run(server, hand, [&] { player.RunFrame(); });
      BattleGuideManager::Instance().StartGuide();  // the tutorial isn't finished
      continue;
    }
    while (!App_Panel::Instance().IsWindowOpened(WindowID_Login)) player.RunFrame();
    player.RunFrame();
    hand.Press("登录");
    player.RunSeconds(3);
    EXPECT_TRUE(Login_Control::IsLogined && CGameBoot::IsLobbyState());
    EXPECT_EQ(Login_Module::GetModule().GetModuleData()._sUserName, "player_9");
    EXPECT_FALSE(BattleGuideManager::Instance().isStart);
  }
}

// Random plays with a bad connection. Each number is one play, always the same:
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
        hand.Press("注册");
        player.RunSeconds(0.5);
        SkipFirstSteps(AccountOf(server, account));
      }
    }
    int RandomBelow(int below) { return int(random() % unsigned(below)); }
    static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
    void Type(const std::string& account) {
      hand.Type("账号", account);
      hand.Type("密码", "password");
    }
    void ConfirmRetry() {
      if (IsOpen(WindowID_CommonPopPanel)) hand.Press("确定");
    }
    void DisturbLink() { RandomBelow(2) ? link.Die() : void(link.delay = RandomBelow(3) * 10); }

    std::minstd_rand random;
    LobbyServer server;
    BadLink link{server};
    LobbyPlayer player{link.port, 0, [this] { link.PollUntilIdle(); }};
    Hand hand{[this] { player.RunFrame(); }};
  };
  static void Play(int count, const std::function<void(RandomPlay&)>& play) {
    const char* const given = std::getenv("EVENINGS");
    int first = 1, last = count;
    if (given && std::sscanf(given, "%d-%d", &first, &last) == 1) last = first;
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
  evening.hand.Press("登录");
  while (!Login_Module::GetModule().GetModuleData()._loginRsp) evening.player.RunFrame(0.1);
  evening.player.RunSeconds(0.2);
  evening.link.Die();  // the server notices it after 10 s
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
    std::string asked;
    for (int presses = 0; !Login_Control::IsLogined && presses < 100; ++presses) {
      if (presses == 30) server.quirks.maxReplySeconds = evening.link.delay = 0;
      if (presses < 30 && evening.RandomBelow(5) == 0) evening.DisturbLink();
      const std::string account =
          asked.empty() || evening.RandomBelow(5) == 0 ? Format("player_{0}", 1 + evening.RandomBelow(2)) : asked;
      const bool isGuest = presses < 30 && evening.RandomBelow(10) == 0;
      try {
        evening.ConfirmRetry();
        if (account != asked) evening.Type(account);
        evening.hand.Press(isGuest ? "游客注册" : presses < 30 && evening.RandomBelow(10) == 0 ? "注册" : "登录");
        asked = isGuest ? "" : account;
      } catch (const Failure&) {}  // the button is gone: the town loads
      evening.player.RunSeconds(evening.RandomBelow(4) ? 0.3 : evening.RandomBelow(40));
    }
    ASSERT_TRUE(Login_Control::IsLogined);
    EXPECT_EQ(Login_Module::Uin, AccountOf(server, asked).uin);
    EXPECT_TRUE(AccountOf(server, asked).client);  // the server agrees
  });
}

TEST_F(LoginEvenings, EntersAgainWithAllRewardsAfterEachLostConnection) {
  Play(3, [](RandomPlay& evening) {
    LobbyServer& server = evening.server;
    evening.hand.Press("登录");
    evening.player.RunSeconds(5);
    ASSERT_TRUE(Login_Control::IsLogined);
    LobbyAccount& account = AccountOf(server, "player_2");
    constexpr int beans = 10;
    int earned = account.OwnedCount(beans);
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
          case 4:
            ++earned;
            BackPack_Module::GetModule().SendChangeItemReq({{.Numebr = 1, .IiD = beans}}, OrginType::Battle);
        }
        evening.ConfirmRetry();
        evening.player.RunSeconds(evening.RandomBelow(12));
      }
      server.quirks.maxReplySeconds = evening.link.delay = 0;
      for (int i = 0; i < 12; ++i) evening.ConfirmRetry(), evening.player.RunSeconds(10);
      ASSERT_TRUE(Login_Control::IsLogined);
      ASSERT_TRUE(account.client);
      EXPECT_EQ(account.OwnedCount(beans), earned);
      EXPECT_EQ(int(Player_Module::GetModule().GetCoinNumById(beans)), earned);
    }
  });
}
