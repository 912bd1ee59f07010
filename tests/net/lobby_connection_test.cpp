#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <filesystem>
#include <thread>

#include "app/hand.h"
#include "app/lobby/lobby_server.h"
#include "boot/scenes.h"
#include "core/config/frame_game_config.h"
#include "lobby/login/login_module.h"
#include "lobby/services/service_log.h"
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
using testing::UnorderedElementsAre;

namespace {

std::mutex errorLock;  // the threads report, too
std::vector<std::string> errors;
std::vector<std::string> GetErrors() {
  const std::lock_guard hold(errorLock);
  return errors;
}

const std::string damagedRecord("\x0D\x01");
constexpr const char* okButton = "确定";  // "OK"

const std::string errorCode("\xFF\0\0\x01", 4);  // of the server; comes in place of a frame's length

// Runs the whole client from its boot scene on, with its real threads and a test server. Only the clock is a test's.
class Lobby : public testing::Test {
 protected:
  struct Listener : Object, IReconnection {
    void OnNotice(const Ref<TMsgResSysNotices>& notice) { received.push_back(notice->sTitle); }
    void NotifyReplayStart() override { received.push_back("reconnecting"); }
    void NotifyConnectSuc() override { received.push_back("connected"); }
    std::vector<std::string> received;  // the titles of notices, and these two
  };

  Lobby() {
    Clock::Set(&clock);
    Console::sink = [](ConsoleLevel level, const std::string& text) {
      const std::lock_guard hold(errorLock);
      if (level == ConsoleLevel::Error) errors.push_back(text.substr(text.find("]: ") + 3));
    };
    FrameGameConfig::releaseSvr = {"127.0.0.1", server.port};
    LoadSampleGame();
    RegisterScenes();
    BootWithoutLogin([this] { RunFrame(); });
    RunFrame();
    RecordFailures();
    errors.clear();
    ProtoController::addRecvCallback(noticeId, listener.Get(), &Listener::OnNotice);
  }
  ~Lobby() override {
    Engine::Quit();
    ServiceLog::Take();
    Login_Control::IsLogined = false;
    SocketConnection::Resolve = ResolveHost;
    IsNetworkReachable = [] { return true; };
    Console::sink = nullptr;
    Clock::Set(nullptr);
    errors.clear();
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
  bool WaitUntilConnected() {
    return RunUntil(
        [&] { return NetWorkMgr::IsConnected() && QVNetwork::Instance()->ConnectState == EConnectState::EConnected; });
  }
  void Connect() {
    NetWorkMgr::Instance()->ConnectedToServer();
    ASSERT_TRUE(WaitUntilConnected());
    ASSERT_TRUE(RunUntil([&] { return server.connectionCount > 0; }));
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

TEST_F(Lobby, SendsHellosReconnectsThreeTimesAndThenAsksThePlayer) {
  Connect();
  NetWorkMgr::Instance()->RegisterReconnection(listener.Get());
  Login_Module::Uin = 77;
  Login_Control::IsLogined = true;
  HeartbeatMgr::getInstance()->startHeartbeat();
  std::vector<Ref<TCSPackage>> sent;
  const auto nextHello = [&] {
    EXPECT_TRUE(RunUntil([&] { return !(sent = server.TakeUnhandled()).empty(); }));
    const auto hello = Make<TMsgReqHello>();
    if (!sent.empty())
      hello->ReadFrom({reinterpret_cast<const char*>(sent[0]->vecMsgBody.data()), sent[0]->vecMsgBody.size()});
    return hello;
  };
  const auto first = nextHello();
  EXPECT_EQ(sent.size(), 1u);
  EXPECT_EQ(sent[0]->iMsgID, int(E_MSG_ID::E_MSG_ID_HELLO));
  EXPECT_EQ(sent[0]->uUin, 77);
  const auto reply = Make<TMsgResHello>();
  reply->lEchoMS = first->lEchoMS;
  clock.AdvanceNs(250'000'000);                        // 250 ms until the reply
  clock.SetWallClock(DateTime::Of(2031, 1, 1).ticks);  // the player sets the device's clock
  server.Write(LobbyServer::EncodeMessage(E_MSG_ID::E_MSG_ID_HELLO, *reply));
  ASSERT_TRUE(RunUntil([&] { return QVNetwork::Instance()->NetworkReceiveFlowCount() > 0; }));
  RunSeconds(22);  // a hello every 21 s
  const auto second = nextHello();
  EXPECT_EQ(second->iSeq, first->iSeq + 1);
  EXPECT_GE(second->lRtt, 250);
  HeartbeatMgr::getInstance()->stopHeartbeat();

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

TEST_F(Lobby, SendsARequestAfterALossOnTheNextConnection) {
  Connect();
  server.DisconnectAll();
  ASSERT_TRUE(RunUntil([&] { return QVNetwork::Instance()->ConnectState != EConnectState::EConnected; }));
  ProtoController::sendMsg(noticeId, Make<TMsgReqSysNotices>());
  EXPECT_TRUE(RunUntil([&] { return !server.TakeUnhandled().empty(); }));
}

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

TEST_F(Lobby, DeliversOneMessageInEachFrame) {
  Connect();
  // Each message has 24 bytes. So the second piece of the stream completes the first message, and the third piece the
  // other two.
  const std::string stream = EncodeNotice("a") + EncodeNotice("b") + EncodeNotice("c");
  for (const auto& piece : {stream.substr(0, 2), stream.substr(2, 40)}) {
    const int before = QVNetwork::Instance()->NetworkReceiveFlowCount();
    server.Write(piece);
    ASSERT_TRUE(RunUntil([&] { return QVNetwork::Instance()->NetworkReceiveFlowCount() > before; }));
  }
  server.Write(stream.substr(42));
  std::size_t delivered = 0;
  ASSERT_TRUE(RunUntil([&] {  // after each frame
    EXPECT_LE(listener->received.size(), delivered + 1);
    return (delivered = listener->received.size()) == 3;
  }));
  EXPECT_THAT(listener->received, ElementsAre("a", "b", "c"));
}

TEST_F(Lobby, DeliversAnAddedMessageLikeOneOfTheServer) {
  struct Records : ProtoController::Handler {
    void handle(const Ref<TarsStruct>& record) override { bytes.push_back(record->Encoded()); }
    std::vector<std::string> bytes;
  };
  const auto records = Make<Records>();
  ProtoController::addRecvHandler(noticeId, records);
  const auto notice = Make<TMsgResSysNotices>();
  notice->sTitle = "own";
  QVNetwork::Instance()->AddParsedMsg(noticeId, notice);  // there is no connection yet
  Connect();
  QVNetwork::Instance()->AddParsedMsg(noticeId, nullptr);
  QVNetwork::Instance()->AddParsedMsg(noticeId, notice);
  ASSERT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
  for (int i = 0; i < 5; ++i) RunFrame();
  EXPECT_THAT(listener->received, ElementsAre("own"));
  EXPECT_THAT(records->bytes, ElementsAre(notice->Encoded()));
  ProtoController::removeRecvHandler(noticeId);
}

TEST_F(Lobby, DeliversOnlyUnlockedMessagesWhileLocked) {
  Connect();
  QVNetwork& network = *QVNetwork::Instance();
  network.LockMsgProcess(3);  // for 3 s
  server.Write(EncodeNotice("a") + EncodeNotice("b"));
  ASSERT_TRUE(RunUntil([&] { return network.NetworkReceiveFlowCount() > 0; }));
  for (int i = 0; i < 5; ++i) RunFrame();
  EXPECT_TRUE(listener->received.empty());
  network.unlockList = {noticeId};
  ASSERT_TRUE(RunUntil([&] { return listener->received.size() == 2; }));
  network.unlockList.clear();
  server.Write(EncodeNotice("c"));
  for (int i = 0; i < 5; ++i) RunFrame();
  EXPECT_EQ(listener->received.size(), 2u);
  RunFrame(4);  // the time of the lock is over
  ASSERT_TRUE(RunUntil([&] { return listener->received.size() == 3; }));
}

TEST_F(Lobby, DropsDamagedMessagesAndClosesADamagedStream) {
  Connect();
  server.Write(LobbyServer::AddLengthPrefix("") + errorCode);
  // Neither is an envelope that can be decoded. The error code itself is logged, too.
  ASSERT_TRUE(RunUntil([&] { return GetErrors().size() == 3; }));
  const std::string withoutRecord = LobbyServer::EncodeMessage(E_MSG_ID::E_MSG_ID_REPORT_NEW_PLAYER, std::string());
  server.Write(LobbyServer::EncodeMessage(noticeId, damagedRecord) + withoutRecord + EncodeNotice("good"));
  ASSERT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
  EXPECT_THAT(GetErrors(), testing::Contains(testing::StartsWith("BytesToTarsStruct error")));
  EXPECT_EQ(server.connectionCount, 1);
  const std::string tooShort("\0\0\0\x03", 4), tooLong("\x7F\xFF\xFF\xFF");  // lengths of frames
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
  while (NetWorkMgr::IsConnected()) std::this_thread::yield();  // both happen within one frame
  EXPECT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
}

TEST_F(Lobby, ReconnectsIfNoMessageCanBeDecoded) {
  Connect();
  constexpr E_MSG_ID unknownId{77'777};
  std::string messages;
  for (int i = 0; i < 1000; ++i) messages += LobbyServer::EncodeMessage(unknownId, std::string());
  server.Write(messages);
  ASSERT_TRUE(RunUntil([&] { return server.connectionCount == 2; }));
  EXPECT_LT(GetErrors().size(), 400u) << "the client gives up after 100 messages, and logs up to 3 errors for each";
}

TEST_F(Lobby, DeliversMessagesAroundTheServersErrorCodes) {
  Connect();
  server.Write(errorCode + errorCode + EncodeNotice("a") + errorCode);
  ASSERT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
  std::string errorCodes;
  for (int i = 0; i < 200; ++i) errorCodes += errorCode;
  server.Write(errorCodes);
  EXPECT_TRUE(RunUntil([&] { return server.connectionCount == 2; })) << "so many in a row end the connection";
}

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
  EXPECT_THROW(ProtoController::addRecvCallback(E_MSG_ID::E_MSG_ID_HELLO, faulty.Get(), &Faulty::OnNotice), Failure);
}

// A request is overdue after 15 s. If the server replies to nothing for 30 s, the client connects again.
struct LobbyRequests : Lobby {
  struct Owner : Object {
    void SendRequest(int mail, OnRefusal onRefusal = OnRefusal::ShowErrorToPlayer) {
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
  static std::string EncodeReply(int code, int mail = 0) {
    const auto reply = Make<TMsgResDelMail>();
    reply->iRet = code;
    reply->iMailId = mail;
    return LobbyServer::EncodeMessage(deleteId, *reply);
  }
  void ReplyToHeartbeats() {
    server.On(E_MSG_ID::E_MSG_ID_HELLO, [](LobbyClient& client, const TMsgReqHello&) {
      client.SendReply(E_MSG_ID::E_MSG_ID_HELLO, Make<TMsgResHello>());
    });
  }
  // Waits until the server has got so many requests. Returns how many it has got.
  std::size_t WaitForRequests(std::size_t count) {
    std::size_t received = 0;
    EXPECT_TRUE(RunUntil([&] { return (received += server.TakeUnhandled().size()) >= count; }));
    return received;
  }
  bool WaitForReplies(std::size_t count) {
    return RunUntil([&] { return owner->received.size() >= count; });
  }
  static constexpr E_MSG_ID deleteId = E_MSG_ID::E_MSG_ID_DEL_MAIL;
  const Ref<Owner> owner = Make<Owner>();
};

TEST_F(LobbyRequests, PassesARequestWithItsReplyAndShowsARefusal) {
  ProtoController::addRecvCallback(deleteId, owner.Get(), &Owner::OnUnaskedReply);
  ReplyToHeartbeats();
  Connect();
  for (const int mail : {1, 2, 1}) owner->SendRequest(mail);  // the player presses the button of the first mail twice
  owner->SendRequest(3, OnRefusal::CallbackHandlesError);
  owner->SendRequest(4);
  EXPECT_EQ(WaitForRequests(4), 4u);
  const std::string refusal = EncodeReply(E_SVR_RET_MAIL_NOT_READ);
  const std::string damagedReply = LobbyServer::EncodeMessage(deleteId, damagedRecord);
  server.Write(EncodeReply(0) + refusal + refusal + damagedReply + EncodeReply(0, 9));
  ASSERT_TRUE(WaitForReplies(5));
  const std::string refused = Format("3: error {0}", int(E_SVR_RET_MAIL_NOT_READ));
  EXPECT_THAT(owner->received,
              UnorderedElementsAre("1: deleted", "2: no reply", refused, "4: no reply", "9: not requested"));
  const std::string errorText = ProtoErrorTip::GetErrorText(E_SVR_RET_MAIL_NOT_READ);
  EXPECT_EQ(std::ranges::count(hand.ReadScreen(), errorText), 1) << "only for the second mail";
}

TEST_F(LobbyRequests, DeliversTheLastRepliesOfALostConnection) {
  Connect();
  for (const int mail : {1, 2, 3}) owner->SendRequest(mail);
  EXPECT_EQ(WaitForRequests(3), 3u);
  server.Write(EncodeReply(0) + EncodeReply(0));
  server.DisconnectAll();
  while (NetWorkMgr::IsConnected()) std::this_thread::yield();
  ASSERT_TRUE(WaitForReplies(3));
  EXPECT_THAT(owner->received, ElementsAre("1: deleted", "2: deleted", "3: no reply"));
  ASSERT_TRUE(WaitUntilConnected());
  owner->SendRequest(3);  // on the next connection
  WaitForRequests(1);
  server.Write(EncodeReply(0));
  ASSERT_TRUE(WaitForReplies(4));
  EXPECT_EQ(owner->received.back(), "3: deleted");
}

// Otherwise, a second press of the button would buy something twice.
TEST_F(LobbyRequests, WaitForALateReplyAndAreNotSentTwice) {
  Connect();
  for (int press = 0; press < 2; ++press) {
    owner->SendRequest(1);
    RunSeconds(10);
  }
  server.Write(EncodeReply(0));
  ASSERT_TRUE(WaitForReplies(1));
  EXPECT_THAT(owner->received, ElementsAre("1: deleted"));
}

TEST_F(LobbyRequests, EndWithTheReplyToTheNextHelloIfTheirOwnIsLost) {
  ReplyToHeartbeats();
  Connect();
  owner->SendRequest(1);
  RunSeconds(14);
  EXPECT_THAT(owner->received, ElementsAre());
  RunSeconds(2);  // after 15 s, a hello is sent
  ASSERT_TRUE(WaitForReplies(1));
  EXPECT_THAT(owner->received, ElementsAre("1: no reply"));
  EXPECT_EQ(server.connectionCount, 1);
}

TEST_F(LobbyRequests, CauseAReconnectIfTheServerNeverReplies) {
  Connect();
  owner->SendRequest(1);
  RunSeconds(28);
  EXPECT_EQ(server.connectionCount, 1);
  RunSeconds(3);
  ASSERT_TRUE(RunUntil([&] { return server.connectionCount == 2; }));
  EXPECT_THAT(owner->received, ElementsAre("1: no reply"));
}

// If a request gets no good reply, the owner's list shows whether the server has done what was requested.
TEST_F(LobbyRequests, RefreshTheirOwnerIfNoGoodReplyComes) {
  struct Shop : Object {
    void Refresh() { ProtoController::SendRequest(noticeId, Make<TMsgReqSysNotices>(), this, &Shop::OnList); }
    void Buy(int mail) {
      ProtoController::SendUnlessPending(deleteId, MakeRequest(mail), this, &Shop::OnBought, mail * 10);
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
  RunSeconds(16);
  expectReceived("10 unpaid", "list");  // no reply comes for 15 s
  shop->Buy(2);
  WaitForRequests(1);
  server.Write(LobbyServer::EncodeMessage(deleteId, damagedRecord));
  expectReceived("20 unpaid", "list");  // the reply can't be decoded
  shop->Buy(3);
  server.Write(EncodeReply(E_SVR_RET_MAIL_NOT_READ));
  expectReceived("30 unpaid", "list");  // refused: what the player saw may have been out of date
  shop->Buy(4);
  server.Write(EncodeReply(0));
  expectReceived("40 paid");
}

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
  RunSeconds(16);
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

TEST_F(LobbyRequests, DoNotBlockOthersAfterTwoLostHellos) {
  Connect();
  for (int i = 0; i < 2; ++i) {
    HeartbeatMgr::SendIfConnected();
    WaitForRequests(1);  // without a reply
  }
  ReplyToHeartbeats();
  RunSeconds(16);
  bool hasTurn = false;
  ProtoController::RunExclusively([&] { hasTurn = true; });
  const int64_t end = clock.MonotonicNs() + 10'000'000'000;  // 10 s: before the next hello
  EXPECT_TRUE(RunUntil([&] { return hasTurn || clock.MonotonicNs() > end; }) && hasTurn);
}

TEST_F(LobbyRequests, WaitForAnExclusiveTurnAndItWaitsForThem) {
  Connect();
  std::vector<int> sentMails;
  const auto waitForMails = [&](std::size_t count) {  // until the server has got requests for so many
    EXPECT_TRUE(RunUntil([&] {
      for (const auto& package : server.TakeUnhandled()) {
        const auto request = Make<TMsgReqDelMail>();
        request->ReadFrom({reinterpret_cast<const char*>(package->vecMsgBody.data()), package->vecMsgBody.size()});
        sentMails.push_back(request->iMailId);
      }
      return sentMails.size() >= count;
    }));
    return sentMails;
  };
  owner->SendRequest(1);
  ProtoController::RunExclusively([&] { owner->SendRequest(2), owner->SendRequest(3); });
  owner->SendRequest(4);
  RunSeconds(1);
  EXPECT_THAT(waitForMails(1), ElementsAre(1)) << "the turn waits for the reply";
  server.Write(EncodeReply(0));
  EXPECT_THAT(waitForMails(3), ElementsAre(1, 2, 3));
  server.Write(EncodeReply(0));
  RunSeconds(1);
  EXPECT_THAT(waitForMails(3), ElementsAre(1, 2, 3)) << "the last request waits for both replies of the turn";
  server.Write(EncodeReply(0));
  EXPECT_THAT(waitForMails(4), ElementsAre(1, 2, 3, 4));
}

TEST_F(LobbyRequests, DoNotWaitForReports) {
  Connect();
  owner->SendRequest(1);
  ProtoController::SendReport(E_MSG_ID::E_MSG_ID_REPORT_NEW_PLAYER, Make<TMsgReqReportNewPlayer>());
  owner->SendRequest(2);
  EXPECT_EQ(WaitForRequests(3), 3u);
  server.Write(EncodeReply(0) + EncodeReply(0));
  ASSERT_TRUE(WaitForReplies(2));
  EXPECT_FALSE(ProtoController::HasPendingRequests());
}

TEST_F(LobbyRequests, GetTheirReplyAfterTheDeviceHasSlept) {
  Connect();
  owner->SendRequest(1);
  WaitForRequests(1);
  RunFrame(60);  // a single frame of 60 s
  server.Write(EncodeReply(0));
  ASSERT_TRUE(WaitForReplies(1));
  EXPECT_THAT(owner->received, ElementsAre("1: deleted"));
}

TEST_F(LobbyRequests, AreForgottenAfterALogOut) {
  Connect();
  owner->SendRequest(1);
  NetWorkMgr::Instance()->CloseSocketConnect();
  Connect();
  ASSERT_TRUE(RunUntil([&] { return server.connectionCount == 2; }));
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

  SocketConnection::Resolve = [](const std::string&) { return std::vector<IpAddress>(); };  // there is no such host
  NetWorkMgr::Instance()->CloseSocketConnect();
  for (int i = 0; i < 4; ++i) connect(), RunSeconds(2);
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler()->ReconnectCount, 1) << "within 8 s, one attempt of 6 s has failed";
}

// After 5 s without a reply, the player is asked whether to try again. These begin anew when the client has connected.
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
  RunSeconds(7);  // the time for connecting is over, and it tries again
  ASSERT_TRUE(WaitUntilConnected());
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler()->ReconnectCount, 1);
  first->mayFail = true;
  first->mayFail.notify_all();
  ASSERT_TRUE(RunUntil([&] { return bool(first->failed); }));
  for (int i = 0; i < 20; ++i) RunFrame();
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler()->ReconnectCount, 1);
  server.Write(EncodeNotice("still here"));
  EXPECT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
}

TEST_F(Lobby, NoticesSilenceAndALostNetwork) {
  Connect();
  RunSeconds(88);  // after 90 s without a message, the client connects again
  EXPECT_EQ(server.connectionCount, 1);
  RunSeconds(4);
  ASSERT_TRUE(RunUntil([&] { return server.connectionCount == 2; }));
  ASSERT_TRUE(WaitUntilConnected());
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler()->ReconnectCount, 1);
  IsNetworkReachable = [] { return false; };
  RunSeconds(7);
  const int before = NetWorkMgr::GetNetStateHandler()->ReconnectCount;
  EXPECT_GE(before, 2);
  ASSERT_TRUE(WaitUntilConnected());
  RunFrame(100);  // a device that has slept finds both, and it is one loss
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler()->ReconnectCount, before + 1);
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
      RunFrame(QVNetwork::Instance()->Connection() ? 0 : 0.02);  // an attempt takes real time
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
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler(), nullptr);
  for (int i = 0; i < 5; ++i) RunFrame();
  Connect();
  ASSERT_TRUE(RunUntil([&] { return server.connectionCount == 2; }));
  for (int i = 0; i < 5; ++i) RunFrame();
  EXPECT_THAT(listener->received, ElementsAre("a"));
  EXPECT_FALSE(IsQuestionOpen());
}

TEST_F(Lobby, SendsQueuedRequestsAndLeavesNoThreadBehind) {
  const auto threads = [] {
    return std::distance(std::filesystem::directory_iterator("/proc/self/task"), std::filesystem::directory_iterator());
  };
  const auto before = threads();
  NetWorkMgr::Instance()->ConnectedToServer();
  ProtoController::sendMsg(noticeId, Make<TMsgReqSysNotices>());
  std::thread([] { ProtoController::sendMsg(noticeId, Make<TMsgReqSysNotices>()); }).join();
  std::vector<Ref<TCSPackage>> sent;
  ASSERT_TRUE(RunUntil([&] {
    for (auto& package : server.TakeUnhandled()) sent.push_back(package);
    return sent.size() == 2;
  }));
  for (int i = 0; i < 20; ++i) {
    NetWorkMgr::Instance()->Reconnect();
    ASSERT_TRUE(RunUntil([&] { return server.connectionCount == i + 2; }));
    ASSERT_TRUE(WaitUntilConnected());
  }
  NetWorkMgr::Instance()->CloseSocketConnect();
  EXPECT_TRUE(RunUntil([&] { return threads() <= before; }));  // some of those may have been ending themselves
}

TEST_F(Lobby, TriesAllAddressesInTurn) {
  struct Hosts {
    std::mutex lock;
    std::string triedHosts;
  };
  const auto hosts = std::make_shared<Hosts>();  // the threads may outlive the test
  SocketConnection::Resolve = [hosts](const std::string& host) -> std::vector<IpAddress> {
    const std::lock_guard hold(hosts->lock);
    hosts->triedHosts += host == "127.0.0.1" ? "M" : host;
    if (host == "127.0.0.1") return ResolveHost(host);
    throw SocketFailure(SocketProblem::SocketError, 0, "no such server");
  };
  // The hosts of the attempts until the player is asked. There are four. "M" is the configured server.
  const auto triedUntilAsked = [&] {
    EXPECT_TRUE(RunUntil([&] { return IsQuestionOpen(); }));
    const std::lock_guard hold(hosts->lock);
    return std::exchange(hosts->triedHosts, {});
  };
  const ServerAddress configured = std::exchange(FrameGameConfig::releaseSvr, {"M", 1});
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
  FrameGameConfig::releaseSvr = configured;
  Connect();
  server.Write(EncodeNotice("welcome"));
  EXPECT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
  server.Close();
  EXPECT_EQ(triedUntilAsked(), "MMab");  // the first one was Connect(), and the others come after the loss
}

// The server may have moved, and names can't always be looked up.
TEST_F(Lobby, ReconnectsByNameAndThenToTheLastGoodAddress) {
  struct Names {
    std::mutex lock;
    std::string triedHosts;
    bool areKnown = true;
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
  server.Write(EncodeNotice("welcome"));
  EXPECT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
  names->areKnown = false;
  server.Close();
  EXPECT_TRUE(RunUntil([&] { return IsQuestionOpen(); }));
  const std::lock_guard hold(names->lock);
  EXPECT_EQ(names->triedHosts, "NNAN");  // the first one was Connect(), and the others come after the loss
}

TEST(MessageDecoder, FailsIfTooManyMessagesWait) {
  MsgDecoder decoder;
  const std::string largeFrame = LobbyServer::AddLengthPrefix(std::string(1 << 20, 'x'));  // 1 MiB
  const auto receive = [&](int frames) {
    for (; frames > 0; --frames) decoder.DecoderFromByteArray(largeFrame);
  };
  receive(16);
  EXPECT_THROW(receive(2), Failure);

  MsgDecoder other;  // empty messages take memory, too
  std::string emptyFrames;
  for (int i = 0; i < 300'000; ++i) emptyFrames += LobbyServer::AddLengthPrefix("");
  EXPECT_THROW(other.DecoderFromByteArray(emptyFrames), Failure);
}

TEST(ServerAddresses, GoRoundFromTheLastGoodAddress) {
  ManualClock clock{DateTime::Of(2026, 5, 1).ticks};
  Clock::Set(&clock);
  const std::string file = Folders::persistent + "/poll.conf";
  std::filesystem::remove(file);
  IpPollManager addresses;
  addresses.Init("main", 1, {{"a", 1}, {"b", 2}, {"c", 3}}, file);
  std::string order;
  for (int i = 0; i < 4; ++i) order += addresses.GetNextIpPort().ip;
  EXPECT_EQ(order, "abca");
  addresses.SetIpPortConnectSuccess("c", 3);
  EXPECT_EQ(addresses.GetNextIpPort().ip, "c");
  addresses.SetIpPortConnectSuccess("d", 4);
  EXPECT_EQ(addresses.vecPollIpPortList.size(), 4u);
  EXPECT_EQ(addresses.SearchIpPortIndex({"d", 4}), 3);
  EXPECT_EQ(addresses.SearchIpPortIndex({"d", 5}), -1);
  addresses.SetIpPortConnectSuccess("d", 4);
  addresses.Init("main", 1, {{"a", 1}, {"b", 2}, {"c", 3}}, file);  // the round goes on, without "d"
  EXPECT_EQ(addresses.GetNextIpPort().ip, "a");
  addresses.reset();
  EXPECT_EQ(addresses.GetNextIpPort().ip, "a");

  addresses.SaveIpPortToCache({"c", 3});
  IpPollManager next;
  next.Init("main", 1, {}, file);
  EXPECT_EQ(next.GetCacheMatchIpPort().ip, "c");
  EXPECT_EQ(next.vecCachedIpPortList.at(0).saveTime, 1777593600);  // 2026-05-01
  ASSERT_TRUE(next.CheckNetWorkTypeHasCacheIpPort("UNKNOWN"));
  EXPECT_EQ(next.CheckNetWorkTypeHasCacheIpPort("UNKNOWN")->port, 3);
  EXPECT_FALSE(next.CheckNetWorkTypeHasCacheIpPort("WIFI"));
  clock.AdvanceNs(86'400'000'000'000);  // a day
  EXPECT_EQ(next.GetCacheMatchIpPort().ip, "");
  Clock::Set(nullptr);
}

}  // namespace
