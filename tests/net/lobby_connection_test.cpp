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

// Runs the whole client from its boot scene on, with its real threads and a test server. Only the clock is a test's.
class Lobby : public testing::Test {
 protected:
  struct Listener : Object, IReconnection {
    void OnNotice(const Ref<TMsgResSysNotices>& notice) { received.push_back(notice->sTitle); }
    void NotifyReplayStart() override { received.push_back("again"); }
    void NotifyConnectSuc() override { received.push_back("back"); }
    std::vector<std::string> received;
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
  // Draws frames until the condition is true. The client's threads need real time for their work.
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
  const auto echo = Make<TMsgResHello>();
  echo->lEchoMS = first->lEchoMS;
  clock.AdvanceNs(250'000'000);
  clock.SetWallClock(DateTime::Of(2031, 1, 1).ticks);  // the player sets the device's clock
  server.Write(LobbyServer::EncodeMessage(E_MSG_ID::E_MSG_ID_HELLO, *echo));
  ASSERT_TRUE(RunUntil([&] { return QVNetwork::Instance()->NetworkReceiveFlowCount() > 0; }));
  RunSeconds(22);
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
  EXPECT_THAT(listener->received, ElementsAre("again", "back", "again", "back", "again", "back"));
  hand.Press("确定");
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
  const std::string stream = EncodeNotice("a") + EncodeNotice("b") + EncodeNotice("c");
  for (const auto& [from, size] : {std::pair(0, 2), {2, 40}, {42, 10000}}) {  // the last one brings three to an end
    const int before = QVNetwork::Instance()->NetworkReceiveFlowCount();
    server.Write(std::string_view(stream).substr(std::size_t(from), std::size_t(size)));
    if (from == 42) break;
    ASSERT_TRUE(RunUntil([&] { return QVNetwork::Instance()->NetworkReceiveFlowCount() > before; }));
  }
  std::size_t heard = 0;
  ASSERT_TRUE(RunUntil([&] {  // after each frame
    EXPECT_LE(listener->received.size(), heard + 1);
    return (heard = listener->received.size()) == 3;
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
  network.LockMsgProcess(3);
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
  const auto code = [](E_MSG_ID id) { return LobbyServer::EncodeMessage(id, std::string()); };
  server.Write(LobbyServer::AddLengthPrefix("") + std::string("\xFF\0\0\x01", 4));  // no envelope; an error code
  ASSERT_TRUE(
      RunUntil([&] { return GetErrors().size() == 3; }));  // neither can be decoded, and the error code is logged, too
  server.Write(LobbyServer::EncodeMessage(noticeId, "\x0D\x01") + code(E_MSG_ID::E_MSG_ID_REPORT_NEW_PLAYER) +
               EncodeNotice("good"));
  ASSERT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
  EXPECT_THAT(GetErrors(), testing::Contains(testing::StartsWith("BytesToTarsStruct error")));
  EXPECT_EQ(server.connectionCount, 1);
  for (const std::string_view length : {std::string_view("\0\0\0\x03", 4), std::string_view("\x7F\xFF\xFF\xFF", 4)}) {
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
  std::string nonsense;
  for (int i = 0; i < 1000; ++i) nonsense += LobbyServer::EncodeMessage(E_MSG_ID(77'777), std::string());
  server.Write(nonsense);
  ASSERT_TRUE(RunUntil([&] { return server.connectionCount == 2; }));
  EXPECT_LT(GetErrors().size(), 400u);

  MsgDecoder unread;
  const std::string frame = LobbyServer::AddLengthPrefix(std::string(1 << 20, 'x'));
  const auto receive = [&](int frames) {
    for (; frames > 0; --frames) unread.DecoderFromByteArray(frame);
  };
  receive(16);
  EXPECT_THROW(receive(2), Failure);

  MsgDecoder empty;  // also little ones take room
  const std::string little = LobbyServer::AddLengthPrefix("");
  std::string many;
  for (int i = 0; i < 300'000; ++i) many += little;
  EXPECT_THROW(empty.DecoderFromByteArray(many), Failure);
}

TEST_F(Lobby, DeliversMessagesAroundTheServersErrorCodes) {
  Connect();
  const std::string code("\xFF\0\0\x01", 4);  // comes in place of a length
  server.Write(code + code + EncodeNotice("a") + code);
  ASSERT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
  std::string codes;
  for (int i = 0; i < 200; ++i) codes += code;
  server.Write(codes);
  EXPECT_TRUE(RunUntil([&] { return server.connectionCount == 2; }));
}

TEST_F(Lobby, DoesNotConnectWhileThePlayerIsAsked) {
  const auto found = std::make_shared<std::atomic<bool>>(false);  // their threads may outlive the test
  SocketConnection::Resolve = [found](const std::string& host) {
    found->wait(false);
    return ResolveHost(host);
  };
  NetWorkMgr::Instance()->ConnectedToServer();
  RunSeconds(30);
  ASSERT_TRUE(IsQuestionOpen());
  *found = true;
  found->notify_all();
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
    void SendRequest(int mail, OnRefusal onRefusal = OnRefusal::ShowError) {
      ProtoController::SendUnlessPending(deleteId, MakeRequest(mail), this, &Owner::OnReply, onRefusal);
    }
    void OnReply(const TMsgReqDelMail& request, const Ref<TMsgResDelMail>& answer) {
      received.push_back(Format("{0} {1}", request.iMailId, answer ? std::to_string(answer->iRet) : "none"));
    }
    void OnUnaskedReply(const Ref<TMsgResDelMail>& answer) {
      received.push_back(Format("{0} unasked", answer->iMailId));
    }
    std::vector<std::string> received;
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
  for (const int mail : {1, 2, 1}) owner->SendRequest(mail);  // pressed twice
  owner->SendRequest(3, OnRefusal::PassReply);
  owner->SendRequest(4);
  std::size_t sent = 0;
  ASSERT_TRUE(RunUntil([&] { return (sent += server.TakeUnhandled().size()) == 4; }));
  server.Write(EncodeReply(0) + EncodeReply(E_SVR_RET_MAIL_NOT_READ) + EncodeReply(E_SVR_RET_MAIL_NOT_READ) +
               LobbyServer::EncodeMessage(deleteId, "\x0D\x01") + EncodeReply(0, 9));
  ASSERT_TRUE(WaitForReplies(5));
  EXPECT_THAT(owner->received, UnorderedElementsAre("1 0", "2 none", Format("3 {0}", int(E_SVR_RET_MAIL_NOT_READ)),
                                                    "4 none", "9 unasked"));
  const std::string told = ProtoErrorTip::GetErrorText(E_SVR_RET_MAIL_NOT_READ);
  EXPECT_EQ(std::ranges::count(hand.ReadScreen(), told), 1);
}

TEST_F(LobbyRequests, DeliversTheLastRepliesOfALostConnection) {
  Connect();
  for (const int mail : {1, 2, 3}) owner->SendRequest(mail);
  std::size_t sent = 0;
  ASSERT_TRUE(RunUntil([&] { return (sent += server.TakeUnhandled().size()) == 3; }));
  server.Write(EncodeReply(0) + EncodeReply(0));
  server.DisconnectAll();
  while (NetWorkMgr::IsConnected()) std::this_thread::yield();
  ASSERT_TRUE(WaitForReplies(3));
  EXPECT_THAT(owner->received, ElementsAre("1 0", "2 0", "3 none"));
  ASSERT_TRUE(WaitUntilConnected());
  owner->SendRequest(3);  // the next one belongs to the next connection
  ASSERT_TRUE(RunUntil([&] { return !server.TakeUnhandled().empty(); }));
  server.Write(EncodeReply(0));
  ASSERT_TRUE(WaitForReplies(4));
  EXPECT_EQ(owner->received.back(), "3 0");
}

// Otherwise, a second press of the button would buy something twice.
TEST_F(LobbyRequests, WaitForALateReplyAndAreNotSentTwice) {
  Connect();
  for (const int seconds : {10, 10}) {
    owner->SendRequest(1);
    RunSeconds(seconds);
  }
  server.Write(EncodeReply(0));
  ASSERT_TRUE(WaitForReplies(1));
  EXPECT_THAT(owner->received, ElementsAre("1 0"));
}

TEST_F(LobbyRequests, EndWithTheReplyToTheNextHelloIfTheirOwnIsLost) {
  ReplyToHeartbeats();
  Connect();
  owner->SendRequest(1);
  RunSeconds(14);
  EXPECT_THAT(owner->received, ElementsAre());
  RunSeconds(2);
  ASSERT_TRUE(WaitForReplies(1));
  EXPECT_THAT(owner->received, ElementsAre("1 none"));
  EXPECT_EQ(server.connectionCount, 1);
}

TEST_F(LobbyRequests, CauseAReconnectIfTheServerNeverReplies) {
  Connect();
  owner->SendRequest(1);
  RunSeconds(28);
  EXPECT_EQ(server.connectionCount, 1);
  RunSeconds(3);
  ASSERT_TRUE(RunUntil([&] { return server.connectionCount == 2; }));
  EXPECT_THAT(owner->received, ElementsAre("1 none"));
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
    void OnBought(const TMsgReqDelMail&, const Ref<TMsgResDelMail>& answer, int price) {
      received.push_back(Format("{0} {1}", price, answer ? "paid" : "none"));
    }
    std::vector<std::string> received;
  };
  const auto shop = Make<Shop>();
  server.On(noticeId, [](LobbyClient& client, const TMsgReqSysNotices&) {
    const auto list = Make<TMsgResSysNotices>();
    list->sTitle = "list";
    client.SendReply(noticeId, list);
  });
  const auto hears = [&](const auto&... words) {
    EXPECT_TRUE(RunUntil([&] { return shop->received.size() >= sizeof...(words); }));
    EXPECT_THAT(std::exchange(shop->received, {}), ElementsAre(words...));
  };
  Connect();
  shop->Buy(1);
  RunSeconds(16);
  hears("10 none", "list");  // never answered
  shop->Buy(2);
  ASSERT_TRUE(RunUntil([&] { return !server.TakeUnhandled().empty(); }));
  server.Write(LobbyServer::EncodeMessage(deleteId, "\x0D\x01"));
  hears("20 none", "list");  // the reply can't be decoded
  shop->Buy(3);
  server.Write(EncodeReply(E_SVR_RET_MAIL_NOT_READ));
  hears("30 none", "list");  // refused: he has seen something wrong
  shop->Buy(4);
  server.Write(EncodeReply(0));
  hears("40 paid");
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
  bool isAlone = false;
  ProtoController::RunExclusively([&] { isAlone = true; });
  ASSERT_TRUE(RunUntil([&] { return isAlone; }));
  RunSeconds(40);
  EXPECT_EQ(window->lists, 1);  // it is not asked for again
  window->Refresh();
  ASSERT_TRUE(RunUntil([&] { return window->lists == 2; }));
}

TEST_F(LobbyRequests, DoNotBlockOthersAfterTwoLostHellos) {
  Connect();
  for (int i = 0; i < 2; ++i) {
    HeartbeatMgr::SendIfConnected();
    ASSERT_TRUE(RunUntil([&] { return !server.TakeUnhandled().empty(); }));
  }
  ReplyToHeartbeats();
  RunSeconds(16);
  bool isAlone = false;
  ProtoController::RunExclusively([&] { isAlone = true; });
  const int64_t end = clock.MonotonicNs() + 10'000'000'000;  // before the next hello
  EXPECT_TRUE(RunUntil([&] { return isAlone || clock.MonotonicNs() > end; }) && isAlone);
}

TEST_F(LobbyRequests, WaitForAnExclusiveTurnAndItWaitsForThem) {
  Connect();
  std::vector<int> sent;
  const auto sends = [&](std::size_t count) {
    EXPECT_TRUE(RunUntil([&] {
      for (const auto& package : server.TakeUnhandled()) {
        const auto request = Make<TMsgReqDelMail>();
        request->ReadFrom({reinterpret_cast<const char*>(package->vecMsgBody.data()), package->vecMsgBody.size()});
        sent.push_back(request->iMailId);
      }
      return sent.size() >= count;
    }));
    return sent;
  };
  owner->SendRequest(1);
  ProtoController::RunExclusively([&] { owner->SendRequest(2), owner->SendRequest(3); });
  owner->SendRequest(4);
  RunSeconds(1);
  EXPECT_THAT(sends(1), ElementsAre(1));
  server.Write(EncodeReply(0));
  EXPECT_THAT(sends(3), ElementsAre(1, 2, 3));
  server.Write(EncodeReply(0));
  RunSeconds(1);
  EXPECT_THAT(sends(3), ElementsAre(1, 2, 3));
  server.Write(EncodeReply(0));
  EXPECT_THAT(sends(4), ElementsAre(1, 2, 3, 4));
}

TEST_F(LobbyRequests, DoNotWaitForReports) {
  Connect();
  owner->SendRequest(1);
  ProtoController::SendReport(E_MSG_ID::E_MSG_ID_REPORT_NEW_PLAYER, Make<TMsgReqReportNewPlayer>());
  owner->SendRequest(2);
  std::size_t sent = 0;
  EXPECT_TRUE(RunUntil([&] { return (sent += server.TakeUnhandled().size()) == 3; }));
  server.Write(EncodeReply(0) + EncodeReply(0));
  ASSERT_TRUE(WaitForReplies(2));
  EXPECT_FALSE(ProtoController::HasPendingRequests());
}

TEST_F(LobbyRequests, GetTheirReplyAfterTheDeviceHasSlept) {
  Connect();
  owner->SendRequest(1);
  ASSERT_TRUE(RunUntil([&] { return !server.TakeUnhandled().empty(); }));
  RunFrame(60);
  server.Write(EncodeReply(0));
  ASSERT_TRUE(WaitForReplies(1));
  EXPECT_THAT(owner->received, ElementsAre("1 0"));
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

  SocketConnection::Resolve = [](const std::string&) { return std::vector<IpAddress>(); };  // it never comes about
  NetWorkMgr::Instance()->CloseSocketConnect();
  for (int i = 0; i < 4; ++i) connect(), RunSeconds(2);
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler()->ReconnectCount, 1);
}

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
  RunSeconds(88);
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
  static std::atomic<bool> isThere;
  isThere = true;
  IsNetworkReachable = [] { return isThere.load(); };
  SocketConnection::Resolve = [](const std::string& host) {
    if (!isThere) throw SocketFailure(SocketProblem::SocketError, 0, "no network");
    return ResolveHost(host);
  };
  Connect();
  const auto isSettled = [&] { return IsQuestionOpen() || QVNetwork::Instance()->IsConnected(); };
  const auto secondsUntil = [&](double back) {  // he plays on or is asked
    isThere = false;
    server.DisconnectAll();
    EXPECT_TRUE(RunUntil([&] { return !QVNetwork::Instance()->IsConnected(); }));
    const int64_t start = clock.MonotonicNs();
    const auto passed = [&] { return double(clock.MonotonicNs() - start) / 1e9; };
    EXPECT_TRUE(WaitFor(isSettled, [&] {
      isThere = passed() >= back;
      RunFrame(QVNetwork::Instance()->Connection() ? 0 : 0.02);  // an attempt takes real time
      SleepBriefly();
    }));
    return passed();
  };
  for (const double back : {0.5, 2.5}) {
    EXPECT_NEAR(secondsUntil(back), back, 0.2);
    EXPECT_FALSE(IsQuestionOpen());
    NetWorkMgr::GetNetStateHandler()->Reset();  // as an answer of the server's does
  }
  EXPECT_NEAR(secondsUntil(60), 3, 0.2);
  EXPECT_TRUE(IsQuestionOpen());
}

// On one machine, a link can't die. So the test asks the system for the time limit of the client's socket.
TEST_F(Lobby, GivesUpALinkThatConfirmsNothingForTenSeconds) {
  Connect();
  const int port = QVNetwork::Instance()->Connection()->LocalPort();
  std::vector<unsigned> patience;
  for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
    const int socket = std::stoi(entry.path().filename());
    sockaddr_in own{};
    socklen_t size = sizeof own;
    if (getsockname(socket, reinterpret_cast<sockaddr*>(&own), &size) != 0 || ntohs(own.sin_port) != port) continue;
    size = sizeof(unsigned);
    getsockopt(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &patience.emplace_back(), &size);
  }
  EXPECT_THAT(patience, ElementsAre(10'000u));
}

TEST_F(Lobby, SendsEverythingBeforeALogOutClosesTheConnection) {
  Connect();
  constexpr int last = 200;
  for (int i = 0; i < last; ++i) ProtoController::sendMsg(noticeId, Make<TMsgReqSysNotices>());
  NetWorkMgr::Instance()->CloseSocketConnect();
  std::size_t heard = 0;
  EXPECT_TRUE(RunUntil([&] { return (heard += server.TakeUnhandled().size()) == last; }));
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
  hand.Press("确定");
  EXPECT_EQ(triedUntilAsked(), "dMab");
  network.CloseSocketConnect();  // a new login
  network.ConnectedToServer();
  EXPECT_EQ(triedUntilAsked(), "McdM");
  network.CloseSocketConnect();
  FrameGameConfig::releaseSvr = configured;  // is there, and goes
  Connect();
  server.Write(EncodeNotice("welcome"));
  EXPECT_TRUE(RunUntil([&] { return !listener->received.empty(); }));
  server.Close();
  EXPECT_EQ(triedUntilAsked(), "MMab");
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
    names->triedHosts += host == "lobby" ? 'N' : 'A';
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
  EXPECT_EQ(names->triedHosts, "NNAN");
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
  EXPECT_EQ(next.vecCachedIpPortList.at(0).saveTime, 1777593600);
  ASSERT_TRUE(next.CheckNetWorkTypeHasCacheIpPort("UNKNOWN"));
  EXPECT_EQ(next.CheckNetWorkTypeHasCacheIpPort("UNKNOWN")->port, 3);
  EXPECT_FALSE(next.CheckNetWorkTypeHasCacheIpPort("WIFI"));
  clock.AdvanceNs(86'400'000'000'000);
  EXPECT_EQ(next.GetCacheMatchIpPort().ip, "");
  Clock::Set(nullptr);
}

}  // namespace
