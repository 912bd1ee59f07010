// The way back into the game after a lost connection. The client does all of it, and the player notices little.
#include <gmock/gmock.h>

#include "lobby/bag/backpack_module.h"
#include "lobby/bag/coins_module.h"
#include "lobby/login/login_test.h"
#include "net/lobby_codec.h"
#include "platform/net/network.h"
#include "platform/net/socket.h"
#include "platform/text.h"
#include "proto/zone.h"
#include "support/recorder.h"
#include "support/wait_for.h"

using enum E_MSG_ID;
using enum PanelType;
using testing::Contains;
using testing::Not;

namespace {

struct EntryTest : LoginTest {
  EntryTest() {
    server.OnPlayerEnter([this](const LobbyAccount&) { ++entries; });
  }
  void RefuseEntries(int errorCode) {  // until AcceptEntries()
    server.On(E_MSG_ID_ENTER_GAME, [this, errorCode](LobbyClient& client, const TMsgReqEnterGame&) {
      ++refusals;
      client.Refuse(E_MSG_ID_ENTER_GAME, errorCode);
    });
  }
  void AcceptEntries() { RegisterLogin(server); }
  LobbyAccount& account = StartInTown("player_1");
  int entries = 0, refusals = 0;  // since the player came into the town
};

}  // namespace

// --- when the client enters again

TEST_F(EntryTest, GoesOnInTheSameSceneAfterALostConnection) {
  int hellos = 0;
  server.On(E_MSG_ID_HELLO, [&](LobbyClient& client, const TMsgReqHello&) {
    ++hellos;
    client.SendReply(E_MSG_ID_HELLO, TMsgResHello());
  });
  const Component* const town = CGameBoot::Instance()->Launcher();
  server.Close();
  WaitForRetryQuestion();
  OpenServerAndRetry();
  RunSeconds(45);
  EXPECT_EQ(entries, 1);
  EXPECT_GE(hellos, 2);  // one every 20 s
  EXPECT_EQ(CGameBoot::Instance()->Launcher(), town);
}

// The operator has taken back more than the player has.
TEST_F(EntryTest, ShowsBalancesBelowZeroAsZero) {
  constexpr CoinType currencies[] = {CoinType::LumoCoin, CoinType::LumoBeans, CoinType::AdTicket};
  for (const CoinType currency : currencies) account.balances[int(currency)] = -120;
  server.DisconnectAll();
  RunSeconds(5);
  EXPECT_EQ(entries, 1);
  for (const CoinType currency : currencies) EXPECT_EQ(Player_Module::GetModule().GetCoinNum(currency), 0u);
}

TEST_F(EntryTest, EntersEachTimeWhenTheServerAsksForIt) {
  for (const int expectedEntries : {1, 2}) {
    server.Push(account.uin, E_MSG_ID_PUSH_RELOGIN, TMsgPushReLoginNotify());
    RunSeconds(3);
    EXPECT_EQ(entries, expectedEntries);
  }
}

// The client handles one message in each frame. So the reply to an entry has to wait until it has handled 20 others.
static void DelayNextReply(LobbyClient& client) {
  for (int i = 0; i < 20; ++i) client.SendReply(E_MSG_ID_HELLO, TMsgResHello());
}

TEST_F(EntryTest, EntersOnANewConnectionWhileTheReplyToTheLastEntryIsPending) {
  server.OnPlayerEnter([this](const LobbyAccount& entered) {
    if (entries == 1) DelayNextReply(*entered.client);
  });
  server.DisconnectAll();
  while (entries == 0) RunFrame();
  RunFrame();
  server.DisconnectAll();
  RunSeconds(4);
  EXPECT_EQ(entries, 2);
}

TEST_F(EntryTest, EntersOnANewConnectionAtOnceAfterARefusal) {
  RefuseEntries(E_SVR_RET_LOGIN_OVERLOAD);
  server.DisconnectAll();
  while (refusals == 0) RunFrame();
  RunFrames();  // the client would try again after 5 s
  AcceptEntries();
  server.DisconnectAll();
  RunSeconds(3);
  EXPECT_EQ(entries, 1);
  RunSeconds(17);
  EXPECT_EQ(entries, 1);  // the refused entry isn't repeated
}

// The server replies twice to the first entry, and then the connection ends. If the second reply counted for the next
// entry, the client wouldn't notice that this one is refused, and that the player has to log in again.
TEST_F(EntryTest, IgnoresTheReplyToAnEntryOnAnOlderConnection) {
  server.OnPlayerEnter([this](const LobbyAccount& entered) {
    if (entries > 1) return;
    DelayNextReply(*entered.client);
    entered.client->SendReply(E_MSG_ID_ENTER_GAME, TMsgResEnterGame());
  });
  server.DisconnectAll();
  while (entries == 0) RunFrame();
  RunFrame();
  server.RefuseNext(E_MSG_ID_ENTER_GAME, E_SVR_RET_TOKEN_EXPIRE);
  server.DisconnectAll();
  RunSeconds(4);
  EXPECT_FALSE(Login_Control::IsLogined);
}

TEST_F(EntryTest, ConnectsLessOftenWhenAnOverloadedServerKeepsClosingTheConnection) {
  const auto loseConnectionsFor = [this](int64_t seconds) {
    const int64_t end = player.clock.MonotonicNs() + seconds * 1'000'000'000;
    return CountConnections([&] {
      while (player.clock.MonotonicNs() < end) {
        RunUntil([this] { return bool(account.client); });
        RunSeconds(5);  // until the client has all replies. Otherwise it would ask the player
        server.DisconnectAll();
      }
    });
  };
  EXPECT_GE(loseConnectionsFor(60), 9);         // at first, it connects again at once
  loseConnectionsFor(240);                      // uses up the attempts without a pause
  EXPECT_NEAR(loseConnectionsFor(300), 30, 4);  // one every 10 s, with random pauses
  RunSeconds(15);
  EXPECT_TRUE(account.client);
}

// In a tunnel, the player presses again and again. These attempts don't reach the server.
TEST_F(EntryTest, ConnectsAtOnceWhenTheNetworkIsBack) {
  const auto before = std::exchange(IsNetworkReachable, [] { return false; });
  server.Close();
  for (int second = 0; second < 60; ++second) {
    RunSeconds(1);
    if (IsOpen(WindowID_CommonPopPanel)) hand.Press(okButton);
  }
  IsNetworkReachable = before;
  server.Open();
  RunSeconds(2);
  if (IsOpen(WindowID_CommonPopPanel)) hand.Press(okButton);
  RunSeconds(1);
  EXPECT_TRUE(account.client);
}

// --- refused entries

TEST_F(EntryTest, RepeatsTheEntryWhenItsReplyWasDamaged) {
  server.DamageNextReply(E_MSG_ID_ENTER_GAME);
  server.DisconnectAll();
  RunSeconds(2);
  EXPECT_EQ(entries, 1);
  RunSeconds(6);  // the client tries again after 5 s
  EXPECT_EQ(entries, 2);
}

TEST_F(EntryTest, RepeatsTheEntryWhileTheServerHasAProblem) {
  for (const int errorCode : {E_SVR_RET_LOGIN_OVERLOAD, E_SVR_RET_FAILED, E_SVR_RET_GETUSERDATA_FAILED,
                              E_SVR_RET_NOT_WHITEUIN, E_SVR_RET_TOO_OFTEN}) {
    SCOPED_TRACE(errorCode);
    entries = 0;
    server.RefuseNext(E_MSG_ID_ENTER_GAME, errorCode);
    server.DisconnectAll();
    RunSeconds(2);
    EXPECT_EQ(entries, 0);
    RunSeconds(6);
    EXPECT_EQ(entries, 1);
    ASSERT_TRUE(Login_Control::IsLogined);
  }
}

TEST_F(EntryTest, RepeatsARefusedEntryLessOftenAfterAMinute) {
  RefuseEntries(E_SVR_RET_STOP_SERVICE);
  const auto countRefusals = [&](int seconds) {
    refusals = 0;
    RunSeconds(seconds);
    return refusals;
  };
  server.DisconnectAll();
  EXPECT_GE(countRefusals(50), 10);  // every 5 s
  RunSeconds(50);
  EXPECT_EQ(countRefusals(60), 2);  // every 30 s
  for (int losses = 0; losses < 3; ++losses) server.DisconnectAll(), RunSeconds(2);
  EXPECT_EQ(countRefusals(60), 2);  // lost connections don't change it
}

TEST_F(EntryTest, ShowsOnceWhyTheServerRefusesTheEntry) {
  const auto recorder = Make<Recorder>();
  RefuseEntries(E_SVR_RET_STOP_SERVICE);
  server.DisconnectAll();
  RunSeconds(20);
  EXPECT_GT(refusals, 1);
  const auto isReason = [](const std::string& line) { return line.starts_with("tip 服务器维护中"); };  // "maintenance"
  EXPECT_EQ(std::ranges::count_if(Recorder::Take(), isReason), 1);
}

TEST_F(EntryTest, AsksForANewLoginWhenTheOldOneHasExpired) {
  server.RefuseNext(E_MSG_ID_ENTER_GAME, E_SVR_RET_TOKEN_EXPIRE);
  server.DisconnectAll();
  RunSeconds(5);
  account.zone = 2;  // the operator has merged two zones
  EXPECT_FALSE(Login_Control::IsLogined);
  ASSERT_TRUE(IsOpen(WindowID_Login));
  hand.Press(okButton);  // closes the message that he was logged out
  hand.Press(loginButton);
  RunSeconds(5);
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_TRUE(CGameBoot::IsLobbyState());
  EXPECT_EQ(Login_Module::ZoneId, 2);
}

// --- during a run, the server restarts, and doesn't know the player's login any more. He can finish the run

namespace {
struct EntryDuringARun : EntryTest {
  void StartRun() {
    hand.Press(startRunButton);
    ASSERT_TRUE(RunUntil([] { return CGameBoot::IsBattleState() && !CGameBoot::Instance()->IsSwitching(); }));
    RunSeconds(3);
  }
  void RestartServer(int errorCode = E_SVR_RET_NO_SESSION) {
    RefuseEntries(errorCode);
    server.DisconnectAll();
    RunSeconds(20);  // the client tries to enter every 5 s
    EXPECT_GT(refusals, 1);
  }
  void ComeHome() {
    player.EnterTown();
    while (IsOpen(WindowID_Loading)) RunFrame();
  }
  void ExpectLogOut() {  // and that the player can log in and play again
    EXPECT_FALSE(Login_Control::IsLogined);
    AcceptEntries();
    RunSeconds(3);
    hand.Press(okButton);  // closes the message that he was logged out
    hand.Press(loginButton);
    RunSeconds(5);
    StartRun();
  }
};
}  // namespace

TEST_F(EntryDuringARun, ThePlayerNoticesNothingIfTheServerLetsHimInAgain) {
  const auto recorder = Make<Recorder>();
  for (const int errorCode : {E_SVR_RET_NO_SESSION, E_SVR_RET_NOT_FOUND_SESSION, E_SVR_RET_TOKEN_EXPIRE}) {
    SCOPED_TRACE(errorCode);
    StartRun();
    Recorder::Take();
    RestartServer(errorCode);
    EXPECT_TRUE(Login_Control::IsLogined && CGameBoot::IsBattleState());
    EXPECT_THAT(Recorder::Take(), Not(Contains(testing::StartsWith("tip "))));
    AcceptEntries();
    RunSeconds(6);
    ComeHome();
    EXPECT_TRUE(Login_Control::IsLogined);
    EXPECT_TRUE(account.client);
  }
}

TEST_F(EntryDuringARun, ThePlayerIsLoggedOutSoonAfterTheRun) {
  for (const int errorCode : {E_SVR_RET_NO_SESSION, E_SVR_RET_CLIENT_UPGRADE}) {  // the second one: too old a client
    SCOPED_TRACE(errorCode);
    StartRun();
    RestartServer(errorCode);
    EXPECT_TRUE(Login_Control::IsLogined && CGameBoot::IsBattleState());
    ComeHome();
    RunSeconds(6);
    ExpectLogOut();
    ComeHome();
  }
}

TEST_F(EntryDuringARun, ThePlayerIsLoggedOutWhenHeStartsTheNextRun) {
  StartRun();
  RestartServer();
  ComeHome();
  EXPECT_TRUE(Login_Control::IsLogined);
  hand.Press(startRunButton);
  ExpectLogOut();
}

TEST_F(EntryDuringARun, WhatThePlayerHasPickedUpComesWithHisNextLogin) {
  constexpr int bread = items::bread;
  StartRun();
  RestartServer();
  BackPack_Module::GetModule().PickUp({.Numebr = 1, .IiD = bread});
  BackPack_Module::GetModule().PickUp({.Numebr = 2, .IiD = bread});
  ComeHome();
  RunSeconds(6);
  ASSERT_FALSE(Login_Control::IsLogined);
  AcceptEntries();
  hand.Press(okButton);  // closes the message that he was logged out

  EXPECT_EQ(StartInTown("player_2").OwnedCount(bread), 0);  // a friend, on the same phone
  for (int login = 1; login <= 2; ++login) {
    Login_Module::GetModule().LogOut();
    RunSeconds(3);
    hand.Press(okButton);
    TypeAccount("player_1");
    hand.Press(loginButton);
    RunSeconds(5);
    EXPECT_EQ(account.OwnedCount(bread), 1 + 2) << "after login " << login;
  }
}

// --- the town, which shows what the server sends: people, goods, tasks and the farm

TEST_F(EntryTest, FillsATownThatWasLoadedWithoutAConnection) {
  server.Close();
  player.EnterTown();
  WaitForRetryQuestion();
  EXPECT_FALSE(HasPeople());
  OpenServerAndRetry();
  RunSeconds(20);
  EXPECT_TRUE(IsTownComplete());
}

TEST_F(EntryTest, FillsTheTownWhenRepliesWereDamaged) {
  for (const auto id :
       {E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO, E_MSG_ID_GET_TASK_INFO, E_MSG_ID_HHZ_STORE, E_MSG_ID_QUERY_FARM_INFO})
    server.DamageNextReply(id);
  player.EnterTown();
  RunSeconds(10);
  EXPECT_TRUE(IsTownComplete());
}

TEST_F(EntryTest, FillsTheTownWhenTheServerHasNotRepliedForAWhile) {
  constexpr int connectsAgainAfter = 90;  // s
  for (const int silentSeconds : {20, 60, 100}) {
    SCOPED_TRACE(silentSeconds);
    server.ignoresRequests = true;
    const int newConnections = CountConnections([&] {
      player.EnterTown();
      RunSeconds(silentSeconds);
    });
    EXPECT_EQ(newConnections > 0, silentSeconds > connectsAgainAfter);
    EXPECT_FALSE(HasPeople());
    server.ignoresRequests = false;
    RunSeconds(70);  // after 75 s, the client sends again what was lost: the requests, or its entry
    EXPECT_TRUE(IsTownComplete());
  }
}

TEST_F(EntryTest, RequestsTheTownsDataOnceFromASlowServer) {
  const auto recorder = Make<Recorder>();
  const auto countRequests = [this] {
    Recorder::Take();
    RefreshAllFeatures();
    RunSeconds(60);
    const auto isRequest = [](const std::string& line) {
      return line.starts_with("sends ") && line != "sends TMsgReqHello";
    };
    return double(std::ranges::count_if(Recorder::Take(), isRequest));
  };
  const double usualCount = countRequests();
  for (const double maxReplySeconds : {20, 40, 60}) {  // each reply takes from half of this time to all of it
    server.quirks.maxReplySeconds = maxReplySeconds;
    EXPECT_NEAR(countRequests(), usualCount, 3) << maxReplySeconds;  // the mails are requested every 30 s
    server.quirks.maxReplySeconds = 0;
    RunSeconds(100);
  }
}

// The town requests the mails every 30 s. While the player stands in the server's queue, all requests wait for his
// entry.
TEST_F(EntryTest, QueuesOneRequestForTheMailsDuringTenMinutesInTheServersQueue) {
  server.On(E_MSG_ID_ENTER_GAME, [](LobbyClient&, const TMsgReqEnterGame&) {});
  server.DisconnectAll();
  RunSeconds(560);
  AcceptEntries();  // the client sends the entry again after 585 s
  const auto recorder = Make<Recorder>();
  EXPECT_TRUE(RunUntil([this] { return entries == 1; }));
  RunFrames();  // all queued requests are sent now
  // One was queued, and the client requests all lists after each entry.
  EXPECT_EQ(std::ranges::count(Recorder::Take(), "sends TMsgReqGetMailList"), 2);
}

// --- a second device

// The sample server ignores late entries from older connections. This entry isn't late, although the player's device
// connected first: he has logged in there after the other device had entered.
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
