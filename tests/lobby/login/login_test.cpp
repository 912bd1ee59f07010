// From a name and a password into the game: slow replies, lost ones, and a player who presses several buttons.
#include "lobby/login/login_test.h"

#include <gmock/gmock.h>

#include "lobby/first_steps/battle_guide_manager.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/update/data_table_update.h"
#include "platform/engine/settings.h"
#include "platform/text.h"
#include "proto/zone.h"
#include "support/recorder.h"

using enum E_MSG_ID;
using enum PanelType;
using testing::Contains;
using testing::ElementsAre;
using testing::Not;
using testing::StartsWith;

TEST_F(LoginTest, LeadsIntoTheTown) {
  StartInTown("player_1");
  EXPECT_TRUE(CGameBoot::IsLobbyState());
  EXPECT_FALSE(IsOpen(WindowID_Login));
  EXPECT_EQ(Login_Module::Uin, AccountOf(server, "player_1").uin);
  EXPECT_EQ(Login_Module::ZoneId, 1);  // the server's only zone
  EXPECT_TRUE(RoleEditing_Module::GetModule().GetModuleData().currSelectRole);
  EXPECT_TRUE(IsTownComplete());
}

// The player would read an error for each list that is requested twice.
TEST_F(LoginTest, ShowsNoErrorsIfTheServerRefusesRepetitions) {
  server.quirks.minRepetitionSeconds = 3;
  const auto recorder = Make<Recorder>();
  StartInTown("player_1");
  EXPECT_TRUE(IsTownComplete());
  const std::string error = "tip " + ProtoErrorTip::GetErrorText(E_SVR_RET_TOO_OFTEN);
  EXPECT_EQ(std::ranges::count(Recorder::Take(), error), 0);
}

// --- slow and lost replies

TEST_F(LoginTest, LogsInWhenThePlayerKeepsPressing) {
  WaitForLoginWindow();
  Register("player_1");
  server.quirks.maxReplySeconds = 40;
  const int newConnections = CountConnections([this] {
    for (int presses = 0; presses < 16 && !Login_Control::IsLogined; ++presses) {
      hand.Press(presses % 3 == 1 ? registerButton : loginButton);  // ignored while the login is pending
      EXPECT_TRUE(IsOpen(WindowID_Logging));
      RunSeconds(5);
    }
  });
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_FALSE(IsOpen(WindowID_Logging));
  EXPECT_EQ(newConnections, 0);
}

// The first reply is about new tables. If it takes long, the player is asked whether to try again. Here he always does,
// and the client stays on its connection, and so in the server's queue.
struct SlowStart : LoginTest, testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(ReplySeconds, SlowStart, testing::Values(30, 200, 400));

TEST_P(SlowStart, LeadsToTheLoginWindowWithTheFirstReply) {
  server.quirks.maxReplySeconds = GetParam();
  for (int second = 0; second < GetParam() && !IsOpen(WindowID_Login); ++second) {
    if (IsOpen(WindowID_CommonPopPanel)) hand.Press(okButton);
    RunSeconds(1);
  }
  EXPECT_TRUE(IsOpen(WindowID_Login));
  EXPECT_FALSE(IsOpen(WindowID_CommonPopPanel));
}

// Nothing comes from the server, and the player doesn't answer the question. So the client connects again by itself.
TEST_F(LoginTest, AsksOnlyOnceWhetherToTryAgain) {
  server.ignoresRequests = true;
  EXPECT_EQ(CountConnections([this] { RunSeconds(85); }), 1);  // a silent server has 90 s
  RunSeconds(415);
  server.ignoresRequests = false;
  hand.Press(okButton);
  RunSeconds(1);
  EXPECT_TRUE(IsOpen(WindowID_Login));
  EXPECT_FALSE(IsOpen(WindowID_CommonPopPanel));
}

// Without the question, there is nothing to press on the screen.
TEST_F(LoginTest, AsksAtLeastEveryTwoMinutesWhetherToTryAgain) {
  server.ignoresRequests = true;
  int secondsWithoutQuestion = 0, longest = 0;
  for (int second = 0; second < 1800; ++second) {
    RunSeconds(1);
    longest = std::max(longest, ++secondsWithoutQuestion);
    if (!IsOpen(WindowID_CommonPopPanel)) continue;
    hand.Press(okButton);
    secondsWithoutQuestion = 0;
  }
  EXPECT_LE(longest, 120);
}

// After a failed download, the player has asked for the tables once more.
TEST_F(LoginTest, LogsInAgainWhileARequestForNewTablesHasNoReply) {
  WaitForLoginWindow();
  Register("player_1");
  server.IgnoreNext(E_MSG_ID_RES_DOWNLOAD);
  DataTableUpdateManager::GetModule().CheckAgain();
  server.RefuseNext(E_MSG_ID_LOGIN_BY_NAME, E_SVR_RET_LOGIN_OVERLOAD);
  hand.Press(loginButton);
  RunSeconds(1);
  EXPECT_FALSE(Login_Control::IsLogined);
  hand.Press(loginButton);
  RunSeconds(1);
  EXPECT_TRUE(Login_Control::IsLogined);
}

// Each password gets a connection of its own.
TEST_F(LoginTest, LogsInAtOnceAfterManyWrongPasswords) {
  WaitForLoginWindow();
  Register("player_1");
  for (int i = 0; i < 25; ++i) {
    hand.Type(passwordField, Format("wrong{0}", i));
    hand.Press(loginButton);
    RunSeconds(0.5);
  }
  hand.Type(passwordField, "password");
  hand.Press(loginButton);
  RunSeconds(1);
  EXPECT_TRUE(Login_Control::IsLogined);
}

TEST_F(LoginTest, LetsThePlayerPressAgainAfterTwoMinutesWithoutAReply) {
  WaitForLoginWindow();
  Register("player_1");
  for (const bool repliesToHellos : {false, true}) {
    SCOPED_TRACE(repliesToHellos);
    server.ignoresRequests = !repliesToHellos;
    if (repliesToHellos) server.IgnoreNext(E_MSG_ID_LOGIN_BY_NAME);
    hand.Press(loginButton);
    RunSeconds(repliesToHellos ? 115 : 85);
    EXPECT_TRUE(IsOpen(WindowID_Logging));
    RunSeconds(6);  // the login ends after 120 s, and a silent connection after 90 s
    EXPECT_FALSE(IsOpen(WindowID_Logging));
    EXPECT_THAT(hand.ReadScreen(), Contains(StartsWith("网络连接失败")));  // "connection failed"
  }
  hand.Press(loginButton);
  RunSeconds(2);
  EXPECT_TRUE(Login_Control::IsLogined);
}

TEST_F(LoginTest, RepeatsTheEntryAfter75SecondsWithoutAReply) {
  WaitForLoginWindow();
  Register("player_1");
  server.IgnoreNext(E_MSG_ID_ENTER_GAME);
  hand.Press(loginButton);
  RunSeconds(73);
  EXPECT_FALSE(Login_Control::IsLogined);
  RunSeconds(4);
  EXPECT_TRUE(Login_Control::IsLogined);
}

// A full server puts each new entry at the end of its queue, and lets the player in after some time there. The client
// sends an entry after 0, 75, 225 and 405 s. So 100 s in the queue end after 75 + 100 s, and 160 s after 225 + 160 s.
struct QueueTime {
  int secondsInQueue, secondsUntilIn;
};
struct FullServer : LoginTest, testing::WithParamInterface<QueueTime> {};
INSTANTIATE_TEST_SUITE_P(SecondsInQueue, FullServer, testing::Values(QueueTime{100, 175}, QueueTime{160, 385}));

TEST_P(FullServer, LetsThePlayerInAfterItsQueue) {
  WaitForLoginWindow();
  Register("player_1");
  const auto now = [this] { return double(player.clock.MonotonicNs()) / 1e9; };
  double queuedAt = 0;
  Weak<LobbyClient> queuedClient;
  server.On(E_MSG_ID_ENTER_GAME, [&](LobbyClient& client, const TMsgReqEnterGame&) {
    queuedClient = &client;
    queuedAt = now();
  });
  hand.Press(loginButton);
  const double start = now();
  while (now() - start < 400 && (!queuedClient || now() - queuedAt < GetParam().secondsInQueue)) RunSeconds(1);
  EXPECT_NEAR(now() - start, GetParam().secondsUntilIn, 3);
  queuedClient->EnterAccount(Ref(&AccountOf(server, "player_1")));
  queuedClient->SendReply(E_MSG_ID_ENTER_GAME, TMsgResEnterGame());
  RunSeconds(1);
  EXPECT_TRUE(Login_Control::IsLogined);
}

// The server needs 85 s for an entry, and refuses the one that the client sends again after 75 s.
struct BusyServer : LoginTest, testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(ErrorCodes, BusyServer, testing::Values(E_SVR_RET_TOO_OFTEN, E_SVR_RET_LOGIN_OVERLOAD));

TEST_P(BusyServer, LetsThePlayerInWithHisFirstEntryIfItRefusesTheRepetition) {
  WaitForLoginWindow();
  Register("player_1");
  Weak<LobbyClient> firstSender;
  server.On(E_MSG_ID_ENTER_GAME, [&](LobbyClient& client, const TMsgReqEnterGame&) {
    if (firstSender) return client.Refuse(E_MSG_ID_ENTER_GAME, GetParam());
    firstSender = &client;
  });
  hand.Press(loginButton);
  RunSeconds(85);
  EXPECT_TRUE(IsOpen(WindowID_Logging));
  firstSender->EnterAccount(Ref(&AccountOf(server, "player_1")));
  firstSender->SendReply(E_MSG_ID_ENTER_GAME, TMsgResEnterGame());
  RunSeconds(1);
  EXPECT_TRUE(Login_Control::IsLogined);
}

// --- the turning circle during a login. The player can still use the login window

namespace {
struct WaitingWindow : LoginTest {
  WaitingWindow() {
    WaitForLoginWindow();
    Register("player_1");
  }
  bool IsOpenAfterLogin(double seconds) {
    hand.Press(loginButton);
    RunSeconds(seconds);
    return IsOpen(WindowID_Logging);
  }
};
}  // namespace

TEST_F(WaitingWindow, ClosesWhenTheLoginOrTheEntryFails) {
  for (const E_MSG_ID id : {E_MSG_ID_LOGIN_BY_NAME, E_MSG_ID_ENTER_GAME}) {
    SCOPED_TRACE(NameOf(id));
    server.RefuseNext(id, E_SVR_RET_FAILED);
    EXPECT_FALSE(IsOpenAfterLogin(0.4));
    server.DamageNextReply(id);
    EXPECT_FALSE(IsOpenAfterLogin(0.4));
  }
  server.On(E_MSG_ID_LOGIN_BY_NAME, [](LobbyClient& client, const TMsgReqLoginByName&) {
    client.SendReply(E_MSG_ID_LOGIN_BY_NAME, TMsgResLogin());  // accepted, but without a token to enter with
  });
  EXPECT_FALSE(IsOpenAfterLogin(0.2));
  EXPECT_FALSE(Login_Control::IsLogined);
}

TEST_F(WaitingWindow, ClosesWhenTheConnectionIsLost) {
  LoseReplyTo([this] { hand.Press(loginButton); });
  EXPECT_FALSE(IsOpen(WindowID_Logging));
}

TEST_F(WaitingWindow, ClosesWhenTheConnectionIsLostBetweenLoginAndEntry) {
  server.IgnoreNext(E_MSG_ID_QUERY_ZONE_LIST);  // the entry waits for its reply
  EXPECT_TRUE(IsOpenAfterLogin(1));
  server.DisconnectAll();
  RunSeconds(3);
  EXPECT_FALSE(IsOpen(WindowID_Logging));
  EXPECT_THAT(hand.ReadScreen(), Contains(StartsWith("网络连接失败")));  // "connection failed"
  EXPECT_FALSE(IsOpenAfterLogin(1));
  EXPECT_TRUE(Login_Control::IsLogined);
}

TEST_F(WaitingWindow, ClosesWhenTheServerLogsThePlayerOutDuringHisEntry) {
  server.IgnoreNext(E_MSG_ID_ENTER_GAME);
  EXPECT_TRUE(IsOpenAfterLogin(1));
  server.Write(LobbyServer::EncodeMessage(E_MSG_ID_PUSH_KICKEDOUT, TMsgPushKickedout(), E_MSG_TYPE_NOTIFY));
  RunSeconds(3);
  EXPECT_FALSE(IsOpen(WindowID_Logging));
  hand.Press(okButton);
  EXPECT_FALSE(IsOpenAfterLogin(0.2));
  EXPECT_TRUE(Login_Control::IsLogined);
}

// --- the player presses the button for one account, and then for another one. The last one counts

TEST_F(LoginTest, LogsInTheLastChosenAccountWhenLoginsTakeAMinute) {
  WaitForLoginWindow();
  Register("player_2");
  Register("player_1");
  server.quirks.maxReplySeconds = 60;  // each reply takes 30 s to 60 s, and a login needs two
  hand.Press(loginButton);
  RunSeconds(20);
  TypeAccount("player_2");
  hand.Press(loginButton);
  RunSeconds(55);  // two replies take at least 60 s
  EXPECT_FALSE(Login_Control::IsLogined);
  RunSeconds(85);  // with up to 15 s for the list of zones, a login takes at most 135 s
  ASSERT_TRUE(Login_Control::IsLogined);
  EXPECT_EQ(Login_Module::Uin, AccountOf(server, "player_2").uin);
}

TEST_F(LoginTest, StartsInTheTownIfOnlyTheFirstChosenAccountNeedsTheIntro) {
  WaitForLoginWindow();
  Register("player_1");
  TypeAccount("new_player");
  hand.Press(registerButton);
  RunSeconds(0.2);
  server.quirks.maxReplySeconds = 2;
  hand.Press(loginButton);
  TypeAccount("player_1");
  hand.Press(loginButton);
  RunSeconds(5);
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  EXPECT_EQ(Login_Module::Uin, AccountOf(server, "player_1").uin);
  EXPECT_TRUE(Login_Control::IsLogined && CGameBoot::IsLobbyState());
  EXPECT_FALSE(IsOpen(WindowID_RoleInit));  // the intro
}

TEST_F(LoginTest, LogsInTheSecondAccountWhileTheFirstOneEntersTheGame) {
  WaitForLoginWindow();
  Register("player_1");
  Register("player_2");
  server.quirks.maxReplySeconds = 4;
  hand.Press(loginButton);
  while (!Login_Module::GetModule().GetModuleData()._loginRsp) RunFrame();  // the entry of player_2 begins
  TypeAccount("player_1");
  hand.Press(loginButton);
  EXPECT_FALSE(Login_Control::IsLogined);
  RunSeconds(10);
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_EQ(Login_Module::Uin, AccountOf(server, "player_1").uin);
  EXPECT_THAT(RememberedAccounts(), ElementsAre("player_1", "player_2"));
}

// An old entry that the server handles late must not end the new login.
TEST_F(LoginTest, LogsInTheLastChosenAccountWhenRepliesOvertakeEachOther) {
  WaitForLoginWindow();
  Register("player_2");
  Register("player_1");
  server.quirks = {.maxReplySeconds = 4, .reordersReplies = true};
  // A notification for player_2. If the client took it for the other player, it would open a window.
  server.OnPlayerEnter([&](const LobbyAccount& account) {
    if (account.uin == AccountOf(server, "player_2").uin)
      account.client->Push(E_MSG_ID_PUSH_MSG_ANTI, TMsgNotifyAnti());
  });
  for (const char* const account : {"player_1", "player_2", "player_1"}) {
    TypeAccount(account);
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

// --- guests

TEST_F(LoginTest, ALoginEndsThePendingRegistrationOfAGuest) {
  WaitForLoginWindow();
  Register("player_1");
  server.quirks.maxReplySeconds = 2;
  hand.Press(guestButton);
  hand.Press(loginButton);
  RunSeconds(6);
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_EQ(Login_Module::Uin, AccountOf(server, "player_1").uin);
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
  EXPECT_THAT(hand.ReadScreen(), Contains(StartsWith("guest")));  // the guest's name is in the field
  EXPECT_THAT(RememberedAccounts(), ElementsAre(StartsWith("guest"), StartsWith("guest"), "player_1"));
}

// --- the server's zones. Each request in the game has to name the player's zone

// The first list comes before the login, so the server can't know who asks. It may refuse a second request that comes
// soon after that.
struct PlayersZone : LoginTest, testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(MinRepetitionSeconds, PlayersZone, testing::Values(0, 3));

TEST_P(PlayersZone, IsEnteredThoughThereIsANewerOne) {
  server.quirks.newestZone = 2;
  server.quirks.minRepetitionSeconds = GetParam();
  WaitForLoginWindow();
  Register("player_1");
  AccountOf(server, "player_1").zone = 1;
  hand.Press(loginButton);
  RunSeconds(GetParam() ? 10 : 3);  // the client repeats a refused request after 5 s
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_EQ(Login_Module::ZoneId, 1);
}

// The player has put his phone away before the reply came, and the client reads it after the connection has ended. On a
// new connection, the server doesn't know him: it would name the newest zone, and there his account is empty.
TEST_F(LoginTest, EntersNoOtherZoneIfTheConnectionHasEndedRightAfterTheLogin) {
  server.quirks.newestZone = 2;
  WaitForLoginWindow();
  Register("player_1");
  LobbyAccount& account = AccountOf(server, "player_1");
  account.zone = 1;
  server.On(E_MSG_ID_LOGIN_BY_NAME, [&](LobbyClient& client, const TMsgReqLoginByName&) {
    const auto reply = Make<TMsgResLogin>();
    reply->uUin = account.uin;
    reply->sOpenID = account.openId;
    reply->stTokenInfo = Make<TTokenInfo>();
    client.SendReply(E_MSG_ID_LOGIN_BY_NAME, reply);
    client.Close();
  });
  hand.Press(loginButton);
  RunSeconds(5);
  EXPECT_FALSE(Login_Control::IsLogined);
  EXPECT_THAT(hand.ReadScreen(), Contains(StartsWith("网络连接失败")));  // "connection failed"
  RegisterLogin(server);
  hand.Press(loginButton);
  RunSeconds(3);
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_EQ(Login_Module::ZoneId, 1);
}

// In this test and the next one, the device hasn't stored the player's zone yet. Otherwise he enters that one: see
// TwoZones.
TEST_F(LoginTest, EntersTheNewestZoneIfTheSecondListIsRefused) {
  server.quirks.newestZone = 2;
  WaitForLoginWindow();
  Register("player_1");
  const auto recorder = Make<Recorder>();
  server.RefuseNext(E_MSG_ID_QUERY_ZONE_LIST, E_SVR_RET_FAILED);
  hand.Press(loginButton);
  RunSeconds(3);
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_EQ(Login_Module::ZoneId, 2);
  EXPECT_THAT(Recorder::Take(), Not(Contains(StartsWith("tip "))));
}

TEST_F(LoginTest, EntersTheNewestZoneIfTheSecondListTakesLong) {
  server.quirks.newestZone = 2;
  WaitForLoginWindow();
  Register("player_1");
  Weak<LobbyClient> sender;
  server.On(E_MSG_ID_QUERY_ZONE_LIST, [&](LobbyClient& client, const TMsgReqQueryZoneList&) { sender = &client; });
  const auto recorder = Make<Recorder>();
  hand.Press(loginButton);
  RunSeconds(14);
  EXPECT_FALSE(Login_Control::IsLogined);
  hand.Press(loginButton);  // is ignored
  RunSeconds(2);
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_EQ(std::ranges::count(Recorder::Take(), "sends TMsgReqLoginByName"), 1);
  const auto lateList = Make<TMsgResQueryZoneList>();
  lateList->iLastZone = 1;
  sender->SendReply(E_MSG_ID_QUERY_ZONE_LIST, lateList);
  RunSeconds(1);
  EXPECT_EQ(Login_Module::ZoneId, 2);
}

TEST_F(LoginTest, RequestsTheZonesAgainAtTheEntryIfTheirListHasNotCome) {
  server.IgnoreNext(E_MSG_ID_QUERY_ZONE_LIST);  // the request of the login window
  Login_Module::ZoneId = 0;
  RegisterAndLogIn("player_1");
  RunSeconds(5);
  EXPECT_EQ(Login_Module::ZoneId, 1);
}

TEST_F(LoginTest, RequestsTheZonesAgainInTheTownIfTheirListHasNotCome) {
  server.On(E_MSG_ID_QUERY_ZONE_LIST, [](LobbyClient&, const TMsgReqQueryZoneList&) {});  // never replies
  Login_Module::ZoneId = 0;
  RegisterAndLogIn("player_1");
  RunSeconds(5);
  EXPECT_EQ(Login_Module::ZoneId, 0);
  RegisterLogin(server);  // the server replies again
  RunSeconds(75);         // until the request for the list ends
  EXPECT_EQ(Login_Module::ZoneId, 1);
  server.clientErrors.clear();  // requests without a zone, from before the list came
}

TEST_F(LoginTest, RequestsTheZonesOnceWhenTheEntryIsRefusedManyTimes) {
  int requests = 0;
  bool doesReply = false;
  server.On(E_MSG_ID_QUERY_ZONE_LIST, [&](LobbyClient& client, const TMsgReqQueryZoneList&) {
    ++requests;
    const auto zones = Make<TMsgResQueryZoneList>();
    zones->iNewestZone = 1;
    if (doesReply) client.SendReply(E_MSG_ID_QUERY_ZONE_LIST, zones);
  });
  RegisterAndLogIn("player_1");
  RunSeconds(3);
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
  EXPECT_EQ(requests, 2);       // the client has the list
  server.clientErrors.clear();  // requests without a zone, from before the list came
}

namespace {
// player_1 plays in zone 1, and the device knows it from his last login. Then the server opens zone 2. It makes a list
// of zones when the request comes, and sends it `listSeconds` later.
struct TwoZones : LoginTest {
  TwoZones() {
    server.On(E_MSG_ID_QUERY_ZONE_LIST, [this](LobbyClient& client, const TMsgReqQueryZoneList&) {
      const auto list = Make<TMsgResQueryZoneList>();
      list->iNewestZone = server.quirks.newestZone;
      const bool isPlayerKnown = Login_Module::Uin != 0;
      if (isPlayerKnown) list->iLastZone = server.Account(Login_Module::Uin).zone;
      if (Login_Control::IsLogined) list->iLastZone = Login_Module::ZoneId;  // where he is now
      lists.emplace(Clock::Get().MonotonicNs() + int64_t(listSeconds * 1e9), std::pair(Weak(&client), list));
    });
    server.OnPoll([this] {
      while (!lists.empty() && lists.begin()->first <= Clock::Get().MonotonicNs()) {
        const auto [client, list] = lists.extract(lists.begin()).mapped();
        if (client) client->SendReply(E_MSG_ID_QUERY_ZONE_LIST, list);
      }
    });
    StartInTown("player_1");
    server.quirks.newestZone = 2;
  }
  void LogOut() {
    Login_Module::GetModule().LogOut();
    while (CGameBoot::Instance()->IsSwitching()) RunFrame();
    RunSeconds(1);
    hand.Press(okButton);  // closes the message that he was logged out
  }
  void LogIn(const std::string& account, double seconds = knownZoneSeconds) {
    TypeAccount(account);
    hand.Press(loginButton);
    RunSeconds(seconds);
  }
  std::string RegisterNewPlayer() {  // he has no zone yet
    const std::string name = Format("new_player_{0}", ++newPlayers);
    Register(name);
    AccountOf(server, name).zone = 0;
    return name;
  }
  // Without the list, the client enters the game after 15 s. It takes 75 s if the player isn't new, and the client
  // doesn't know his zone.
  static constexpr double knownZoneSeconds = 17, unknownZoneSeconds = 77;
  int newPlayers = 0;
  double listSeconds = 0;
  std::multimap<int64_t, std::pair<Weak<LobbyClient>, Ref<TMsgResQueryZoneList>>>
      lists;  // by the time to send them, ns
};
constexpr double never = 1e6;  // s
}  // namespace

// In another zone, his account would be empty, and no window leads back.
TEST_F(TwoZones, LeadBackIntoThePlayersOwnZoneHoweverLateTheirListComes) {
  // With 80 s, the login window's first requests have ended when their replies come.
  for (const double seconds : {0.5, 10.0, 18.0, 80.0, never}) {
    for (const double pressedAfter : {0, 12, 27, 90}) {  // s, since the login window has requested its own list
      for (const bool isFirstListQuick : {true, false}) {
        SCOPED_TRACE(
            Format("{0} s, pressed after {1} s, first list quick: {2}", seconds, pressedAfter, isFirstListQuick));
        listSeconds = isFirstListQuick ? 0 : seconds;
        LogOut();
        listSeconds = seconds;
        RunSeconds(pressedAfter);
        LogIn("player_1");
        EXPECT_TRUE(Login_Control::IsLogined);
        EXPECT_EQ(Login_Module::ZoneId, 1);
        RunSeconds(80);
        server.DisconnectAll();  // after the next entry, the client may request the list once more
        RunSeconds(80);
        EXPECT_EQ(Login_Module::ZoneId, 1);
      }
    }
  }
}

TEST_F(TwoZones, LeadBackIntoThePlayersOwnZoneOnANewDeviceThoughTheListIsSlow) {
  LogOut();
  LoginAccounts::GetModule().DeleteAccount("player_1");  // as on a new device
  listSeconds = 60;
  LogIn("player_1", 62);
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_EQ(Login_Module::ZoneId, 1);
}

// The login window requests the list of zones twice, and the client once more after the login. The server forgets the
// first request. So its last list, which tells the player's zone, counts as the reply to the second one, and no reply
// is left for the third.
TEST_F(TwoZones, LeadBackIntoThePlayersOwnZoneSoonThoughARequestWasForgotten) {
  for (const bool isNewDevice : {false, true}) {
    SCOPED_TRACE(isNewDevice);
    server.IgnoreNext(E_MSG_ID_QUERY_ZONE_LIST);
    LogOut();
    if (isNewDevice) LoginAccounts::GetModule().DeleteAccount("player_1");
    RunSeconds(6);  // the login window repeats its request after 5 s
    LogIn("player_1", 2);
    EXPECT_TRUE(Login_Control::IsLogined);
    EXPECT_EQ(Login_Module::ZoneId, 1);
  }
}

// A guess isn't stored. But a list that comes too late for this login tells the zone for the next one.
TEST_F(TwoZones, LeadIntoTheNewestZoneUntilTheServerHasToldThePlayersOwnOne) {
  LogOut();
  LoginAccounts::GetModule().DeleteAccount("player_1");  // as on a new device
  listSeconds = never;
  LogIn("player_1", unknownZoneSeconds);
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_EQ(Login_Module::ZoneId, 2);
  server.quirks.newestZone = 3;
  for (const int zone : {3, 1}) {
    listSeconds = 0;
    LogOut();
    listSeconds = 80;
    LogIn("player_1", unknownZoneSeconds);
    EXPECT_TRUE(Login_Control::IsLogined);
    EXPECT_EQ(Login_Module::ZoneId, zone);
    RunSeconds(40);
  }
  server.clientErrors.clear();  // requests that named another zone than his own
}

TEST_F(TwoZones, LeadBackIntoTheZoneInWhichANewPlayerHasBegun) {
  for (const double seconds : {0.0, 18.0, never}) {  // until the list comes at his first login
    SCOPED_TRACE(seconds);
    server.quirks.newestZone = 2;
    listSeconds = 0;
    LogOut();
    const std::string name = RegisterNewPlayer();
    listSeconds = seconds;
    LogIn(name);
    EXPECT_EQ(Login_Module::ZoneId, 2);
    RunSeconds(5);
    server.quirks.newestZone = 3;
    listSeconds = 0;
    LogOut();
    listSeconds = never;
    LogIn(name);
    EXPECT_EQ(Login_Module::ZoneId, 2);
  }
  server.clientErrors.clear();  // requests from the time when the account had no zone
}

// The server refuses new players, and then the operator opens the next zone.
TEST_F(TwoZones, LetANewPlayerIntoTheNextOneIfTheNewestOneIsFull) {
  LogOut();
  const std::string name = RegisterNewPlayer();
  for (const double seconds : {0.0, never}) {  // until the list comes
    server.RefuseNext(E_MSG_ID_ENTER_GAME, E_SVR_RET_ZONE_FULL);
    listSeconds = seconds;
    LogIn(name);
    EXPECT_FALSE(Login_Control::IsLogined);
  }
  server.quirks.newestZone = 3;
  listSeconds = 0;
  LogIn(name);
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_EQ(Login_Module::ZoneId, 3);
  server.clientErrors.clear();  // requests from the time when the account had no zone
}

// Version 1.0.6 has stored the full zone, and only the server knows that he has never been there.
TEST_F(TwoZones, LetANewPlayerIntoTheNextOneIfTheDeviceHasStoredAFullOne) {
  LogOut();
  const std::string name = RegisterNewPlayer();
  LoginAccounts::GetModule().newAccounts.clear();  // as at the next start of the client
  LoginAccounts::GetModule().StoreZone(name, 2);
  server.quirks.newestZone = 3;
  for (int refusals = 0; refusals < 2; ++refusals) {
    server.RefuseNext(E_MSG_ID_ENTER_GAME, E_SVR_RET_ZONE_FULL);
    LogIn(name);
    EXPECT_EQ(Login_Module::ZoneId, 2);
  }
  LogIn(name);
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_EQ(Login_Module::ZoneId, 3);
  server.clientErrors.clear();  // requests from the time when the account had no zone
}

TEST_F(TwoZones, AreStoredForEachAccountAlone) {
  LogOut();
  Register("player_2");  // plays in the newest zone
  listSeconds = never;
  LogIn("player_1");
  EXPECT_EQ(Login_Module::ZoneId, 1);
  LogOut();
  LogIn("player_2");
  EXPECT_EQ(Login_Module::ZoneId, 2);
  LogOut();
  server.GetData<AccountNames>().uins.erase("player_1");  // the operator has deleted this account
  Register("player_1");
  LogIn("player_1");
  EXPECT_EQ(Login_Module::ZoneId, 2);
}

// For some minutes, the server finds no zone at all, or the player's zone is full. That doesn't mean that it is gone.
TEST_F(TwoZones, LeadBackIntoThePlayersOwnZoneAfterAnOutage) {
  LogOut();
  listSeconds = never;
  for (const int code : {E_SVR_RET_NO_ZONE_INFO, E_SVR_RET_NO_SERVER_GROUP, E_SVR_RET_NO_ZONE_INFO, E_SVR_RET_ZONE_FULL,
                         E_SVR_RET_ZONE_FULL}) {
    server.RefuseNext(E_MSG_ID_ENTER_GAME, code);
    LogIn("player_1");
    EXPECT_FALSE(Login_Control::IsLogined);
  }
  LogIn("player_1");
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_EQ(Login_Module::ZoneId, 1);
}

// After a merger of zones, the server refuses entries that name the old one.
TEST_F(TwoZones, LetThePlayerInIfHisStoredOneIsGone) {
  LogOut();
  AccountOf(server, "player_1").zone = 2;
  listSeconds = never;
  for (const int code : {E_SVR_RET_TOKEN_EXPIRE, E_SVR_RET_NO_SESSION}) {
    server.RefuseNext(E_MSG_ID_ENTER_GAME, code);
    LogIn("player_1");
    EXPECT_EQ(Login_Module::ZoneId, 1);
    EXPECT_FALSE(Login_Control::IsLogined);
  }
  LogIn("player_1", unknownZoneSeconds);
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_EQ(Login_Module::ZoneId, 2);
}

// --- the store of this device

TEST_F(LoginTest, WorksWhenNothingCanBeStored) {
  StoredSettings::Open("/dev/null/settings");  // no file can have this path
  RegisterAndLogIn("player_1");
  EXPECT_TRUE(CGameBoot::IsLobbyState());
  StoredSettings::Open("");  // keeps the settings in memory
  const auto error = StartsWith("stored settings: ");
  // After the registration, the login, the list with the player's zone, and the entry.
  EXPECT_THAT(TakeFailures(), ElementsAre(error, error, error, error));
}

namespace {
// The client starts several times, on the same device.
struct NextStart : testing::Test {
  NextStart() {
    RegisterFeatures(server);
    ForgetAccounts();
  }
  void StartClient(const std::function<void(LobbyPlayer&, Hand&)>& play) {
    LobbyPlayer player(server.port, notLoggedIn, [this] { server.PollUntilIdle(); });
    Hand hand([&] { player.RunFrame(); });
    play(player, hand);
  }
  LobbyServer server;
};
}  // namespace

TEST_F(NextStart, ThePlayerOnlyPressesTheLoginButton) {
  StartClient([this](LobbyPlayer& player, Hand& hand) {
    TownLogin{.account = "player_9"}.Run(server, hand, [&] { player.RunFrame(); });
    BattleGuideManager::Instance().StartGuide();  // the client ends during the tutorial
  });
  StartClient([this](LobbyPlayer& player, Hand& hand) {
    while (!App_Panel::Instance().IsWindowOpened(WindowID_Login)) player.RunFrame();
    player.RunFrame();
    hand.Press(loginButton);
    player.RunSeconds(3);
    EXPECT_TRUE(Login_Control::IsLogined && CGameBoot::IsLobbyState());
    EXPECT_EQ(Login_Module::Uin, AccountOf(server, "player_9").uin);
    EXPECT_FALSE(BattleGuideManager::Instance().isStart);  // the tutorial doesn't go on in the town
  });
}
