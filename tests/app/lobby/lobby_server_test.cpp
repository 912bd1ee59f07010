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
struct Asker : Object {
  Asker() { ProtoController::addRecvCallback(E_MSG_ID_CHANGE_NOTIFY, this, &Asker::OnChange); }
  void Ask() { ProtoController::SendRequest(E_MSG_ID_DEL_MAIL, Make<TMsgReqDelMail>(), this, &Asker::OnAnswer); }
  void OnAnswer(const TMsgReqDelMail&, const Ref<TMsgResDelMail>& answer) {
    heard.push_back(answer ? std::to_string(answer->iMailId) : "none");
  }
  void OnChange(const Ref<TMsgChangeNotify>& change) {
    const auto& kinds = change->astChangeTypeList;
    if (kinds.empty()) heard.push_back(kinds.IsPresent() ? "an empty list" : "no list");
    for (const auto& kind : kinds) {
      for (const auto& item : kind->astChangeItemlist)
        heard.push_back(Format("{0}: {1} {2} {3}", kind->usType, item->iID, item->iChangeCnt, item->iCurCnt));
    }
  }
  std::vector<std::string> heard;
};

struct Count {
  int asked = 0;
};
void OnAsked(LobbyClient& client, const TMsgReqDelMail&) {
  const auto answer = Make<TMsgResDelMail>();
  answer->iMailId = ++client.Account().GetData<Count>().asked;
  client.SendReply(E_MSG_ID_DEL_MAIL, answer);
}

struct LobbyServerTest : LobbyTest {
  LobbyServerTest() { server.On(E_MSG_ID_DEL_MAIL, OnAsked); }
  std::vector<std::string> Hear() {
    for (int i = 0; i < 5; ++i) Frame();
    return std::exchange(asker->heard, {});
  }
  const Ref<Asker> asker = Make<Asker>();
};

}  // namespace

TEST_F(LobbyServerTest, ChangesAllItemsOfARequestOrNone) {
  constexpr int coins = 2, wood = 30101, stone = 30102;
  asker->Ask();  // he is there
  Hear();
  LobbyAccount& account = server.Account(77);
  EXPECT_TRUE(server.ChangeItems(account, {{coins, 50}, {wood, 3}, {wood, 4}}));
  EXPECT_FALSE(server.ChangeItems(account, {{coins, -20}, {wood, -8}}));
  EXPECT_TRUE(server.ChangeItems(account, {{coins, -20}, {wood, -7}, {stone, 1}}));
  EXPECT_TRUE(server.ChangeItems(account, {{wood, 2}}, NotifyType_Store));
  EXPECT_THAT(Hear(), ElementsAre("2: 2 50 50", "3: 30101 3 3", "3: 30101 4 7", "2: 2 -20 30", "3: 30101 -7 0",
                                  "3: 30102 1 1", "14: 30101 2 2"));
  EXPECT_EQ(account.OwnedCount(wood), 0);
  EXPECT_EQ(account.OwnedCount(wood, NotifyType_Store), 2);
}

TEST_F(LobbyServerTest, ComplainsAboutARequestInAnotherPlayersName) {
  asker->Ask();
  Hear();
  EXPECT_THAT(server.clientErrors, ElementsAre());
  Login_Module::Uin = 78;
  asker->Ask();
  Hear();
  Login_Module::Uin = 77;
  EXPECT_THAT(std::exchange(server.clientErrors, {}), ElementsAre("E_MSG_ID_DEL_MAIL from somebody else"));
}

TEST_F(LobbyServerTest, HasTheFaultsThatATestAsksFor) {
  int comes = 0, goes = 0;
  server.OnPlayerEnter([&](LobbyAccount&) { ++comes; });
  server.OnPlayerLeave([&](LobbyAccount&) { ++goes; });
  server.RefuseNext(E_MSG_ID_DEL_MAIL, E_SVR_RET_MAIL_NOT_READ);
  asker->Ask(), asker->Ask();
  EXPECT_THAT(Hear(), ElementsAre("none", "1"));  // the refused request isn't counted
  server.DamageNextReply(E_MSG_ID_DEL_MAIL);      // the request is counted, but its reply can't be read
  asker->Ask();
  EXPECT_THAT(Hear(), ElementsAre("none"));
  server.ignoresRequests = true;  // the request is neither counted nor answered
  asker->Ask();
  EXPECT_THAT(Hear(), ElementsAre());
  server.ignoresRequests = false;
  server.DisconnectAll();  // ends the wait for that reply
  EXPECT_THAT(Hear(), ElementsAre("none"));
  asker->Ask();
  EXPECT_THAT(Hear(), ElementsAre("3"));
  EXPECT_EQ(comes, 2);  // once before the lost connection, and once after it
  EXPECT_EQ(goes, 1);
  LobbyAccount& first = server.Account(77);
  first.client->EnterAccount(Ref(&server.Account(78)));  // logging in to another account leaves the first one
  EXPECT_EQ(goes, 2);
  EXPECT_FALSE(first.client);
  server.Account(78).client->EnterAccount(Ref(&first));

  server.Close();  // for a minute
  Pass(60);
  ASSERT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel));
  server.Open();
  server.closesNewConnections = true;  // accepts connections again, but closes each at once
  hand.Press("确定");
  Pass(1);
  ASSERT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel));
  server.closesNewConnections = false;
  hand.Press("确定");
  asker->Ask();
  EXPECT_THAT(Hear(), ElementsAre("4"));
  TakeFailures();
}

// See LobbyServer::Quirks.
TEST_F(LobbyServerTest, OrdersAndDelaysItsMessagesAsATestAsksFor) {
  constexpr int coins = 2;
  asker->Ask();
  Hear();
  server.On(E_MSG_ID_DEL_MAIL, [](LobbyClient& client, const TMsgReqDelMail& request) {
    client.server.ChangeItems(client.Account(), {{coins, 1}});
    OnAsked(client, request);
  });
  asker->Ask(), asker->Ask();
  EXPECT_THAT(Hear(), ElementsAre("2: 2 1 1", "2", "2: 2 1 2", "3"));
  server.quirks.notifiesAfterReply = true;
  asker->Ask(), asker->Ask();
  EXPECT_THAT(Hear(), ElementsAre("4", "2: 2 1 3", "5", "2: 2 1 4"));

  const auto tell = [&](std::optional<bool> emptyLists) {
    server.quirks = {.sendsEmptyLists = emptyLists};
    const auto news = Make<TMsgChangeNotify>();
    server.Push(77, E_MSG_ID_CHANGE_NOTIFY, *news);
    news->astChangeTypeList = std::initializer_list<Ref<TChangeTypeInfo>>{};
    server.Push(77, E_MSG_ID_CHANGE_NOTIFY, *news);
    return Hear();
  };
  EXPECT_THAT(tell({}), ElementsAre("no list", "an empty list"));
  EXPECT_THAT(tell(true), ElementsAre("an empty list", "an empty list"));
  EXPECT_THAT(tell(false), ElementsAre("no list", "no list"));

  server.quirks = {.notifiesAfterReply = true, .maxReplySeconds = 20};
  asker->Ask();
  Pass(9);
  EXPECT_THAT(Hear(), ElementsAre());
  EXPECT_TRUE(ProtoController::HasPendingRequests());
  Pass(12);
  EXPECT_THAT(Hear(), ElementsAre("6", "2: 2 1 5"));
  asker->Ask();
  Hear();
  server.DisconnectAll();  // the request is still carried out
  EXPECT_THAT(Hear(), Contains("none"));
  EXPECT_EQ(server.Account(77).OwnedCount(coins), 6);
}

// Each line has the frame in which a message came. The connection is lost once.
TEST(LobbyServerScript, RepliesInTheSameFramesInAllThreadModes) {
  const auto play = [](eDemoThreadMode threads) {
    LobbyServer server;
    server.On(E_MSG_ID_DEL_MAIL, OnAsked);
    LobbyPlayer player(
        server.port, 77, [&] { server.PollUntilIdle(); }, threads);
    player.EnterTown();
    const auto asker = Make<Asker>();
    std::string lines;
    for (int frame = 0; frame < 60; ++frame) {
      if (frame % 7 == 0) asker->Ask(), asker->Ask();
      if (frame % 10 == 5) std::thread([] { ProtoController::sendMsg(E_MSG_ID_HELLO, Make<TMsgReqHello>()); }).join();
      if (frame == 22) server.DisconnectAll();
      if (frame == 40) server.ChangeItems(server.Account(77), {{2, frame}});
      player.Frame();
      for (const auto& heard : std::exchange(asker->heard, {})) lines += Format("{0} {1}\n", frame, heard);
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
  server.On(E_MSG_ID_DEL_MAIL, OnAsked);
  const auto start = [&](int64_t uin) {
    const pid_t process = fork();
    if (process != 0) return process;
    LobbyPlayer player(server.port, uin, RestAWhile);
    const auto asker = Make<Asker>();
    for (;;) asker->Ask(), player.Frame();
  };
  const auto asked = [&](int64_t uin) { return server.Account(uin).GetData<Count>().asked; };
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
