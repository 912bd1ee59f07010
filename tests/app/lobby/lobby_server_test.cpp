#include "app/lobby/lobby_server.h"

#include <gmock/gmock.h>
#include <sys/wait.h>

#include <thread>

#include "net/proto_controller.h"
#include "platform/text.h"
#include "proto/account.h"
#include "proto/mail.h"
#include "proto/zone.h"
#include "support/lobby_test.h"
#include "support/wait_for.h"
#include "ui/framework/app_panel.h"

using enum E_MSG_ID;
using testing::Contains;
using testing::ElementsAre;

namespace {

// A part of the client that sends requests. The server's reply is the number of requests so far.
struct Requester : Object {
  Requester() { ProtoController::addRecvCallback(E_MSG_ID_CHANGE_NOTIFY, this, &Requester::OnChange); }
  void SendRequest() {
    ProtoController::SendRequest(E_MSG_ID_DEL_MAIL, Make<TMsgReqDelMail>(), this, &Requester::OnReply);
  }
  void OnReply(const TMsgReqDelMail&, const Ref<TMsgResDelMail>& answer) {
    received.push_back(answer ? std::to_string(answer->iMailId) : "none");
  }
  void OnChange(const Ref<TMsgChangeNotify>& change) {
    const auto& kinds = change->astChangeTypeList;
    if (kinds.empty()) received.push_back(kinds.IsPresent() ? "an empty list" : "no list");
    for (const auto& kind : kinds) {
      for (const auto& item : kind->astChangeItemlist)
        received.push_back(Format("{0}: {1} {2} {3}", kind->usType, item->iID, item->iChangeCnt, item->iCurCnt));
    }
  }
  std::vector<std::string> received;
};

struct RequestCounter {
  int count = 0;
};
void OnRequest(LobbyClient& client, const TMsgReqDelMail&) {
  const auto answer = Make<TMsgResDelMail>();
  answer->iMailId = ++client.Account().GetData<RequestCounter>().count;
  client.SendReply(E_MSG_ID_DEL_MAIL, answer);
}

struct LobbyServerTest : LobbyTest {
  LobbyServerTest() { server.On(E_MSG_ID_DEL_MAIL, OnRequest); }
  std::vector<std::string> ReceiveAll() {
    for (int i = 0; i < 5; ++i) RunFrame();
    return std::exchange(requester->received, {});
  }
  const Ref<Requester> requester = Make<Requester>();
};

}  // namespace

TEST_F(LobbyServerTest, ChangesAllItemsOfARequestOrNone) {
  constexpr int coins = 2, wood = 30101, stone = 30102;
  requester->SendRequest();  // he is there
  ReceiveAll();
  LobbyAccount& account = server.Account(77);
  EXPECT_TRUE(server.ChangeItems(account, {{coins, 50}, {wood, 3}, {wood, 4}}));
  EXPECT_FALSE(server.ChangeItems(account, {{coins, -20}, {wood, -8}}));
  EXPECT_TRUE(server.ChangeItems(account, {{coins, -20}, {wood, -7}, {stone, 1}}));
  EXPECT_TRUE(server.ChangeItems(account, {{wood, 2}}, NotifyType_Store));
  EXPECT_THAT(ReceiveAll(), ElementsAre("2: 2 50 50", "3: 30101 3 3", "3: 30101 4 7", "2: 2 -20 30", "3: 30101 -7 0",
                                        "3: 30102 1 1", "14: 30101 2 2"));
  EXPECT_EQ(account.OwnedCount(wood), 0);
  EXPECT_EQ(account.OwnedCount(wood, NotifyType_Store), 2);
}

TEST_F(LobbyServerTest, ComplainsAboutARequestInAnotherPlayersName) {
  requester->SendRequest();
  ReceiveAll();
  EXPECT_THAT(server.clientErrors, ElementsAre());
  Login_Module::Uin = 78;
  requester->SendRequest();
  ReceiveAll();
  Login_Module::Uin = 77;
  EXPECT_THAT(std::exchange(server.clientErrors, {}), ElementsAre("E_MSG_ID_DEL_MAIL from somebody else"));
}

TEST_F(LobbyServerTest, HasTheFaultsThatATestAsksFor) {
  int comes = 0, goes = 0;
  server.OnPlayerEnter([&](LobbyAccount&) { ++comes; });
  server.OnPlayerLeave([&](LobbyAccount&) { ++goes; });
  server.RefuseNext(E_MSG_ID_DEL_MAIL, E_SVR_RET_MAIL_NOT_READ);
  requester->SendRequest(), requester->SendRequest();
  EXPECT_THAT(ReceiveAll(), ElementsAre("none", "1"));  // the refused request isn't counted
  server.DamageNextReply(E_MSG_ID_DEL_MAIL);            // the request is counted, but its reply can't be read
  requester->SendRequest();
  EXPECT_THAT(ReceiveAll(), ElementsAre("none"));
  server.ignoresRequests = true;  // the request is neither counted nor answered
  requester->SendRequest();
  EXPECT_THAT(ReceiveAll(), ElementsAre());
  server.ignoresRequests = false;
  server.DisconnectAll();  // ends the wait for that reply
  EXPECT_THAT(ReceiveAll(), ElementsAre("none"));
  requester->SendRequest();
  EXPECT_THAT(ReceiveAll(), ElementsAre("3"));
  EXPECT_EQ(comes, 2);  // once before the lost connection, and once after it
  EXPECT_EQ(goes, 1);
  LobbyAccount& first = server.Account(77);
  first.client->EnterAccount(Ref(&server.Account(78)));  // logging in to another account leaves the first one
  EXPECT_EQ(goes, 2);
  EXPECT_FALSE(first.client);
  server.Account(78).client->EnterAccount(Ref(&first));

  server.Close();  // for a minute
  RunSeconds(60);
  ASSERT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel));
  server.Open();
  server.closesNewConnections = true;  // accepts connections again, but closes each at once
  hand.Press("确定");
  RunSeconds(1);
  ASSERT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel));
  server.closesNewConnections = false;
  hand.Press("确定");
  requester->SendRequest();
  EXPECT_THAT(ReceiveAll(), ElementsAre("4"));
  TakeFailures();
}

// See LobbyServer::Quirks.
TEST_F(LobbyServerTest, OrdersAndDelaysItsMessagesAsATestAsksFor) {
  constexpr int coins = 2;
  requester->SendRequest();
  ReceiveAll();
  server.On(E_MSG_ID_DEL_MAIL, [](LobbyClient& client, const TMsgReqDelMail& request) {
    client.server.ChangeItems(client.Account(), {{coins, 1}});
    OnRequest(client, request);
  });
  requester->SendRequest(), requester->SendRequest();
  EXPECT_THAT(ReceiveAll(), ElementsAre("2: 2 1 1", "2", "2: 2 1 2", "3"));
  server.quirks.notifiesAfterReply = true;
  requester->SendRequest(), requester->SendRequest();
  EXPECT_THAT(ReceiveAll(), ElementsAre("4", "2: 2 1 3", "5", "2: 2 1 4"));

  const auto tell = [&](std::optional<bool> emptyLists) {
    server.quirks = {.sendsEmptyLists = emptyLists};
    const auto news = Make<TMsgChangeNotify>();
    server.Push(77, E_MSG_ID_CHANGE_NOTIFY, *news);
    news->astChangeTypeList = std::initializer_list<Ref<TChangeTypeInfo>>{};
    server.Push(77, E_MSG_ID_CHANGE_NOTIFY, *news);
    return ReceiveAll();
  };
  EXPECT_THAT(tell({}), ElementsAre("no list", "an empty list"));
  EXPECT_THAT(tell(true), ElementsAre("an empty list", "an empty list"));
  EXPECT_THAT(tell(false), ElementsAre("no list", "no list"));

  server.quirks = {.notifiesAfterReply = true, .maxReplySeconds = 20};
  requester->SendRequest();
  RunSeconds(9);
  EXPECT_THAT(ReceiveAll(), ElementsAre());
  EXPECT_TRUE(ProtoController::HasPendingRequests());
  RunSeconds(12);
  EXPECT_THAT(ReceiveAll(), ElementsAre("6", "2: 2 1 5"));
  requester->SendRequest();
  ReceiveAll();
  server.DisconnectAll();  // the request is still carried out
  EXPECT_THAT(ReceiveAll(), Contains("none"));
  EXPECT_EQ(server.Account(77).OwnedCount(coins), 6);
}

// Each line has the frame in which a message came. The connection is lost once.
TEST(LobbyServerScript, RepliesInTheSameFramesInAllThreadModes) {
  const auto play = [](eDemoThreadMode threads) {
    LobbyServer server;
    server.On(E_MSG_ID_DEL_MAIL, OnRequest);
    LobbyPlayer player(
        server.port, 77, [&] { server.PollUntilIdle(); }, threads);
    player.EnterTown();
    const auto asker = Make<Requester>();
    std::string lines;
    for (int frame = 0; frame < 60; ++frame) {
      if (frame % 7 == 0) asker->SendRequest(), asker->SendRequest();
      if (frame % 10 == 5) std::thread([] { ProtoController::sendMsg(E_MSG_ID_HELLO, Make<TMsgReqHello>()); }).join();
      if (frame == 22) server.DisconnectAll();
      if (frame == 40) server.ChangeItems(server.Account(77), {{2, frame}});
      player.RunFrame();
      for (const auto& heard : std::exchange(asker->received, {})) lines += Format("{0} {1}\n", frame, heard);
    }
    return lines;
  };
  const std::string lines = play(eDemoThreadMode::LMN);
  EXPECT_GT(std::ranges::count(lines, '\n'), 15) << lines;
  for (int round = 0; round < 10; ++round) ASSERT_EQ(play(eDemoThreadMode(round % 3)), lines) << round;
}

// Each client is a process of its own. One is killed, and comes back later.
TEST(LobbyServerProcesses, AreServedAtTheSameTimeAndKeepTheirAccounts) {
  LobbyServer server;
  server.On(E_MSG_ID_DEL_MAIL, OnRequest);
  const auto start = [&](int64_t uin) {
    const pid_t process = fork();
    if (process != 0) return process;
    LobbyPlayer player(server.port, uin, SleepBriefly);
    const auto asker = Make<Requester>();
    for (;;) asker->SendRequest(), player.RunFrame();
  };
  const auto asked = [&](int64_t uin) { return server.Account(uin).GetData<RequestCounter>().count; };
  const auto until = [&](int64_t uin, int times) {
    return WaitFor([&] { return server.Poll(), asked(uin) >= times; }, [] {});
  };
  const auto stop = [](pid_t process) {
    kill(process, SIGKILL);
    waitpid(process, nullptr, 0);
  };
  const pid_t first = start(500), second = start(501);
  EXPECT_TRUE(until(500, 10) && until(501, 10));
  stop(first);
  const int before = (server.Poll(), asked(500));
  EXPECT_TRUE(until(501, asked(501) + 10));
  EXPECT_EQ(asked(500), before);
  const pid_t again = start(500);
  EXPECT_TRUE(until(500, before + 10));
  stop(second), stop(again);
}
