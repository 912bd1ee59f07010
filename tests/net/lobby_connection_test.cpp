#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <filesystem>
#include <thread>

#include "app/hand.h"
#include "app/lobby/lobby_server.h"
#include "boot/scenes.h"
#include "core/config/build.h"
#include "core/config/frame_game_config.h"
#include "lobby/login/login_module.h"
#include "lobby/update/update_controller.h"
#include "net/heartbeat_mgr.h"
#include "net/proto_controller.h"
#include "net/qv_network.h"
#include "platform/clock.h"
#include "platform/date_time.h"
#include "platform/device.h"
#include "platform/engine/animator.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "platform/net/network.h"
#include "platform/text.h"
#include "proto/account.h"
#include "proto/enums.h"
#include "proto/mail.h"
#include "proto/zone.h"
#include "shell/app/game_boot.h"
#include "support/boot.h"
#include "support/config.h"
#include "support/failures.h"
#include "support/wait_for.h"
#include "ui/framework/app_panel.h"

using testing::ElementsAre;
using testing::StartsWith;

namespace {

const std::string damagedRecord("\x0D\x01");  // a list without its length
constexpr const char* okButton = "确定";      // "OK"

// The server may send an error code in place of a message. A message begins with its length; an error code is a
// negative number.
const std::string errorCode("\xFF\0\0\x01", 4);

// Runs the whole client from its boot scene on, with its real threads and a test server. Only the clock is a test's.
// Since the threads need real time, a test can't conclude from some frames that nothing more will come. LobbyTest, in
// contrast, waits in each frame until all messages have arrived.
class Lobby : public testing::Test {
 protected:
  struct Listener : Object, IReconnection {
    void OnNotice(const Ref<TMsgResSysNotices>& notice) { received.push_back(notice->sTitle); }
    void OnHello(const Ref<TMsgResHello>&) { received.push_back("hello"); }
    void NotifyReplayStart() override { received.push_back("reconnecting"); }
    void NotifyConnectSuc() override { received.push_back("connected"); }
    std::vector<std::string> received;  // titles of notices, and the three words above
  };

  Lobby() {
    Clock::Set(&clock);
    Console::sink = [](ConsoleLevel, const std::string&) {};  // prints nothing
    FrameGameConfig::releaseSvr = {"127.0.0.1", server.port};
    LoadSampleGame();
    RegisterScenes();
    BootWithoutLogin([this] { RunFrame(); });
    RunFrame();
    RecordFailures();  // again: the client's log has replaced the tests' handler
    ProtoController::addRecvCallback(noticeId, listener.Get(), &Listener::OnNotice);
    ProtoController::addRecvCallback(E_MSG_ID::E_MSG_ID_HELLO, listener.Get(), &Listener::OnHello);
  }
  ~Lobby() override {
    Engine::Quit();
    Login_Control::IsLogined = false;
    Login_Module::Uin = 0;
    SocketConnection::Resolve = ResolveHost;
    IsNetworkReachable = [] { return true; };
    Console::sink = nullptr;
    Clock::Set(nullptr);
  }

  void RunFrame(double seconds = 0.001) {
    clock.AdvanceNs(int64_t(seconds * 1e9));
    Engine::RunFrame();
    server.Poll();
  }
  void RunSeconds(int seconds) {
    for (int i = 0; i < seconds * 2; ++i) RunFrame(0.5);
  }
  // Runs frames until the condition is true. The client's threads need real time for their work.
  template <class Condition>
  bool RunUntil(Condition condition) {
    return WaitFor(condition, [this] { RunFrame(), SleepBriefly(); });
  }
  // The clock stands still during an attempt to connect. Otherwise a slow attempt would count as a silent server.
  bool WaitUntilConnected() {
    const auto isConnected = [] {
      return NetWorkMgr::IsConnected() && QVNetwork::Instance()->ConnectState == EConnectState::EConnected;
    };
    return WaitFor(isConnected, [this] { RunFrame(QVNetwork::Instance()->Connection() ? 0 : 0.001), SleepBriefly(); });
  }
  void Connect() {
    const int before = server.connectionCount;
    NetWorkMgr::Instance()->ConnectedToServer();
    ASSERT_TRUE(WaitUntilConnected());
    ASSERT_TRUE(RunUntil([&] { return server.connectionCount > before; }));
  }
  // Sends these bytes to the client, and waits until it has received them. It may not have handled them yet.
  void WriteAndWait(const std::string& bytes) {
    const int before = QVNetwork::Instance()->NetworkReceiveFlowCount();  // bytes
    server.Write(bytes);
    ASSERT_TRUE(
        RunUntil([&] { return QVNetwork::Instance()->NetworkReceiveFlowCount() >= before + int(bytes.size()); }));
  }
  // True while the player is asked whether to connect again.
  bool IsQuestionOpen() { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel); }

  static std::string EncodeNotice(const std::string& title) {
    const auto record = Make<TMsgResSysNotices>();
    record->sTitle = title;
    return LobbyServer::EncodeMessage(noticeId, *record);
  }

  static constexpr E_MSG_ID noticeId = E_MSG_ID::E_MSG_ID_SYS_NOTICES;
  ManualClock clock{DateTime::Of(2026, 5, 1).ticks};
  LobbyServer server;
  Hand hand{[this] { RunFrame(); }};
  const Ref<Listener> listener = Make<Listener>();
};

// A hello tells the server that the player is still there, and how long the reply to the last one took.
TEST_F(Lobby, SendsAHelloEvery21SecondsWithTheLastRoundTrip) {
  Connect();
  Login_Module::Uin = 77;
  Login_Control::IsLogined = true;
  std::vector<Ref<TMsgReqHello>> hellos;
  server.On(E_MSG_ID::E_MSG_ID_HELLO, [&](LobbyClient& client, const TMsgReqHello& received) {
    EXPECT_EQ(client.Account().uin, 77);
    hellos.emplace_back(Make<TMsgReqHello>())->ReadFrom(received.Encoded());
    clock.AdvanceNs(250'000'000);                        // the reply takes 250 ms
    clock.SetWallClock(DateTime::Of(2031, 1, 1).ticks);  // meanwhile, the player sets the device's clock
    const auto reply = Make<TMsgResHello>();
    reply->lEchoMS = received.lEchoMS;
    client.SendReply(E_MSG_ID::E_MSG_ID_HELLO, reply);
  });
  HeartbeatMgr::getInstance()->startHeartbeat();
  ASSERT_TRUE(RunUntil([&] { return !listener->received.empty(); }));  // the first reply
  RunSeconds(22);
  ASSERT_TRUE(RunUntil([&] { return hellos.size() >= 2; }));
  EXPECT_EQ(hellos[1]->iSeq, hellos[0]->iSeq + 1);
  EXPECT_NEAR(double(hellos[1]->lEchoMS - hellos[0]->lEchoMS), 21'000, 1000);  // the times at which they were sent
  EXPECT_GE(hellos[1]->lRtt, 250);
  EXPECT_LT(hellos[1]->lRtt, 15'000) << "a busy machine adds some frames, but not years";
}

// The client counts lost connections until the server has replied to all requests. A connection alone doesn't show that
// the server works.
TEST_F(Lobby, ReconnectsThreeTimesAndThenAsksThePlayer) {
  Connect();
  NetWorkMgr::Instance()->RegisterReconnection(listener.Get());
  for (int lost = 1; lost <= 3; ++lost) {
    server.DisconnectAll();
    ASSERT_TRUE(RunUntil([&] { return server.connectionCount == lost + 1; }));
    ASSERT_TRUE(WaitUntilConnected());
    EXPECT_FALSE(IsQuestionOpen());
  }
  server.DisconnectAll();
  ASSERT_TRUE(RunUntil([&] { return IsQuestionOpen(); }));
  EXPECT_EQ(server.connectionCount, 4);
  EXPECT_THAT(listener->received,
              ElementsAre("reconnecting", "connected", "reconnecting", "connected", "reconnecting", "connected"));
  hand.Press(okButton);
  ASSERT_TRUE(RunUntil([&] { return server.connectionCount == 5; }));
}

// Once the login window has its lists, the client only sends hellos. The player may leave it open for hours.
TEST_F(Lobby, CountsLossesAnewWhenTheServerHasReplied) {
  server.On(E_MSG_ID::E_MSG_ID_HELLO, [](LobbyClient& client, const TMsgReqHello&) {
    client.SendReply(E_MSG_ID::E_MSG_ID_HELLO, Make<TMsgResHello>());
  });
  Connect();
  server.DisconnectAll();
  ASSERT_TRUE(RunUntil([&] { return server.connectionCount == 2; }));
  ASSERT_TRUE(WaitUntilConnected());
  const int& losses = NetWorkMgr::GetNetStateHandler()->ReconnectCount;
  EXPECT_EQ(losses, 1);
  HeartbeatMgr::SendIfConnected();
  EXPECT_TRUE(RunUntil([&] { return losses == 0; }));
}

TEST_F(Lobby, SendsARequestAfterALossOnTheNextConnection) {
  Connect();
  server.DisconnectAll();
  ASSERT_TRUE(RunUntil([&] { return QVNetwork::Instance()->ConnectState != EConnectState::EConnected; }));
  ProtoController::sendMsg(noticeId, Make<TMsgReqSysNotices>());
  EXPECT_TRUE(RunUntil([&] { return !server.TakeUnhandled().empty(); }));
}

// An Animator keeps the state of the connection. Like others, it may get its controller some frames later.
TEST_F(Lobby, ConnectsWhenItsStateMachineHasLoaded) {
  Animator& machine = *Node::Find("VisualFSM net_state_machine")->Get<Animator>();
  const Ref controller = machine.Controller();
  machine.SetController(nullptr);
  NetWorkMgr::Instance()->ConnectedToServer();
  for (int i = 0; i < 20; ++i) RunFrame();
  EXPECT_EQ(QVNetwork::Instance()->ConnectState, EConnectState::ENotConnected);
  machine.SetController(controller);
  ASSERT_TRUE(WaitUntilConnected());
  RunFrame();
  EXPECT_EQ(machine.CurrentState().name, "EConnected");
}

// If the client handled all messages in the frame in which they come, this frame could take long.
TEST_F(Lobby, DeliversOneMessageInEachFrame) {
  Connect();
  // The second piece of the stream completes the first message, and the third piece the other two.
  const std::string stream = EncodeNotice("a") + EncodeNotice("b") + EncodeNotice("c");
  const std::size_t messageSize = stream.size() / 3;
  WriteAndWait(stream.substr(0, 2));
  WriteAndWait(stream.substr(2, messageSize));
  server.Write(stream.substr(2 + messageSize));
  std::size_t delivered = 0;
  ASSERT_TRUE(RunUntil([&] {  // after each frame
    EXPECT_LE(listener->received.size(), delivered + 1);
    return (delivered = listener->received.size()) == 3;
  }));
  EXPECT_THAT(listener->received, ElementsAre("a", "b", "c"));
}

// A host can add messages of its own with AddParsedMsg().
TEST_F(Lobby, DeliversAnAddedMessageLikeOneOfTheServer) {
  struct Records : ProtoController::Handler {
    void handle(const Ref<TarsStruct>& record) override { bytes.push_back(record->Encoded()); }
    std::vector<std::string> bytes;
  };
  const auto records = Make<Records>();
  ProtoController::addRecvHandler(noticeId, records);
  const auto notice = Make<TMsgResSysNotices>(), early = Make<TMsgResSysNotices>();
  notice->sTitle = "own";
  early->sTitle = "too early";
  QVNetwork::Instance()->AddParsedMsg(noticeId, early);  // is dropped, since there is no connection
  Connect();
  QVNetwork::Instance()->AddParsedMsg(noticeId, nullptr);  // does nothing
  QVNetwork::Instance()->AddParsedMsg(noticeId, notice);
  ASSERT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
  for (int i = 0; i < 5; ++i) RunFrame();
  EXPECT_THAT(listener->received, ElementsAre("own"));
  EXPECT_THAT(records->bytes, ElementsAre(notice->Encoded()));
  ProtoController::removeRecvHandler(noticeId);
}

// A host can hold back the messages with LockMsgProcess(), except for those in `unlockList`.
TEST_F(Lobby, DeliversOnlyUnlockedMessagesWhileLocked) {
  Connect();
  QVNetwork& network = *QVNetwork::Instance();
  constexpr int lockedSeconds = 3;
  network.LockMsgProcess(lockedSeconds);
  WriteAndWait(EncodeNotice("a") + EncodeNotice("b"));
  for (int i = 0; i < 5; ++i) RunFrame();
  EXPECT_TRUE(listener->received.empty());
  network.unlockList = {noticeId};
  ASSERT_TRUE(RunUntil([&] { return listener->received.size() == 2; }));
  network.unlockList.clear();
  WriteAndWait(EncodeNotice("c"));
  for (int i = 0; i < 5; ++i) RunFrame();
  EXPECT_EQ(listener->received.size(), 2u);
  RunFrame(lockedSeconds + 1);
  ASSERT_TRUE(RunUntil([&] { return listener->received.size() == 3; }));
}

TEST_F(Lobby, LogsAndDropsMessagesThatCannotBeDecoded) {
  Connect();
  ErrorLog log;
  const std::string withoutContent = LobbyServer::AddLengthPrefix("");
  // The server sends no such message, so the client doesn't know its record.
  const std::string ofUnknownType = LobbyServer::EncodeMessage(E_MSG_ID::E_MSG_ID_REPORT_NEW_PLAYER, std::string());
  const std::string damaged = LobbyServer::EncodeMessage(noticeId, damagedRecord);
  server.Write(errorCode + withoutContent + ofUnknownType + damaged + EncodeNotice("good"));
  ASSERT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
  EXPECT_THAT(log.Take(),
              testing::IsSupersetOf({StartsWith("[ERROR]decodePackages"), StartsWith("MainThreadDecode Exception"),
                                     StartsWith("DecodePackage"), StartsWith("BytesToTarsStruct error")}));
  EXPECT_EQ(server.connectionCount, 1);
}

// After a wrong length, the client can't know where the next message begins.
TEST_F(Lobby, ReconnectsAfterAFrameWithAnImpossibleLength) {
  Connect();
  const std::string tooShort("\0\0\0\x03", 4), tooLong("\x7F\xFF\xFF\xFF");
  for (const auto& length : {tooShort, tooLong}) {
    const int before = server.connectionCount;
    server.Write(length);
    ASSERT_TRUE(RunUntil([&] { return server.connectionCount == before + 1; }));
    ASSERT_TRUE(WaitUntilConnected());
  }
}

TEST_F(Lobby, DeliversTheLastMessageBeforeTheServerCloses) {
  Connect();
  server.Write(EncodeNotice("somebody else plays on this account"));
  server.DisconnectAll();
  ASSERT_TRUE(WaitFor([] { return !NetWorkMgr::IsConnected(); }));  // both happen within one frame
  EXPECT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
}

// The client may have lost its position in the stream. On a new connection, it begins anew.
TEST_F(Lobby, ReconnectsIfNoMessageCanBeDecoded) {
  Connect();
  ErrorLog log;
  std::string messages;
  for (int i = 0; i < 1000; ++i) messages += LobbyServer::EncodeMessage(noticeId, damagedRecord);
  server.Write(messages);
  ASSERT_TRUE(RunUntil([&] { return server.connectionCount == 2; }));
  EXPECT_LT(log.Take().size(), 400u) << "the client gives up after 100 messages, and logs up to 3 errors for each";
}

TEST_F(Lobby, StaysConnectedWhenTheServerSendsManyBroadcastsForNewerClients) {
  Connect();
  ErrorLog log;
  constexpr E_MSG_ID unknownId{77'777};
  std::string messages;
  for (int i = 0; i < 200; ++i) messages += LobbyServer::EncodeMessage(unknownId, std::string(), E_MSG_TYPE_NOTIFY);
  server.Write(messages + EncodeNotice("good"));
  ASSERT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
  EXPECT_EQ(server.connectionCount, 1);
}

TEST_F(Lobby, DeliversMessagesAroundTheServersErrorCodes) {
  Connect();
  server.Write(errorCode + errorCode + EncodeNotice("a") + errorCode);
  ASSERT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
  EXPECT_EQ(server.connectionCount, 1);
  // Each error code counts as a message that can't be decoded. 100 of these in a row end the connection.
  std::string errorCodes;
  for (int i = 0; i < 200; ++i) errorCodes += errorCode;
  server.Write(errorCodes);
  EXPECT_TRUE(RunUntil([&] { return server.connectionCount == 2; }));
}

// If a late attempt succeeded, the client would be connected, and the question would still be open.
TEST_F(Lobby, DoesNotConnectWhileThePlayerIsAsked) {
  const auto isFound = std::make_shared<std::atomic<bool>>(false);  // the lookups' threads may outlive the test
  SocketConnection::Resolve = [isFound](const std::string& host) {
    isFound->wait(false);
    return ResolveHost(host);
  };
  NetWorkMgr::Instance()->ConnectedToServer();
  RunSeconds(30);  // four attempts of 6 s
  ASSERT_TRUE(IsQuestionOpen());
  *isFound = true;
  isFound->notify_all();
  for (int i = 0; i < 100; ++i) {
    RunFrame();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    ASSERT_FALSE(NetWorkMgr::IsConnected());
  }
}

TEST_F(Lobby, CallsTheOtherHandlersIfOneFails) {
  struct Faulty : Object {
    void OnNotice(const Ref<TMsgResSysNotices>&) { throw Failure("no window"); }
  };
  const auto faulty = Make<Faulty>();
  ProtoController::removeRecvHandler(noticeId);
  ProtoController::addRecvCallback(noticeId, faulty.Get(), &Faulty::OnNotice);
  ProtoController::addRecvCallback(noticeId, listener.Get(), &Listener::OnNotice);
  Connect();
  server.Write(EncodeNotice("a") + EncodeNotice("b"));
  ASSERT_TRUE(RunUntil([&] { return listener->received.size() == 2; }));
  EXPECT_THAT(TakeFailures(), ElementsAre("E_MSG_ID_SYS_NOTICES: no window", "E_MSG_ID_SYS_NOTICES: no window"));
}

TEST_F(Lobby, RefusesAHandlerForTheRecordOfAnotherMessage) {
  EXPECT_THROW(ProtoController::addRecvCallback(E_MSG_ID::E_MSG_ID_HELLO, listener.Get(), &Listener::OnNotice),
               Failure);
}

// Requests and their replies. All of them delete mails here, since one type is enough. The rules:
// - A reply doesn't name its request. It belongs to the oldest pending request with the same message id.
// - SendUnlessPending() does nothing while an equal request is pending. SendRequest() always sends.
// - A request ends after 75 s without a reply. Then the client calls Refresh() of its owner, if there is one, to learn
//   what the server has done.
// - If nothing at all comes from the server for 90 s, the client connects again. This also ends all requests.
struct LobbyRequests : Lobby {
  LobbyRequests() {
    sentMails.clear();
    ProtoController::onSend = [](const TarsStruct& record) {
      if (const auto* const request = dynamic_cast<const TMsgReqDelMail*>(&record))
        sentMails.push_back(request->iMailId);
    };
  }
  ~LobbyRequests() override { ProtoController::onSend = nullptr; }

  struct Owner : Object {  // has no Refresh()
    void DeleteMail(int mail, OnRefusal onRefusal = OnRefusal::ShowErrorToPlayer) {
      ProtoController::SendUnlessPending(deleteId, MakeRequest(mail), this, &Owner::OnReply, onRefusal);
    }
    void OnReply(const TMsgReqDelMail& request, const Ref<TMsgResDelMail>& reply) {
      received.push_back(Format("{0}: {1}", request.iMailId,
                                !reply             ? "no reply"
                                : reply->iRet == 0 ? "deleted"
                                                   : Format("error {0}", reply->iRet)));
    }
    void OnUnaskedReply(const Ref<TMsgResDelMail>& reply) {
      received.push_back(Format("{0}: not requested", reply->iMailId));
    }
    std::vector<std::string> received;  // for each reply, the number of the mail and what happened
  };
  static Ref<TMsgReqDelMail> MakeRequest(int mail) {
    const auto request = Make<TMsgReqDelMail>();
    request->iMailId = mail;
    return request;
  }
  static std::string EncodeReply(int code, int mail = 0) {  // the client doesn't need the mail's number
    const auto reply = Make<TMsgResDelMail>();
    reply->iRet = code;
    reply->iMailId = mail;
    return LobbyServer::EncodeMessage(deleteId, *reply);
  }
  void WaitForRequests(std::size_t count) {  // until the server has got so many more
    std::size_t received = 0;
    EXPECT_TRUE(RunUntil([&] { return (received += server.TakeUnhandled().size()) >= count; }));
  }
  bool WaitForReplies(std::size_t count) {
    return RunUntil([&] { return owner->received.size() >= count; });
  }
  static constexpr E_MSG_ID deleteId = E_MSG_ID::E_MSG_ID_DEL_MAIL;
  static inline std::vector<int> sentMails;  // the mails of all requests that the client has sent
  const Ref<Owner> owner = Make<Owner>();
};

TEST_F(LobbyRequests, ShowARefusalToThePlayerUnlessTheirCallbackHandlesIt) {
  Connect();
  owner->DeleteMail(1);
  owner->DeleteMail(2, OnRefusal::CallbackHandlesError);
  const std::string refusal = EncodeReply(E_SVR_RET_MAIL_NOT_READ);
  server.Write(refusal + refusal);
  ASSERT_TRUE(WaitForReplies(2));
  const std::string secondRefused = Format("2: error {0}", int(E_SVR_RET_MAIL_NOT_READ));
  EXPECT_THAT(owner->received, ElementsAre("1: no reply", secondRefused))
      << "the first callback only gets good replies";
  const std::string errorText = ProtoErrorTip::GetErrorText(E_SVR_RET_MAIL_NOT_READ);
  EXPECT_EQ(std::ranges::count(hand.ReadScreen(), errorText), 1);
}

TEST_F(LobbyRequests, EndWithoutAReplyIfTheirReplyIsDamaged) {
  Connect();
  for (const int mail : {1, 2}) owner->DeleteMail(mail);
  server.Write(LobbyServer::EncodeMessage(deleteId, damagedRecord) + EncodeReply(0));
  ASSERT_TRUE(WaitForReplies(2));
  EXPECT_THAT(owner->received, ElementsAre("1: no reply", "2: deleted"));
}

TEST_F(LobbyRequests, LeaveFurtherRepliesToTheHandlersOfNotifications) {
  ProtoController::addRecvCallback(deleteId, owner.Get(), &Owner::OnUnaskedReply);
  Connect();
  owner->DeleteMail(1);
  server.Write(EncodeReply(0, 1) + EncodeReply(0, 9));
  ASSERT_TRUE(WaitForReplies(2));
  EXPECT_THAT(owner->received, ElementsAre("1: deleted", "9: not requested"));
}

TEST_F(LobbyRequests, GetTheLastRepliesOfALostConnection) {
  Connect();
  for (const int mail : {1, 2, 3}) owner->DeleteMail(mail);
  WaitForRequests(3);
  server.Write(EncodeReply(0) + EncodeReply(0));
  server.DisconnectAll();
  ASSERT_TRUE(WaitFor([] { return !NetWorkMgr::IsConnected(); }));
  ASSERT_TRUE(WaitForReplies(3));
  EXPECT_THAT(owner->received, ElementsAre("1: deleted", "2: deleted", "3: no reply"));
  ASSERT_TRUE(WaitUntilConnected());
  owner->DeleteMail(3);  // on the next connection
  WaitForRequests(1);
  server.Write(EncodeReply(0));
  ASSERT_TRUE(WaitForReplies(4));
  EXPECT_EQ(owner->received.back(), "3: deleted");
}

// If an equal request was sent while the first one is pending, a second press of a button would buy something twice.
TEST_F(LobbyRequests, WaitForALateReplyAndAreNotSentTwice) {
  Connect();
  for (int press = 0; press < 2; ++press) {
    owner->DeleteMail(1);
    RunSeconds(35);
  }
  EXPECT_THAT(sentMails, ElementsAre(1));
  server.Write(EncodeReply(0));
  ASSERT_TRUE(WaitForReplies(1));
  EXPECT_THAT(owner->received, ElementsAre("1: deleted"));
}

TEST_F(LobbyRequests, EndAfter75SecondsWithoutAReply) {
  Connect();
  owner->DeleteMail(1);
  RunSeconds(74);
  EXPECT_THAT(owner->received, ElementsAre());
  RunSeconds(2);
  EXPECT_THAT(owner->received, ElementsAre("1: no reply"));
  EXPECT_EQ(server.connectionCount, 1);
}

TEST_F(LobbyRequests, EndWithTheConnectionIfTheServerIsSilent) {
  Connect();
  RunSeconds(60);
  owner->DeleteMail(1);
  RunSeconds(28);
  EXPECT_THAT(owner->received, ElementsAre());
  EXPECT_EQ(server.connectionCount, 1);
  RunSeconds(4);  // after 90 s of silence
  ASSERT_TRUE(RunUntil([&] { return server.connectionCount == 2; }));
  EXPECT_THAT(owner->received, ElementsAre("1: no reply"));
}

TEST_F(LobbyRequests, GetAllRepliesOfASlowServerOnOneConnection) {
  Connect();
  std::vector<std::string> expected;
  for (const int replySeconds : {20, 50, 70, 70}) {
    const int mail = int(expected.size());
    expected.push_back(Format("{0}: deleted", mail));
    owner->DeleteMail(mail);
    RunSeconds(replySeconds);
    server.Write(EncodeReply(0));
    ASSERT_TRUE(WaitForReplies(expected.size()));
  }
  EXPECT_EQ(owner->received, expected);
  EXPECT_EQ(server.connectionCount, 1);
}

// If a request gets no good reply, the owner's list shows whether the server has done what was requested.
TEST_F(LobbyRequests, RefreshTheirOwnerIfNoGoodReplyComes) {
  struct Shop : Object {  // a mail stands for something to buy
    void Refresh() { ProtoController::SendRequest(noticeId, Make<TMsgReqSysNotices>(), this, &Shop::OnList); }
    void Buy(int mail) {
      const int price = mail * 10;  // is passed on to the callback
      ProtoController::SendUnlessPending(deleteId, MakeRequest(mail), this, &Shop::OnBought, price);
    }
    void OnList(const TMsgReqSysNotices&, const Ref<TMsgResSysNotices>& list) {
      received.push_back(list ? list->sTitle : "no list");
    }
    void OnBought(const TMsgReqDelMail&, const Ref<TMsgResDelMail>& reply, int price) {
      received.push_back(Format("{0} {1}", price, reply ? "paid" : "unpaid"));
    }
    std::vector<std::string> received;
  };
  const auto shop = Make<Shop>();
  server.On(noticeId, [](LobbyClient& client, const TMsgReqSysNotices&) {
    const auto list = Make<TMsgResSysNotices>();
    list->sTitle = "list";
    client.SendReply(noticeId, list);
  });
  const auto expectReceived = [&](const auto&... texts) {
    EXPECT_TRUE(RunUntil([&] { return shop->received.size() >= sizeof...(texts); }));
    EXPECT_THAT(std::exchange(shop->received, {}), ElementsAre(texts...));
  };
  Connect();
  shop->Buy(1);
  RunSeconds(76);
  expectReceived("10 unpaid", "list");  // no reply comes for 75 s
  shop->Buy(2);
  server.Write(LobbyServer::EncodeMessage(deleteId, damagedRecord));
  expectReceived("20 unpaid", "list");  // the reply can't be decoded
  shop->Buy(3);
  server.Write(EncodeReply(E_SVR_RET_MAIL_NOT_READ));
  expectReceived("30 unpaid", "list");  // refused: what the player saw may have been out of date
  shop->Buy(4);
  server.Write(EncodeReply(0));
  expectReceived("40 paid");
}

// An exclusive turn is a callback that waits until no request is pending, such as a purchase that has to know the
// player's coins. So a request that stays pending for ever would block it.
TEST_F(LobbyRequests, DoNotBlockOthersAfterALostList) {
  struct Window : Object {
    void Refresh() { ProtoController::SendRequest(noticeId, Make<TMsgReqSysNotices>(), this, &Window::OnList); }
    void OnList(const TMsgReqSysNotices&, const Ref<TMsgResSysNotices>& list) { lists += list ? 1 : 0; }
    int lists = 0;
  };
  const auto window = Make<Window>();
  server.On(noticeId, [](LobbyClient& client, const TMsgReqSysNotices&) {
    client.SendReply(noticeId, Make<TMsgResSysNotices>());
  });
  Connect();
  server.IgnoreNext(noticeId);
  window->Refresh();
  RunSeconds(76);  // the first request ends, and the client calls Refresh() itself
  ASSERT_TRUE(RunUntil([&] { return window->lists == 1; }));
  EXPECT_FALSE(ProtoController::HasPendingRequests());
  bool hasTurn = false;
  ProtoController::RunExclusively([&] { hasTurn = true; });
  ASSERT_TRUE(RunUntil([&] { return hasTurn; }));
  RunSeconds(40);
  EXPECT_EQ(window->lists, 1) << "the list is not requested again";
  window->Refresh();
  ASSERT_TRUE(RunUntil([&] { return window->lists == 2; }));
}

// Hellos change nothing that a turn could depend on. And if a server never replied to them, no button would work.
TEST_F(LobbyRequests, DoNotBlockOthersIfTheyAreHellos) {
  Connect();
  HeartbeatMgr::SendIfConnected();
  bool hasTurn = false;
  ProtoController::RunExclusively([&] { hasTurn = true; });
  RunSeconds(1);
  EXPECT_TRUE(hasTurn);
}

TEST_F(LobbyRequests, WaitForAnExclusiveTurnAndItWaitsForThem) {
  Connect();
  owner->DeleteMail(1);
  ProtoController::RunExclusively([&] { owner->DeleteMail(2), owner->DeleteMail(3); });
  owner->DeleteMail(4);
  RunSeconds(1);
  EXPECT_THAT(sentMails, ElementsAre(1)) << "the turn waits for the reply";
  server.Write(EncodeReply(0));
  ASSERT_TRUE(RunUntil([&] { return sentMails.size() > 1; }));
  EXPECT_THAT(sentMails, ElementsAre(1, 2, 3));
  server.Write(EncodeReply(0));
  ASSERT_TRUE(WaitForReplies(2));
  RunSeconds(1);
  EXPECT_THAT(sentMails, ElementsAre(1, 2, 3)) << "the last request waits for both replies of the turn";
  server.Write(EncodeReply(0));
  ASSERT_TRUE(RunUntil([&] { return sentMails.size() > 3; }));
  EXPECT_THAT(sentMails, ElementsAre(1, 2, 3, 4));
}

// An ordinary turn only keeps its place among the other requests. Nothing waits for replies.
TEST_F(LobbyRequests, AreSentAtOnceIfTheyAreMadeInTurn) {
  Connect();
  owner->DeleteMail(1);
  ProtoController::RunInTurn([&] { owner->DeleteMail(2), owner->DeleteMail(3); });
  owner->DeleteMail(4);
  ASSERT_TRUE(RunUntil([&] { return sentMails.size() == 4; }));
  EXPECT_THAT(sentMails, ElementsAre(1, 2, 3, 4));
  EXPECT_THAT(owner->received, ElementsAre());
}

// Reports get no reply, so they must not count as pending.
TEST_F(LobbyRequests, DoNotWaitForReports) {
  Connect();
  owner->DeleteMail(1);
  ProtoController::SendReport(E_MSG_ID::E_MSG_ID_REPORT_NEW_PLAYER, Make<TMsgReqReportNewPlayer>());
  owner->DeleteMail(2);
  WaitForRequests(3);
  server.Write(EncodeReply(0) + EncodeReply(0));
  ASSERT_TRUE(WaitForReplies(2));
  EXPECT_FALSE(ProtoController::HasPendingRequests());
}

TEST_F(LobbyRequests, GetTheirReplyAfterTheDeviceHasSlept) {
  Connect();
  owner->DeleteMail(1);
  WaitForRequests(1);
  RunFrame(100);  // in 100 s of many frames, the request would have ended, and the connection, too
  server.Write(EncodeReply(0));
  ASSERT_TRUE(WaitForReplies(1));
  EXPECT_THAT(owner->received, ElementsAre("1: deleted"));
}

// The callbacks of requests belong to the windows of the account that has sent them.
TEST_F(LobbyRequests, AreForgottenAfterALogOut) {
  Connect();
  owner->DeleteMail(1);
  NetWorkMgr::Instance()->CloseSocketConnect();
  Connect();
  for (int i = 0; i < 5; ++i) RunFrame();
  EXPECT_THAT(owner->received, ElementsAre());
}

// ConnectedToServer() may be called in each frame.
TEST_F(Lobby, DoesNotBeginASecondAttemptWhileConnecting) {
  const auto connect = [] { NetWorkMgr::Instance()->ConnectedToServer(); };
  connect();
  ProtoController::sendMsg(noticeId, Make<TMsgReqSysNotices>());
  ASSERT_TRUE(RunUntil([&] { return connect(), !server.TakeUnhandled().empty(); }));
  EXPECT_EQ(server.connectionCount, 1);
}

// Without an address, each attempt fails after 6 s. Further calls of ConnectedToServer() must not begin others.
TEST_F(Lobby, MakesOneAttemptInSixSecondsWithoutAnAddress) {
  SocketConnection::Resolve = [](const std::string&) { return std::vector<IpAddress>(); };
  for (int i = 0; i < 4; ++i) {  // 8 s
    NetWorkMgr::Instance()->ConnectedToServer();
    RunSeconds(2);
  }
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler()->ReconnectCount, 1);
}

// After 5 s without a reply, the player is asked whether to try again. The 5 s begin when the client has connected.
TEST_F(Lobby, GivesTheUpdateItsWholeTimeAfterConnecting) {
  const auto mayConnect = std::make_shared<std::atomic<bool>>(false);  // the thread may outlive the test
  SocketConnection::Resolve = [mayConnect](const std::string& host) {
    while (!*mayConnect) SleepBriefly();
    return ResolveHost(host);
  };
  UpdateController::GetModule().startDataTableUpdate();
  RunSeconds(4);
  *mayConnect = true;
  ASSERT_TRUE(WaitUntilConnected());
  RunSeconds(4);
  ASSERT_FALSE(IsQuestionOpen());
  server.Write(LobbyServer::EncodeMessage(E_MSG_ID::E_MSG_ID_RES_DOWNLOAD, *Make<TMsgResResDownload>()));
  EXPECT_TRUE(RunUntil([] { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Login); }));
}

// A host lookup may still be running when its attempt has been given up.
TEST_F(Lobby, IgnoresALateFailureOfAnOldAttempt) {
  struct Lookup {
    std::atomic<int> begun = 0;
    std::atomic<bool> mayFail = false, failed = false;
  };
  const auto first = std::make_shared<Lookup>();  // its thread may outlive the test
  SocketConnection::Resolve = [first](const std::string& host) {
    if (first->begun++ > 0) return ResolveHost(host);
    first->mayFail.wait(false);
    first->failed = true;
    throw SocketFailure(SocketProblem::SocketError, 0, "no such server");
  };
  NetWorkMgr::Instance()->ConnectedToServer();
  ASSERT_TRUE(RunUntil([&] { return first->begun == 1; }));
  RunSeconds(7);  // the attempt ends after 6 s, and the next one begins
  ASSERT_TRUE(WaitUntilConnected());
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler()->ReconnectCount, 1);
  first->mayFail = true;
  first->mayFail.notify_all();
  ASSERT_TRUE(RunUntil([&] { return bool(first->failed); }));
  for (int i = 0; i < 50; ++i) RunFrame(), SleepBriefly();  // the thread reports the failure after this moment
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler()->ReconnectCount, 1);
  server.Write(EncodeNotice("still here"));
  EXPECT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
}

TEST_F(Lobby, ReconnectsAfterNinetySecondsWithoutAMessage) {
  Connect();
  RunSeconds(88);
  EXPECT_EQ(server.connectionCount, 1);
  RunSeconds(4);
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler()->ReconnectCount, 1);
  ASSERT_TRUE(RunUntil([&] { return server.connectionCount == 2; }));
}

// If nothing has come for 6 s, the client asks the device whether it still has a network.
TEST_F(Lobby, ReconnectsSoonAfterTheDeviceHasLostItsNetwork) {
  Connect();
  IsNetworkReachable = [] { return false; };
  RunSeconds(5);
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler()->ReconnectCount, 0);
  RunSeconds(2);
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler()->ReconnectCount, 1);
}

// After the fourth loss in a row, the client asks the player whether to connect again. So no loss may count twice.
TEST_F(Lobby, CountsSilenceAndALostNetworkAsOneLoss) {
  Connect();
  // The client checks the device's network every 6 s, so in each seventh of these frames. In the 98th one, the server
  // has also been silent for 90 s.
  const auto run = [this] { RunFrame(0.932); };
  for (int frame = 0; frame < 92; ++frame) run();
  const int& losses = NetWorkMgr::GetNetStateHandler()->ReconnectCount;
  EXPECT_EQ(losses, 0);
  IsNetworkReachable = [] { return false; };
  while (losses == 0) run();
  EXPECT_EQ(losses, 1);
}

// The player has put his phone away, and goes on with a tablet. If the phone connected again when it wakes up, it would
// throw him out there.
TEST_F(Lobby, ReadsALogOutThatCameWhileTheDeviceSlept) {
  Connect();
  Login_Module::Uin = 77;
  Login_Control::IsLogined = true;
  IsNetworkReachable = [] { return false; };  // a phone that wakes up has no network yet
  RunFrame(100);
  IsNetworkReachable = [] { return true; };
  ASSERT_TRUE(NetWorkMgr::IsConnected());
  const int before = QVNetwork::Instance()->NetworkReceiveFlowCount();  // bytes
  server.Write(LobbyServer::EncodeMessage(E_MSG_ID::E_MSG_ID_PUSH_KICKEDOUT, TMsgPushKickedout(), E_MSG_TYPE_NOTIFY));
  ASSERT_TRUE(WaitFor([&] { return QVNetwork::Instance()->NetworkReceiveFlowCount() > before; }));
  for (int i = 0; i < 5; ++i) RunFrame();
  EXPECT_FALSE(Login_Control::IsLogined);
}

// A phone that changes from Wi-Fi to mobile data has no network for a moment, and can't look up a host.
TEST_F(Lobby, WaitsAMomentForANetworkBeforeEachAttempt) {
  static std::atomic<bool> hasNetwork;
  hasNetwork = true;
  IsNetworkReachable = [] { return hasNetwork.load(); };
  SocketConnection::Resolve = [](const std::string& host) {
    if (!hasNetwork) throw SocketFailure(SocketProblem::SocketError, 0, "no network");
    return ResolveHost(host);
  };
  Connect();
  // Takes the network away for so many seconds. Returns the seconds until the client is connected again, or until it
  // asks the player.
  const auto loseNetworkFor = [&](double seconds) {
    hasNetwork = false;
    server.DisconnectAll();
    EXPECT_TRUE(RunUntil([&] { return !QVNetwork::Instance()->IsConnected(); }));
    const int64_t start = clock.MonotonicNs();
    const auto passed = [&] { return double(clock.MonotonicNs() - start) / 1e9; };
    const auto isSettled = [&] { return IsQuestionOpen() || QVNetwork::Instance()->IsConnected(); };
    EXPECT_TRUE(WaitFor(isSettled, [&] {
      hasNetwork = passed() >= seconds;
      // An attempt takes real time, which doesn't count: the result must not depend on the machine's speed.
      RunFrame(QVNetwork::Instance()->Connection() ? 0 : 0.02);
      SleepBriefly();
    }));
    return passed();
  };
  for (const double seconds : {0.5, 2.5}) {
    EXPECT_NEAR(loseNetworkFor(seconds), seconds, 0.2);
    EXPECT_FALSE(IsQuestionOpen());
    NetWorkMgr::GetNetStateHandler()->Reset();  // replies of the server also begin a new count of errors
  }
  EXPECT_NEAR(loseNetworkFor(60), 3, 0.2) << "three reconnects wait 1 s each";
  EXPECT_TRUE(IsQuestionOpen());
}

// On one machine, a link can't die. So the test asks the system for the time limit of the client's socket.
TEST_F(Lobby, GivesUpALinkThatConfirmsNothingForTenSeconds) {
  Connect();
  const int port = QVNetwork::Instance()->Connection()->LocalPort();
  std::vector<unsigned> timeoutsMs;
  for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
    const int socket = std::stoi(entry.path().filename());
    sockaddr_in own{};
    socklen_t size = sizeof own;
    if (getsockname(socket, reinterpret_cast<sockaddr*>(&own), &size) != 0 || ntohs(own.sin_port) != port) continue;
    size = sizeof(unsigned);
    getsockopt(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &timeoutsMs.emplace_back(), &size);
  }
  EXPECT_THAT(timeoutsMs, ElementsAre(10'000u));
}

TEST_F(Lobby, SendsEverythingBeforeALogOutClosesTheConnection) {
  Connect();
  constexpr int count = 200;
  for (int i = 0; i < count; ++i) ProtoController::sendMsg(noticeId, Make<TMsgReqSysNotices>());
  NetWorkMgr::Instance()->CloseSocketConnect();
  std::size_t received = 0;
  EXPECT_TRUE(RunUntil([&] { return (received += server.TakeUnhandled().size()) == count; }));
}

TEST_F(Lobby, DeliversNothingOfOneAccountToTheNext) {
  Connect();
  server.Write(EncodeNotice("a") + EncodeNotice("b") + EncodeNotice("c"));
  ASSERT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
  NetWorkMgr::Instance()->CloseSocketConnect();
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler(), nullptr) << "nothing reconnects after a log-out";
  for (int i = 0; i < 5; ++i) RunFrame();
  Connect();
  for (int i = 0; i < 5; ++i) RunFrame();
  EXPECT_THAT(listener->received, ElementsAre("a"));
  EXPECT_FALSE(IsQuestionOpen());
}

TEST_F(Lobby, SendsRequestsOfAnyThreadWhenItHasConnected) {
  NetWorkMgr::Instance()->ConnectedToServer();
  ProtoController::sendMsg(noticeId, Make<TMsgReqSysNotices>());
  std::thread([] { ProtoController::sendMsg(noticeId, Make<TMsgReqSysNotices>()); }).join();
  std::size_t received = 0;
  EXPECT_TRUE(RunUntil([&] { return (received += server.TakeUnhandled().size()) == 2; }));
}

TEST_F(Lobby, LeavesNoThreadsOfOldConnectionsBehind) {
  const auto threads = [] {
    return std::distance(std::filesystem::directory_iterator("/proc/self/task"), std::filesystem::directory_iterator());
  };
  const auto before = threads();
  Connect();
  for (int i = 0; i < 10; ++i) {
    NetWorkMgr::Instance()->Reconnect();
    ASSERT_TRUE(RunUntil([&] { return server.connectionCount == i + 2; }));
    ASSERT_TRUE(WaitUntilConnected());
  }
  NetWorkMgr::Instance()->CloseSocketConnect();
  EXPECT_TRUE(RunUntil([&] { return threads() <= before; }));  // some of those may have been ending themselves
}

// All attempts to connect fail here, except for Connect(). After the fourth failure in a row, the player is asked.
TEST_F(Lobby, TriesAllAddressesInTurn) {
  struct Hosts {
    std::mutex lock;
    std::string triedHosts;
  };
  const auto hosts = std::make_shared<Hosts>();  // the threads may outlive the test
  SocketConnection::Resolve = [hosts](const std::string& host) -> std::vector<IpAddress> {
    const std::lock_guard hold(hosts->lock);
    hosts->triedHosts += host == "127.0.0.1" ? "R" : host;  // the real server
    if (host == "127.0.0.1") return ResolveHost(host);
    throw SocketFailure(SocketProblem::SocketError, 0, "no such server");
  };
  // The hosts of all attempts since the last call, up to the question.
  const auto triedUntilAsked = [&] {
    EXPECT_TRUE(RunUntil([&] { return IsQuestionOpen(); }));
    const std::lock_guard hold(hosts->lock);
    return std::exchange(hosts->triedHosts, {});
  };
  // The configured server is "M" at first. The addresses a to d are in a list of further ones.
  const ServerAddress realServer = std::exchange(FrameGameConfig::releaseSvr, {"M", 1});
  IpPollManager::Instance().reset();  // the round of other tests would go on
  NetWorkMgr& network = *NetWorkMgr::Instance();
  network.pollIPList = {{"a", 1}, {"b", 2}, {"c", 3}, {"d", 4}};
  network.ConnectedToServer();
  EXPECT_EQ(triedUntilAsked(), "Mabc");
  hand.Press(okButton);
  EXPECT_EQ(triedUntilAsked(), "dMab");
  network.CloseSocketConnect();
  network.ConnectedToServer();  // for a new login
  EXPECT_EQ(triedUntilAsked(), "McdM");
  network.CloseSocketConnect();
  FrameGameConfig::releaseSvr = realServer;
  Connect();
  server.Write(EncodeNotice("welcome"));  // shows that this address is good
  EXPECT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
  server.Close();
  // The first one was Connect(). The loss is the first failure, so there are only three attempts after it.
  EXPECT_EQ(triedUntilAsked(), "RRab");
}

// The server may have moved, so its name comes first. But a name can't always be looked up.
TEST_F(Lobby, ReconnectsByNameAndThenToTheLastGoodAddress) {
  struct Names {
    std::mutex lock;  // for triedHosts
    std::string triedHosts;
    std::atomic<bool> areKnown = true;
  };
  const auto names = std::make_shared<Names>();  // the threads may outlive the test
  SocketConnection::Resolve = [names](const std::string& host) -> std::vector<IpAddress> {
    const std::lock_guard hold(names->lock);
    names->triedHosts += host == "lobby" ? 'N' : 'A';  // the name, or the address that it had
    if (host == "lobby" && !names->areKnown) throw SocketFailure(SocketProblem::SocketError, 0, "no such server");
    return ResolveHost("127.0.0.1");
  };
  FrameGameConfig::releaseSvr = {"lobby", server.port};
  Connect();
  server.Write(EncodeNotice("welcome"));  // shows that this address is good
  EXPECT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
  names->areKnown = false;
  server.Close();
  EXPECT_TRUE(RunUntil([&] { return IsQuestionOpen(); }));
  const std::lock_guard hold(names->lock);
  // The first one was Connect(). After the loss, there are three attempts: with the third one, the round of these two
  // begins anew.
  EXPECT_EQ(names->triedHosts, "NNAN");
}

// By this, a server recognises clients that are too old.
TEST(MessageEncoder, NamesTheClientsVersion) {
  TCSPackage request;
  request.ReadFrom(MsgEncoder::encodeRequest(TMsgReqEnterGame(), E_MSG_ID::E_MSG_ID_ENTER_GAME));
  EXPECT_EQ(Build::ParseVersionName_IOS(request.iClientVer), Build::versionName);
}

// Without a limit, a server that sends more than the client can handle would use up the device's memory.
TEST(MessageDecoder, FailsIfTheWaitingMessagesAreTooLarge) {
  MsgDecoder decoder;
  const std::string largeFrame = LobbyServer::AddLengthPrefix(std::string(1 << 20, 'x'));  // 1 MiB
  const auto receive = [&](int frames) {
    for (; frames > 0; --frames) decoder.DecoderFromByteArray(largeFrame);
  };
  receive(16);
  EXPECT_THROW(receive(2), Failure);
}

// Even an empty message takes memory.
TEST(MessageDecoder, FailsIfTooManyEmptyMessagesWait) {
  MsgDecoder decoder;
  std::string emptyFrames;
  for (int i = 0; i < 300'000; ++i) emptyFrames += LobbyServer::AddLengthPrefix("");
  EXPECT_THROW(decoder.DecoderFromByteArray(emptyFrames), Failure);
}

// The first attempt goes to the configured server, "main". These are the addresses of the next ones.
TEST(ServerAddresses, GoRoundFromTheLastGoodAddress) {
  const std::vector<IpPort> list{{"a", 1}, {"b", 2}, {"c", 3}};
  IpPollManager addresses;
  addresses.Init("main", 1, list, "");
  std::string order;
  for (int i = 0; i < 4; ++i) order += addresses.GetNextIpPort().ip;
  EXPECT_EQ(order, "abca");
  addresses.SetIpPortConnectSuccess("c", 3);
  EXPECT_EQ(addresses.GetNextIpPort().ip, "c");

  addresses.SetIpPortConnectSuccess("b", 2);
  addresses.Init("main", 1, list, "");  // as for each login
  EXPECT_EQ(addresses.GetNextIpPort().ip, "b") << "the round goes on";
  addresses.reset();
  EXPECT_EQ(addresses.GetNextIpPort().ip, "a");
}

TEST(ServerAddresses, AddAGoodAddressToTheListOnce) {
  const std::vector<IpPort> list{{"a", 1}, {"b", 2}, {"c", 3}};
  IpPollManager addresses;
  addresses.Init("main", 1, list, "");
  for (int i = 0; i < 2; ++i) addresses.SetIpPortConnectSuccess("d", 4);
  EXPECT_EQ(addresses.vecPollIpPortList.size(), 4u);
  EXPECT_EQ(addresses.SearchIpPortIndex({"d", 4}), 3);
  EXPECT_EQ(addresses.SearchIpPortIndex({"d", 5}), -1);
  addresses.Init("main", 1, list, "");
  EXPECT_EQ(addresses.GetNextIpPort().ip, "a") << "the list has no fourth address any more";
}

TEST(ServerAddresses, AreStoredForADay) {
  ManualClock clock{DateTime::Of(2026, 5, 1).ticks};
  Clock::Set(&clock);
  const std::string file = Folders::persistent + "/poll.conf";
  std::filesystem::remove(file);
  IpPollManager addresses;
  addresses.Init("main", 1, {}, file);
  addresses.SaveIpPortToCache({"c", 3});
  IpPollManager next;
  next.Init("main", 1, {}, file);
  EXPECT_EQ(next.GetCacheMatchIpPort().ip, "c");
  EXPECT_EQ(next.vecCachedIpPortList.at(0).saveTime, 1777593600);  // 2026-05-01
  // The file has an address for each type of network. The client doesn't tell them apart, so all are "UNKNOWN".
  ASSERT_TRUE(next.CheckNetWorkTypeHasCacheIpPort("UNKNOWN"));
  EXPECT_EQ(next.CheckNetWorkTypeHasCacheIpPort("UNKNOWN")->port, 3);
  EXPECT_FALSE(next.CheckNetWorkTypeHasCacheIpPort("WIFI"));
  clock.AdvanceNs(86'400'000'000'000);  // a day
  EXPECT_EQ(next.GetCacheMatchIpPort().ip, "");
  Clock::Set(nullptr);
}

}  // namespace
