// The lobby server of `play` and of most tests. These tests only use a request that needs no feature of the game.
#include "app/lobby/lobby_server.h"

#include <gmock/gmock.h>
#include <sys/wait.h>

#include <thread>

#include "lobby/bag/coins_module.h"
#include "net/proto_controller.h"
#include "platform/text.h"
#include "proto/account.h"
#include "proto/mail.h"
#include "proto/npc.h"
#include "proto/zone.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"
#include "support/wait_for.h"
#include "ui/framework/app_panel.h"

using enum E_MSG_ID;
using testing::Contains;
using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

using items::apple;
using items::bread;
constexpr int coins = int(CoinType::LumoCoin);

struct Counts {
  int change, now;
};
// A line for a changed item of a notification. place: the bag, the warehouse (NotifyType_Store), or the balances
// (NotifyType_Profile).
std::string Changed(EN_NotifyType place, int item, Counts counts) {
  return Format("place {0}, item {1}: {2} more, now {3}", int(place), item, counts.change, counts.now);
}
std::string CoinsChanged(Counts counts) { return Changed(NotifyType_Profile, coins, counts); }

// A part of the client that sends requests, and keeps a line for each reply and each notification: "3" for the reply to
// the third request that the server has handled, and "none" if no readable reply comes.
struct Requester : Object {
  Requester() { ProtoController::addRecvCallback(E_MSG_ID_CHANGE_NOTIFY, this, &Requester::OnChange); }
  void SendRequest() {
    // Any request would do. The reply to this one has a number.
    ProtoController::SendRequest(E_MSG_ID_DEL_MAIL, Make<TMsgReqDelMail>(), this, &Requester::OnReply);
  }
  void OnReply(const TMsgReqDelMail&, const Ref<TMsgResDelMail>& reply) {
    received.push_back(reply ? std::to_string(reply->iMailId) : "none");
  }
  void OnTour(const TMsgReqDispatchTour&, const Ref<TMsgResDispatchTour>& reply) {
    received.push_back(reply ? "on tour" : "none");
  }
  void OnChange(const Ref<TMsgChangeNotify>& notification) {
    const auto& lists = notification->astChangeTypeList;
    if (lists.empty()) received.push_back(lists.IsPresent() ? "an empty list" : "no list");
    for (const auto& list : lists) {
      for (const auto& item : list->astChangeItemlist) {
        received.push_back(
            Changed(EN_NotifyType(list->usType), item->iID, {.change = item->iChangeCnt, .now = item->iCurCnt}));
      }
    }
  }
  std::vector<std::string> received;
};

// The server's side: the reply is the number of the account's requests so far.
struct RequestCounter {
  int count = 0;
};
void CountRequest(LobbyClient& client, const TMsgReqDelMail&) {
  const auto reply = Make<TMsgResDelMail>();
  reply->iMailId = ++client.Account().GetData<RequestCounter>().count;
  client.SendReply(E_MSG_ID_DEL_MAIL, reply);
}
// Replies like CountRequest(), and also gives the account a coin.
void GiveCoin(LobbyClient& client, const TMsgReqDelMail& request) {
  client.server.ChangeItems(client.Account(), {{coins, 1}});
  CountRequest(client, request);
}

struct LobbyServerTest : LobbyTest {
  static constexpr int64_t uin = 77, otherUin = 78;  // the player's account, and another one

  LobbyServerTest() { server.On(E_MSG_ID_DEL_MAIL, CountRequest); }
  std::vector<std::string> ReceiveAll() {
    RunFrames(5);
    return std::exchange(requester->received, {});
  }
  void EnterAccount() {  // the first request does that, since these tests have no login
    requester->SendRequest();
    EXPECT_THAT(ReceiveAll(), ElementsAre("1"));
  }
  const Ref<Requester> requester = Make<Requester>();
};

}  // namespace

TEST_F(LobbyServerTest, ChangesAllItemsOfARequestOrNone) {
  EnterAccount();
  LobbyAccount& account = server.Account(uin);
  EXPECT_TRUE(server.ChangeItems(account, {{coins, 50}, {bread, 3}, {bread, 4}}));
  EXPECT_FALSE(server.ChangeItems(account, {{coins, -20}, {bread, -8}}));  // the account has only 7
  EXPECT_TRUE(server.ChangeItems(account, {{coins, -20}, {bread, -7}, {apple, 1}}));
  EXPECT_TRUE(server.ChangeItems(account, {{bread, 2}}, NotifyType_Store));
  const std::string expected[] = {CoinsChanged({.change = 50, .now = 50}),  // the first call
                                  Changed(NotifyType_Item, bread, {.change = 3, .now = 3}),
                                  Changed(NotifyType_Item, bread, {.change = 4, .now = 7}),
                                  CoinsChanged({.change = -20, .now = 30}),  // the third call
                                  Changed(NotifyType_Item, bread, {.change = -7, .now = 0}),
                                  Changed(NotifyType_Item, apple, {.change = 1, .now = 1}),
                                  Changed(NotifyType_Store, bread, {.change = 2, .now = 2})};  // the last call
  EXPECT_THAT(ReceiveAll(), ElementsAreArray(expected));
  EXPECT_EQ(account.OwnedCount(bread), 0);
  EXPECT_EQ(account.OwnedCount(bread, NotifyType_Store), 2);
}

// A player sends a person of the town on a tour, and gives him items for it.
TEST_F(LobbyServerTest, RefusesAGiftOfFewerThanOneItem) {
  EnterAccount();
  const auto request = Make<TMsgReqDispatchTour>();
  request->iCostItemID = bread;
  request->iCostItemCnt = -5;  // would give the player five
  ProtoController::SendRequest(E_MSG_ID_DISPATCH_TOUR, request, requester.Get(), &Requester::OnTour);
  EXPECT_THAT(ReceiveAll(), ElementsAre("none"));
  EXPECT_EQ(server.Account(uin).OwnedCount(bread), 0);
  EXPECT_THAT(std::exchange(server.clientErrors, {}),
              ElementsAre(Format("E_MSG_ID_DISPATCH_TOUR refused: {0}", int(E_SVR_RET_ERR_INVALIDPARAM))));
}

// A correct client never does this. The server notes it, so that the test of the client fails, and answers as usual.
TEST_F(LobbyServerTest, NotesARequestInAnotherPlayersName) {
  EnterAccount();
  EXPECT_THAT(server.clientErrors, ElementsAre());
  Login_Module::Uin = otherUin;
  requester->SendRequest();
  EXPECT_THAT(ReceiveAll(), ElementsAre("2"));  // counted for the account that has entered
  Login_Module::Uin = uin;
  EXPECT_THAT(std::exchange(server.clientErrors, {}), ElementsAre("E_MSG_ID_DEL_MAIL from somebody else"));
}

TEST_F(LobbyServerTest, TellsWhenAPlayerEntersAndLeaves) {
  int enterCount = 0, leaveCount = 0;
  server.OnPlayerEnter([&](LobbyAccount&) { ++enterCount; });
  server.OnPlayerLeave([&](LobbyAccount&) { ++leaveCount; });
  EnterAccount();
  EXPECT_EQ(enterCount, 1);
  EXPECT_EQ(leaveCount, 0);

  server.DisconnectAll();
  RunSeconds(3);  // the client connects again
  EXPECT_EQ(leaveCount, 1);
  requester->SendRequest();
  EXPECT_THAT(ReceiveAll(), ElementsAre("2"));
  EXPECT_EQ(enterCount, 2);
}

TEST_F(LobbyServerTest, AClientThatEntersAnotherAccountLeavesTheFirstOne) {
  int leaveCount = 0;
  server.OnPlayerLeave([&](LobbyAccount&) { ++leaveCount; });
  EnterAccount();
  LobbyAccount &account = server.Account(uin), &other = server.Account(otherUin);
  account.client->EnterAccount(Ref(&other));
  EXPECT_EQ(leaveCount, 1);
  EXPECT_FALSE(account.client);
  other.client->EnterAccount(Ref(&account));  // otherwise later requests would come in another player's name
}

// --- faults that tests can cause

TEST_F(LobbyServerTest, RefusesTheNextRequest) {
  server.RefuseNext(E_MSG_ID_DEL_MAIL, E_SVR_RET_MAIL_NOT_READ);  // the refused request isn't counted
  requester->SendRequest();
  requester->SendRequest();
  EXPECT_THAT(ReceiveAll(), ElementsAre("none", "1"));
}

TEST_F(LobbyServerTest, DamagesTheNextReply) {
  server.DamageNextReply(E_MSG_ID_DEL_MAIL);  // the request is counted, but the client can't read its reply
  requester->SendRequest();
  EXPECT_THAT(ReceiveAll(), ElementsAre("none"));
  requester->SendRequest();
  EXPECT_THAT(ReceiveAll(), ElementsAre("2"));
}

TEST_F(LobbyServerTest, IgnoresRequests) {
  EnterAccount();
  server.ignoresRequests = true;  // neither counts nor answers them
  requester->SendRequest();
  EXPECT_THAT(ReceiveAll(), ElementsAre());
  server.ignoresRequests = false;
  server.DisconnectAll();  // ends the wait for that reply
  EXPECT_THAT(ReceiveAll(), ElementsAre("none"));

  requester->SendRequest();
  EXPECT_THAT(ReceiveAll(), ElementsAre("2"));
}

TEST_F(LobbyServerTest, RefusesConnectionsUntilItIsOpenedAgain) {
  // The client asks whether to try again.
  const auto asksToRetry = [] { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel); };
  constexpr const char* retry = "确定";  // the button "OK"
  EnterAccount();
  server.Close();
  ASSERT_TRUE(RunUntil(asksToRetry));

  server.Open();
  server.closesNewConnections = true;
  const int connectionsBefore = server.connectionCount;
  hand.Press(retry);
  RunSeconds(1);
  EXPECT_GT(server.connectionCount, connectionsBefore);
  ASSERT_TRUE(asksToRetry());  // again, since that was in vain

  server.closesNewConnections = false;
  hand.Press(retry);
  requester->SendRequest();
  EXPECT_THAT(ReceiveAll(), ElementsAre("2"));
}

// --- LobbyServer::Quirks: servers may differ in these ways, and the client has to cope with all of them

TEST_F(LobbyServerTest, NotifiesOfChangesBeforeOrAfterTheReply) {
  EnterAccount();
  server.On(E_MSG_ID_DEL_MAIL, GiveCoin);
  requester->SendRequest();
  requester->SendRequest();
  EXPECT_THAT(ReceiveAll(), ElementsAre(CoinsChanged({.change = 1, .now = 1}), "2",  //
                                        CoinsChanged({.change = 1, .now = 2}), "3"));
  server.quirks.notifiesAfterReply = true;
  requester->SendRequest();
  requester->SendRequest();
  EXPECT_THAT(ReceiveAll(), ElementsAre("4", CoinsChanged({.change = 1, .now = 3}),  //
                                        "5", CoinsChanged({.change = 1, .now = 4})));
}

TEST_F(LobbyServerTest, SendsAllEmptyListsOrNone) {
  EnterAccount();
  // Sends a notification without a list, and another one with an empty list.
  const auto sendBoth = [&](std::optional<bool> sendsEmptyLists) {
    server.quirks = {.sendsEmptyLists = sendsEmptyLists};
    TMsgChangeNotify notification;
    server.Push(uin, E_MSG_ID_CHANGE_NOTIFY, notification);
    notification.astChangeTypeList = std::initializer_list<Ref<TChangeTypeInfo>>{};
    server.Push(uin, E_MSG_ID_CHANGE_NOTIFY, notification);
    return ReceiveAll();
  };
  constexpr std::nullopt_t asEachFeatureDoes = std::nullopt;
  EXPECT_THAT(sendBoth(asEachFeatureDoes), ElementsAre("no list", "an empty list"));
  EXPECT_THAT(sendBoth(true), ElementsAre("an empty list", "an empty list"));
  EXPECT_THAT(sendBoth(false), ElementsAre("no list", "no list"));
}

TEST_F(LobbyServerTest, DelaysARequestAndItsReply) {
  EnterAccount();
  server.On(E_MSG_ID_DEL_MAIL, GiveCoin);
  server.quirks = {.notifiesAfterReply = true, .maxReplySeconds = 20};  // so the reply takes from 10 to 20 s
  requester->SendRequest();
  RunSeconds(9);
  EXPECT_THAT(ReceiveAll(), ElementsAre());
  EXPECT_TRUE(ProtoController::HasPendingRequests());
  EXPECT_EQ(server.Account(uin).OwnedCount(coins), 0);
  RunSeconds(12);
  EXPECT_THAT(ReceiveAll(), ElementsAre("2", CoinsChanged({.change = 1, .now = 1})));
}

TEST_F(LobbyServerTest, HandlesADelayedRequestAtOnceIfTheConnectionIsLost) {
  EnterAccount();
  server.On(E_MSG_ID_DEL_MAIL, GiveCoin);
  server.quirks = {.maxReplySeconds = 20};
  requester->SendRequest();
  EXPECT_THAT(ReceiveAll(), ElementsAre());
  EXPECT_EQ(server.Account(uin).OwnedCount(coins), 0);
  server.DisconnectAll();
  EXPECT_THAT(ReceiveAll(), ElementsAre("none"));
  EXPECT_EQ(server.Account(uin).OwnedCount(coins), 1);
}

// --- without the fixture

// Sends requests and notifications from several threads, and loses the connection once. Each line has the frame in
// which the client got a message.
TEST(LobbyServerScript, RepliesInTheSameFramesInAllThreadModes) {
  const auto play = [](eDemoThreadMode threads) {
    constexpr int64_t uin = 77;
    LobbyServer server;
    server.On(E_MSG_ID_DEL_MAIL, CountRequest);
    LobbyPlayer player(
        server.port, uin, [&] { server.PollUntilIdle(); }, threads);
    player.EnterTown();
    const auto requester = Make<Requester>();
    std::string lines;
    for (int frame = 0; frame < 60; ++frame) {
      if (frame % 7 == 0) {
        requester->SendRequest();
        requester->SendRequest();
      }
      if (frame % 10 == 5) std::thread([] { ProtoController::sendMsg(E_MSG_ID_HELLO, Make<TMsgReqHello>()); }).join();
      if (frame == 22) server.DisconnectAll();
      if (frame == 40) server.ChangeItems(server.Account(uin), {{coins, 40}});
      player.RunFrame();
      for (const auto& line : std::exchange(requester->received, {})) lines += Format("{0} {1}\n", frame, line);
    }
    return lines;
  };
  const std::string lines = play(eDemoThreadMode::LMN);
  EXPECT_GT(std::ranges::count(lines, '\n'), 15) << lines;
  for (int round = 0; round < 4; ++round) {  // in a single round, the threads may be in time by chance
    for (const auto threads : {eDemoThreadMode::LMN, eDemoThreadMode::LM_N, eDemoThreadMode::L_M_N})
      ASSERT_EQ(play(threads), lines) << int(threads);
  }
}

// Each client is a process of its own. One is killed, and comes back later.
TEST(LobbyServerProcesses, AreServedAtTheSameTimeAndKeepTheirAccounts) {
  constexpr int64_t firstUin = 500, secondUin = 501;
  LobbyServer server;
  server.On(E_MSG_ID_DEL_MAIL, CountRequest);
  const auto startClient = [&](int64_t uin) {  // sends a request in each frame, until it is killed
    const pid_t process = fork();
    if (process != 0) return process;
    try {
      LobbyPlayer player(server.port, uin, SleepBriefly);
      const auto requester = Make<Requester>();
      for (;;) requester->SendRequest(), player.RunFrame();
    } catch (const std::exception& failure) { std::fprintf(stderr, "the client has ended: %s\n", failure.what()); }
    _exit(1);  // or this copy would go on with the other tests
  };
  const auto kill = [](pid_t process) {
    ::kill(process, SIGKILL);
    waitpid(process, nullptr, 0);
  };
  const auto requestsOf = [&](int64_t uin) { return server.Account(uin).GetData<RequestCounter>().count; };
  const auto waitForRequests = [&](int64_t uin, int count) {
    const auto haveCome = [&] {
      server.Poll();
      return requestsOf(uin) >= count;
    };
    return WaitFor(haveCome, [] {});
  };

  const pid_t first = startClient(firstUin), second = startClient(secondUin);
  EXPECT_TRUE(waitForRequests(firstUin, 10) && waitForRequests(secondUin, 10));
  kill(first);
  server.Poll();  // handles the last requests of the killed client
  const int before = requestsOf(firstUin);
  EXPECT_TRUE(waitForRequests(secondUin, requestsOf(secondUin) + 10));
  EXPECT_EQ(requestsOf(firstUin), before);

  const pid_t firstAgain = startClient(firstUin);
  EXPECT_TRUE(waitForRequests(firstUin, before + 10));  // goes on with the count of the account
  kill(second), kill(firstAgain);
}
