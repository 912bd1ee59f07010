// The way into the game when the lobby server is in trouble: full, hung or down. The comment at
// QVNetwork::CheckConnection() has the rule. The player presses what he sees.
#include <gmock/gmock.h>

#include "app/lobby/battles.h"
#include "app/lobby/sign_in.h"
#include "app/lobby/team.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/login/login_test.h"
#include "lobby/team/battle_module.h"
#include "proto/enums.h"
#include "proto/task.h"
#include "run/leave_battle.h"
#include "support/recorder.h"

using enum E_MSG_ID;
using enum PanelType;
using testing::Contains;
using testing::Not;
using testing::StartsWith;

namespace {

struct ServerTrouble : LoginTest {
  LobbyAccount& RegisterPlayer() {
    WaitForLoginWindow();
    Register("player_1");
    return AccountOf(server, "player_1");
  }
  void LogIn() {
    hand.Press(loginButton);
    RunSeconds(5);
    ASSERT_TRUE(account.client);
  }
  void ReplyToLogin(LobbyClient& client) const {
    TMsgResLogin reply;
    reply.uUin = account.uin;
    reply.sOpenID = account.openId;
    reply.stTokenInfo = Make<TTokenInfo>();
    reply.stTokenInfo->sAccessToken = Format("token{0}", account.uin);  // as the server makes them
    client.SendReply(E_MSG_ID_LOGIN_BY_NAME, reply);
  }
  void PressWhatIsThere() {
    if (IsOpen(WindowID_CommonPopPanel)) return hand.Press(okButton);
    if (IsOpen(WindowID_Login) && !IsOpen(WindowID_Logging)) hand.Press(loginButton);
  }
  static int ConnectionNumber() { return QVNetwork::Instance()->ConnectionNumber(); }
  double Now() const { return double(player.clock.MonotonicNs()) / 1e9; }  // s
  void PlayFor(double seconds) {
    for (const double end = Now() + seconds; Now() < end; RunSeconds(0.5)) PressWhatIsThere();
  }
  double SecondsUntilIn() {
    constexpr double hour = 3600;
    const double start = Now();
    while (!account.client && Now() < start + hour) PlayFor(0.5);
    return Now() - start;
  }
  // The tips since the last call that tell the player that the server is busy. Needs a Recorder.
  static int CountBusyTips() {
    const auto isBusy = [](const std::string& line) { return line.starts_with("tip 服务器繁忙"); };  // "is busy"
    return int(std::ranges::count_if(Recorder::Take(), isBusy));
  }
  LobbyAccount& account = RegisterPlayer();
};

}  // namespace

// --- full: it replies to hellos at once, but needs up to 400 s for anything else

TEST_F(ServerTrouble, ThePlayerLogsInOnOneConnectionIfTheServerIsFull) {
  server.quirks.maxReplySeconds = 400;
  EXPECT_EQ(CountConnections([this] { EXPECT_LE(SecondsUntilIn(), 820); }), 0);  // the login, the zones and the entry
}

TEST_F(ServerTrouble, ThePlayerReturnsOnOneConnectionIfTheServerIsFull) {
  LogIn();
  const auto recorder = Make<Recorder>();
  server.quirks.maxReplySeconds = 400;
  server.DisconnectAll();
  double waitedSeconds = 0;
  EXPECT_EQ(CountConnections([&] { waitedSeconds = SecondsUntilIn(); }), 1);
  EXPECT_LE(waitedSeconds, 401);
  EXPECT_GE(CountBusyTips(), int(waitedSeconds / 75));  // the next one comes 50 s or 75 s after the last one
}

// --- hung: it accepts connections, but nothing comes from there

TEST_F(ServerTrouble, ThePlayerReturnsSoonAfterTheServerHasHung) {
  LogIn();
  for (const int minutes : {1, 5, 10, 17}) {
    for (const bool onlyNewConnectionsWork : {false, true}) {
      SCOPED_TRACE(testing::Message() << minutes << " minutes, then " << (onlyNewConnectionsWork ? "new" : "all"));
      server.ignoresRequests = true;
      PlayFor(minutes * 60);
      server.ignoresRequests = false;
      if (onlyNewConnectionsWork) server.deadConnections = server.connectionCount;
      EXPECT_LE(SecondsUntilIn(), onlyNewConnectionsWork ? 360 : 25);
      PlayFor(10);
    }
  }
}

// A silent server may only be slow. So after a wait of 90 s in vain, the next connection has 240 s, and further ones
// 360 s. A connection that the server closes is no wait in vain. Once the player is back in the game, it is 90 s again.
TEST_F(ServerTrouble, TheClientGivesASilentServerMoreTimeAfterEachWaitInVain) {
  LogIn();
  const auto getNextWait = [this] {  // s, until the client leaves this connection
    const double start = Now();
    for (const int before = ConnectionNumber(); ConnectionNumber() == before && Now() < start + 1000;) RunFrame(0.5);
    return Now() - start;
  };
  for (const std::vector<int>& waits : {std::vector{90, 240}, {90, 240, 360}}) {
    server.ignoresRequests = true;
    server.DisconnectAll();
    RunSeconds(1);
    for (const int seconds : waits) EXPECT_NEAR(getNextWait(), seconds, 3);
    EXPECT_EQ(IsOpen(WindowID_CommonPopPanel), waits.size() == 3);  // with DisconnectAll(), the fourth loss in a row
    server.ignoresRequests = false;
    RunSeconds(80);  // the client repeats its entry after 75 s
  }
}

TEST_F(ServerTrouble, ADeadConnectionInTheGameIsNoticedAfter90SecondsAlsoAfterLosses) {
  LogIn();
  for (int losses = 0; losses < 3; ++losses) {
    server.deadConnections = server.connectionCount;
    EXPECT_EQ(CountConnections([this] { RunSeconds(95); }), 1);
    EXPECT_TRUE(account.client);
  }
}

// --- in the game, it refuses lists

struct RefusedLists : ServerTrouble {
  void RefuseLists() {
    server.RefuseNext(E_MSG_ID_GET_ALL_ROLE, E_SVR_RET_FAILED);
    server.RefuseNext(E_MSG_ID_QUERY_MUSEUM, E_SVR_RET_TOO_OFTEN);
  }
  const Records<TCliRoleInfo>& heroes = RoleEditing_Module::GetModule().GetModuleData().rolesInfo;
  const std::vector<AchievementStruct>& museum = Achievement_Module::GetModule().GetModuleData().totalAchiList;
};

TEST_F(RefusedLists, ComeAfter15Seconds) {
  const auto recorder = Make<Recorder>();
  RefuseLists();
  LogIn();
  EXPECT_TRUE(heroes.empty() && museum.empty());
  RunSeconds(15);
  EXPECT_FALSE(heroes.empty() || museum.empty());
  EXPECT_EQ(CountBusyTips(), 0);  // the player hasn't pressed anything
}

TEST_F(RefusedLists, ComeWhenTheServerNoLongerRefusesThem) {
  RefuseLists();
  LogIn();
  for (int second = 0; second < 300; ++second) RefuseLists(), RunSeconds(1);
  EXPECT_TRUE(heroes.empty() && museum.empty());
  RunSeconds(210);  // the next request is still refused, and the one after it comes 2 minutes later
  EXPECT_FALSE(heroes.empty() || museum.empty());
}

// The client requests these lists by itself, the mails every 30 s.
TEST_F(RefusedLists, ShowNoErrorToThePlayer) {
  LogIn();
  RunSeconds(20);
  const auto recorder = Make<Recorder>();
  server.DisconnectAll();
  for (int second = 0; second < 100; ++second) {
    for (const E_MSG_ID id : {E_MSG_ID_STORE_QUERY, E_MSG_ID_GET_BAG_LIST, E_MSG_ID_GET_MAIL_LIST})
      server.RefuseNext(id, E_SVR_RET_LOGIN_OVERLOAD);
    RunSeconds(1);
  }
  EXPECT_EQ(CountBusyTips(), 0);
}

// The callback of another list requests this one. That makes no difference, nor does a reply that can't be read.
TEST_F(RefusedLists, AreNotRequestedWithoutAPause) {
  LogIn();
  RunSeconds(20);
  for (const bool isReadable : {true, false}) {
    int requests = 0;
    server.On(E_MSG_ID_GET_TASK_INFO, [&](LobbyClient& client, const TMsgReqGetTaskInfo&) {
      ++requests;
      if (!isReadable) server.DamageNextReply(E_MSG_ID_GET_TASK_INFO);
      client.Refuse(E_MSG_ID_GET_TASK_INFO, E_SVR_RET_DCACHE_SYS_ERROR);
    });
    server.DisconnectAll();
    RunSeconds(60);
    EXPECT_LE(requests, 4);  // after the entry, and after 15, 34 and 57 s
  }
}

// With 100,000 players, the server would otherwise be busy with refusals alone.
TEST_F(RefusedLists, AreRequestedLessAndLessOften) {
  int requests = 0;
  server.On(E_MSG_ID_QUERY_MUSEUM, [&](LobbyClient& client, const TMsgReqQueryMuseum&) {
    ++requests;
    client.Refuse(E_MSG_ID_QUERY_MUSEUM, E_SVR_RET_TOO_OFTEN);
  });
  LogIn();
  RunSeconds(60);
  EXPECT_EQ(requests, 4);  // at the login, and after 15, 34 and 57 s
  RunSeconds(1800);
  requests = 0;
  RunSeconds(1800);
  EXPECT_EQ(requests, 10);  // every 3 minutes
}

TEST_F(RefusedLists, ComeSoonAfterALostConnectionThoughAnotherOneNeverComes) {
  server.On(E_MSG_ID_QUERY_MUSEUM, [](LobbyClient& client, const TMsgReqQueryMuseum&) {
    client.Refuse(E_MSG_ID_QUERY_MUSEUM, E_SVR_RET_TOO_OFTEN);
  });
  LogIn();
  RunSeconds(1800);  // by now, the client requests the museum every 3 minutes
  RoleEditing_Module::GetModule().GetModuleData().rolesInfo.clear();
  server.RefuseNext(E_MSG_ID_GET_ALL_ROLE, E_SVR_RET_FAILED);
  server.DisconnectAll();
  RunSeconds(40);
  EXPECT_FALSE(heroes.empty());
}

// A busy server refuses what the player does with a hero, and then the list of his heroes.
TEST_F(RefusedLists, ComeAfter15SecondsThoughAnotherOneNeverComes) {
  server.On(E_MSG_ID_QUERY_MUSEUM, [](LobbyClient& client, const TMsgReqQueryMuseum&) {
    client.Refuse(E_MSG_ID_QUERY_MUSEUM, E_SVR_RET_TOO_OFTEN);
  });
  LogIn();
  RunSeconds(1800);  // by now, the client requests the museum every 3 minutes
  RoleEditing_Module& module = RoleEditing_Module::GetModule();
  for (int times = 1; times <= 4; ++times) {
    module.GetModuleData().rolesInfo.clear();
    for (const E_MSG_ID id : {E_MSG_ID_UPGRADE_ROLE, E_MSG_ID_GET_ALL_ROLE})
      server.RefuseNext(id, E_SVR_RET_LOGIN_OVERLOAD);
    constexpr int anyHero = 1, stars = 1;
    module.SendUpgradeRoleReq(anyHero, stars);
    RunSeconds(10);
    EXPECT_TRUE(heroes.empty());
    RunSeconds(10);
    EXPECT_FALSE(heroes.empty()) << times;
  }
}

// What the player presses may wait behind a reward, and the reward waits until no list is pending. One service never
// replies here, and another one refuses, so their lists fail at different times.
TEST_F(RefusedLists, LeaveTimeForAnExclusiveTurn) {
  server.On(E_MSG_ID_GET_ALL_ROLE, [](LobbyClient&, const TMsgReqGetAllRole&) {});
  server.On(E_MSG_ID_QUERY_MUSEUM, [](LobbyClient& client, const TMsgReqQueryMuseum&) {
    client.Refuse(E_MSG_ID_QUERY_MUSEUM, E_SVR_RET_TOO_OFTEN);
  });
  LogIn();
  bool hasTurn = false;
  ProtoController::RunExclusively([&] { hasTurn = true; });
  RunSeconds(80);
  EXPECT_TRUE(hasTurn);
}

// --- lost requests. The client repeats an entry, and the player a login

struct LostEntries : ServerTrouble {
  // The player is logged in, and loses his connection. The server loses all his entries, except that it refuses those
  // from the second one to the one with this number.
  void ReturnInVain(int lastRefused = 0) {
    LogIn();
    server.On(E_MSG_ID_ENTER_GAME, [this, lastRefused](LobbyClient& client, const TMsgReqEnterGame&) {
      if (times.empty()) start = Now();
      times.push_back(Now() - start);
      const int number = int(times.size());
      if (number > 1 && number <= lastRefused) client.Refuse(E_MSG_ID_ENTER_GAME, E_SVR_RET_LOGIN_OVERLOAD);
    });
    server.DisconnectAll();
  }
  std::vector<double> times;  // of the entries, in s since the first one
  double start = 0;
};

TEST_F(LostEntries, AreSentAgainAfterGrowingPauses) {
  ReturnInVain();
  RunSeconds(590);
  EXPECT_THAT(times, testing::Pointwise(testing::DoubleNear(3), {0, 75, 225, 405, 585}));
}

// The server has lost the first entry, so the player stands in no queue. He has to be in soon after the server has
// stopped refusing.
TEST_F(LostEntries, AreSentAgainSoonAfterARefusal) {
  const auto recorder = Make<Recorder>();
  constexpr int lastRefused = 5;
  ReturnInVain(lastRefused);
  RunSeconds(340);
  EXPECT_EQ(CountBusyTips(), 4);  // 50 s after each entry
  RunSeconds(250);
  // The last refusal comes after 300 s. Then the pauses grow again.
  EXPECT_THAT(times, testing::Pointwise(testing::DoubleNear(3), {0, 75, 150, 225, 300, 375, 525}));
}

// If the client repeated a login, a wrong password would count twice, and a guest would get two accounts.
TEST_F(ServerTrouble, OnlyThePlayerSendsALoginOrARegistrationAgain) {
  for (const char* const button : {registerButton, guestButton, loginButton}) {
    SCOPED_TRACE(button);
    int requests = 0;
    server.On(E_MSG_ID_LOGIN_BY_NAME, [&](LobbyClient&, const TMsgReqLoginByName&) { ++requests; });
    server.On(E_MSG_ID_REGISTRY_BY_NAME, [&](LobbyClient&, const TMsgRegistryByName&) { ++requests; });
    server.On(E_MSG_ID_REGISTRY_BY_TOURIST, [&](LobbyClient&, const TMsgRegistryByTourist&) { ++requests; });
    hand.Press(button);
    RunSeconds(115);
    hand.Press(button);  // is ignored, since the reply may still come
    EXPECT_TRUE(IsOpen(WindowID_Logging));
    RunSeconds(10);  // after 120 s without a reply, the player may press again
    EXPECT_FALSE(IsOpen(WindowID_Logging));
    EXPECT_EQ(requests, 1);
    hand.Press(button);
    RunSeconds(1);
    EXPECT_EQ(requests, 2);
  }
}

struct LateLogin : ServerTrouble, testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(PressesAgain, LateLogin, testing::Bool());

TEST_P(LateLogin, SucceedsWithItsFirstReply) {
  const bool pressesAgain = GetParam();
  server.quirks.maxReplySeconds = 250;  // so each reply takes at least 125 s
  hand.Press(loginButton);
  RunSeconds(121);
  EXPECT_FALSE(IsOpen(WindowID_Logging));
  if (pressesAgain) hand.Press(loginButton);
  for (int i = 0; i < 1400 && !Login_Module::GetModule().GetModuleData()._loginRsp; ++i) RunFrame(0.1);
  RunSeconds(0.2);
  EXPECT_TRUE(IsOpen(WindowID_Logging));  // while he enters the game
  server.quirks.maxReplySeconds = 0;
  RunSeconds(250);  // the reply to the second login comes, too
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_TRUE(account.client);
}

// The player has pressed twice, and the reply to the second login comes when he is in the town.
TEST_F(ServerTrouble, ALateLoginIsIgnoredInTheGame) {
  Weak<LobbyClient> sender;
  server.On(E_MSG_ID_LOGIN_BY_NAME, [&](LobbyClient& client, const TMsgReqLoginByName&) { sender = &client; });
  for (int presses = 0; presses < 2; ++presses) {
    hand.Press(loginButton);
    RunSeconds(121);
  }
  ReplyToLogin(*sender);
  RunSeconds(5);
  EXPECT_TRUE(Login_Control::IsLogined);
  const auto recorder = Make<Recorder>();
  ReplyToLogin(*sender);
  RunSeconds(5);
  EXPECT_THAT(Recorder::Take(), Not(Contains("sends TMsgReqEnterGame")));
}

TEST_F(ServerTrouble, ALateLoginIsIgnoredIfThePlayerIsTypingAnotherAccount) {
  server.quirks.maxReplySeconds = 250;  // so the reply takes at least 125 s
  hand.Press(loginButton);
  RunSeconds(121);
  hand.Type(accountField, "player_2");
  RunSeconds(130);
  EXPECT_FALSE(IsOpen(WindowID_Logging));
  EXPECT_FALSE(Login_Module::GetModule().GetModuleData()._loginRsp);
}

// The player presses three times, and the server still works on the first login. It refuses the other two, at once or
// much later. Both refusals come before the reply to the first login, and the client must not take them for that reply.
TEST_F(ServerTrouble, ALateLoginSucceedsThoughTheServerRefusesTheNextOnes) {
  for (const int errorCode : {E_SVR_RET_TOO_OFTEN, E_SVR_RET_LOGIN_OVERLOAD}) {
    for (const bool refusesAtOnce : {true, false}) {
      SCOPED_TRACE(testing::Message() << errorCode << (refusesAtOnce ? " at once" : " late"));
      Weak<LobbyClient> sender;
      server.On(E_MSG_ID_LOGIN_BY_NAME, [&](LobbyClient& client, const TMsgReqLoginByName&) {
        const bool isFirst = !sender;
        sender = &client;
        if (refusesAtOnce && !isFirst) client.Refuse(E_MSG_ID_LOGIN_BY_NAME, errorCode);
      });
      for (int presses = 1; presses <= 3; ++presses) {
        hand.Press(loginButton);
        const bool isRefused = refusesAtOnce && presses > 1;
        RunSeconds(isRefused ? 1 : 121);
        EXPECT_FALSE(IsOpen(WindowID_Logging));  // he may press again
      }
      if (!refusesAtOnce) {
        for (int refusals = 0; refusals < 2; ++refusals) sender->Refuse(E_MSG_ID_LOGIN_BY_NAME, errorCode);
      }
      ReplyToLogin(*sender);
      RunSeconds(2);
      EXPECT_TRUE(Login_Control::IsLogined);
      Login_Module::GetModule().LogOut();
      RunSeconds(2);
      hand.Press(okButton);  // closes the message that he was logged out
    }
  }
}

// --- down: it refuses connections, or closes them

// In the town, the player can do nothing without the server. In a battle, the question comes less often: see
// TroubleInABattle.
TEST_F(ServerTrouble, TheQuestionIsBackAtOnceWhileTheServerIsDown) {
  LogIn();
  server.Close();
  WaitForRetryQuestion();
  for (int presses = 0; presses < 30; ++presses) {
    hand.Press(okButton);
    RunSeconds(0.5);
    ASSERT_TRUE(IsOpen(WindowID_CommonPopPanel)) << presses;
  }
  OpenServerAndRetry();
  EXPECT_LE(SecondsUntilIn(), 1);
}

// Otherwise, all clients of a crowd would connect in the same moment.
TEST_F(ServerTrouble, TheClientConnectsAfterRandomPausesIfTheServerClosesItsConnections) {
  LogIn();
  server.closesNewConnections = true;
  server.DisconnectAll();
  PlayFor(120);                // at first, it connects more often
  std::vector<double> pauses;  // s
  for (int count = 0; count < 30; ++count) {
    const double start = Now();
    for (const int before = server.connectionCount; server.connectionCount == before;) PlayFor(0.5);
    pauses.push_back(Now() - start);
  }
  std::ranges::sort(pauses);
  EXPECT_LE(pauses[5], 8);
  EXPECT_GE(pauses[24], 12);
}

// --- in a battle. It doesn't need the lobby server. A run alone stands still behind the question whether to connect
// again, but a team's battle would go on behind it

namespace {
struct TroubleInABattle : ServerTrouble {
  TroubleInABattle() {
    ClaimTodaysSignIn(account);
    LogIn();
  }
  ~TroubleInABattle() override { SocketConnection::Resolve = ResolveHost; }
  void StartRun() {
    hand.Press(startRunButton);
    ASSERT_TRUE(RunUntil([] { return CGameBoot::IsBattleState() && !CGameBoot::Instance()->IsSwitching(); }));
    RunSeconds(120);  // until the client may connect 12 times without a pause
  }
  void StartTeamsBattle() {  // he is the team's only member
    StartBattle(server, *CreateTeamRoom(server, account.uin));
    ASSERT_TRUE(RunUntil([] {
      const auto& match = Battle_Module::GetModule().match;
      return match && match->stage == TeamMatch::Stage::Playing;
    }));
    RunSeconds(120);  // the same
  }
  // Returns how often the player was asked whether to connect again. He always does.
  int CountQuestions(double seconds) {
    int questions = 0;
    for (const double end = Now() + seconds; Now() < end; RunSeconds(0.5)) {
      if (!IsOpen(WindowID_CommonPopPanel)) continue;
      ++questions;
      hand.Press(okButton);
    }
    return questions;
  }
};
}  // namespace

TEST_F(TroubleInABattle, APlayerAloneIsAskedEvery40SecondsWhileTheServerIsDown) {
  StartRun();
  server.Close();
  CountQuestions(60);  // the first questions follow each other at once
  EXPECT_NEAR(CountQuestions(600), 15, 3);
  server.Open();
  EXPECT_LE(SecondsUntilIn(), 15);
}

// The pauses between the attempts are for the battle. At home, nothing works without the server.
TEST_F(TroubleInABattle, ThePlayerIsInAtOnceIfTheServerIsBackWhenHeComesHome) {
  for (int runs = 1; runs <= 5; ++runs) {
    StartRun();
    server.Close();
    CountQuestions(90);
    LeaveBattle();
    ASSERT_TRUE(RunUntil([] { return CGameBoot::IsLobbyState() && !CGameBoot::Instance()->IsSwitching(); }));
    server.Open();
    EXPECT_LE(SecondsUntilIn(), 3) << runs;
    RunSeconds(5);
  }
}

// The client may connect 12 times without a pause. Each connection counts once, also in a battle.
TEST_F(TroubleInABattle, ThePlayerIsBackAtOnceAfterNineLostConnections) {
  StartRun();
  for (int losses = 1; losses <= 9; ++losses) {
    server.DisconnectAll();
    CountQuestions(2);
    EXPECT_TRUE(account.client) << losses;
  }
}

TEST_F(TroubleInABattle, NothingCoversATeamsBattleWhileTheServerIsDown) {
  StartTeamsBattle();
  static std::atomic<int> attempts;  // each has a thread
  attempts = 0;
  SocketConnection::Resolve = [](const std::string& host) { return ++attempts, ResolveHost(host); };
  const auto recorder = Make<Recorder>();
  Recorder::Take();
  server.Close();
  RunSeconds(240);
  EXPECT_THAT(Recorder::Take(), Not(Contains(StartsWith("opens "))));
  EXPECT_NEAR(attempts, 12 + 24, 6);  // 12 at once, and then one every 10 s
  server.Open();
  EXPECT_LE(SecondsUntilIn(), 15);
}

// After 8 s, the battle itself asks him whether he leaves. The question about the lobby server waits behind this one.
TEST_F(TroubleInABattle, NothingCoversATeamsBattleWhenThePhoneHasItsNetworkAgain) {
  StartTeamsBattle();
  RelayOf(server, account.uin).silentUntilNs = player.clock.MonotonicNs() + 15'000'000'000;
  RunSeconds(9);
  EXPECT_TRUE(IsOpen(WindowID_CommonPopPanel));
  server.Close();
  RunSeconds(5);
  server.Open();
  RunSeconds(3);
  EXPECT_FALSE(IsOpen(WindowID_CommonPopPanel));
  EXPECT_LE(SecondsUntilIn(), 15);
}
