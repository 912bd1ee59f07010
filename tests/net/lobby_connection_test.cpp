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
#include "lobby/services/requests.h"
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
std::vector<std::string> Errors() {
  const std::lock_guard hold(errorLock);
  return errors;
}

// Runs the whole client from its boot scene on, with its real threads and a test server. Only the clock is a test's.
class Lobby : public testing::Test {
 protected:
  struct Listener : Object, IReconnection {
    void HearNotice(const Ref<TMsgResSysNotices>& notice) { heard.push_back(notice->sTitle); }
    void NotifyReplayStart() override { heard.push_back("again"); }
    void NotifyConnectSuc() override { heard.push_back("back"); }
    std::vector<std::string> heard;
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
    BootWithoutLogin([this] { Frame(); });
    Frame();
    RecordFailures();
    errors.clear();
    ProtoController::addRecvCallback(notices, listener.Get(), &Listener::HearNotice);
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

  void Frame(double seconds = 0.001) {
    clock.AdvanceNs(int64_t(seconds * 1e9));
    Engine::RunFrame();
    server.Poll();
  }
  void Pass(int seconds) {
    for (int i = 0; i < seconds * 2; ++i) Frame(0.5);
  }
  // Draws frames until the condition is true. The client's threads need real time for their work.
  template <class Condition>
  bool Until(Condition condition) {
    return WaitFor(condition, [this] { Frame(), RestAWhile(); });
  }
  bool Connected() {
    return Until(
        [&] { return NetWorkMgr::IsConnected() && QVNetwork::Instance()->ConnectState == EConnectState::EConnected; });
  }
  void Connect() {
    NetWorkMgr::Instance()->ConnectedToServer();
    ASSERT_TRUE(Connected());
    ASSERT_TRUE(Until([&] { return server.connectionCount > 0; }));
  }
  bool AsksThePlayer() { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel); }

  static std::string Notice(const std::string& title) {
    const auto record = Make<TMsgResSysNotices>();
    record->sTitle = title;
    return LobbyServer::EncodeMessage(notices, *record);
  }

  static constexpr E_MSG_ID notices = E_MSG_ID::E_MSG_ID_SYS_NOTICES;
  ManualClock clock{DateTime::Of(2026, 5, 1).ticks};
  LobbyServer server;
  Hand hand{[this] { Frame(); }};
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
    EXPECT_TRUE(Until([&] { return !(sent = server.TakeUnhandled()).empty(); }));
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
  ASSERT_TRUE(Until([&] { return QVNetwork::Instance()->NetworkReceiveFlowCount() > 0; }));
  Pass(22);
  const auto second = nextHello();
  EXPECT_EQ(second->iSeq, first->iSeq + 1);
  EXPECT_GE(second->lRtt, 250);
  HeartbeatMgr::getInstance()->stopHeartbeat();

  for (int lost = 1; lost <= 3; ++lost) {
    server.DisconnectAll();
    ASSERT_TRUE(Until([&] { return server.connectionCount == lost + 1; }));
    ASSERT_TRUE(Connected());
    EXPECT_FALSE(AsksThePlayer());
  }
  server.DisconnectAll();
  ASSERT_TRUE(Until([&] { return AsksThePlayer(); }));
  EXPECT_EQ(server.connectionCount, 4);
  EXPECT_THAT(listener->heard, ElementsAre("again", "back", "again", "back", "again", "back"));
  hand.Press("确定");
  ASSERT_TRUE(Until([&] { return server.connectionCount == 5; }));
}

TEST_F(Lobby, SendsARequestAfterALossOnTheNextConnection) {
  Connect();
  server.DisconnectAll();
  ASSERT_TRUE(Until([&] { return QVNetwork::Instance()->ConnectState != EConnectState::EConnected; }));
  ProtoController::sendMsg(notices, Make<TMsgReqSysNotices>());
  EXPECT_TRUE(Until([&] { return !server.TakeUnhandled().empty(); }));
}

TEST_F(Lobby, ConnectsWhenItsStateMachineHasLoaded) {
  Animator& machine = *Node::Find("VisualFSM net_state_machine")->Get<Animator>();
  const Ref controller = machine.Controller();
  machine.SetController(nullptr);
  NetWorkMgr::Instance()->ConnectedToServer();
  for (int i = 0; i < 20; ++i) Frame();
  EXPECT_EQ(QVNetwork::Instance()->ConnectState, EConnectState::ENotConnected);
  machine.SetController(controller);
  ASSERT_TRUE(Connected());
  Frame();
  EXPECT_EQ(machine.CurrentState().name, "EConnected");
}

TEST_F(Lobby, DeliversOneMessageInEachFrame) {
  Connect();
  const std::string stream = Notice("a") + Notice("b") + Notice("c");
  for (const auto& [from, size] : {std::pair(0, 2), {2, 40}, {42, 10000}}) {  // the last one brings three to an end
    const int before = QVNetwork::Instance()->NetworkReceiveFlowCount();
    server.Write(std::string_view(stream).substr(std::size_t(from), std::size_t(size)));
    if (from == 42) break;
    ASSERT_TRUE(Until([&] { return QVNetwork::Instance()->NetworkReceiveFlowCount() > before; }));
  }
  std::size_t heard = 0;
  ASSERT_TRUE(Until([&] {  // after each frame
    EXPECT_LE(listener->heard.size(), heard + 1);
    return (heard = listener->heard.size()) == 3;
  }));
  EXPECT_THAT(listener->heard, ElementsAre("a", "b", "c"));
}

TEST_F(Lobby, DeliversAnAddedMessageLikeOneOfTheServer) {
  struct Records : ProtoController::Handler {
    void handle(const Ref<TarsStruct>& record) override { bytes.push_back(record->Encoded()); }
    std::vector<std::string> bytes;
  };
  const auto records = Make<Records>();
  ProtoController::addRecvHandler(notices, records);
  const auto notice = Make<TMsgResSysNotices>();
  notice->sTitle = "own";
  QVNetwork::Instance()->AddParsedMsg(notices, notice);  // there is no connection yet
  Connect();
  QVNetwork::Instance()->AddParsedMsg(notices, nullptr);
  QVNetwork::Instance()->AddParsedMsg(notices, notice);
  ASSERT_TRUE(Until([&] { return !listener->heard.empty(); }));
  for (int i = 0; i < 5; ++i) Frame();
  EXPECT_THAT(listener->heard, ElementsAre("own"));
  EXPECT_THAT(records->bytes, ElementsAre(notice->Encoded()));
  ProtoController::removeRecvHandler(notices);
}

TEST_F(Lobby, DeliversOnlyUnlockedMessagesWhileLocked) {
  Connect();
  QVNetwork& network = *QVNetwork::Instance();
  network.LockMsgProcess(3);
  server.Write(Notice("a") + Notice("b"));
  ASSERT_TRUE(Until([&] { return network.NetworkReceiveFlowCount() > 0; }));
  for (int i = 0; i < 5; ++i) Frame();
  EXPECT_TRUE(listener->heard.empty());
  network.unlockList = {notices};
  ASSERT_TRUE(Until([&] { return listener->heard.size() == 2; }));
  network.unlockList.clear();
  server.Write(Notice("c"));
  for (int i = 0; i < 5; ++i) Frame();
  EXPECT_EQ(listener->heard.size(), 2u);
  Frame(4);  // the time of the lock is over
  ASSERT_TRUE(Until([&] { return listener->heard.size() == 3; }));
}

TEST_F(Lobby, DropsDamagedMessagesAndClosesADamagedStream) {
  Connect();
  const auto code = [](E_MSG_ID id) { return LobbyServer::EncodeMessage(id, std::string()); };
  server.Write(LobbyServer::AddLengthPrefix("") + std::string("\xFF\0\0\x01", 4));  // no envelope; an error code
  ASSERT_TRUE(
      Until([&] { return Errors().size() == 3; }));  // neither can be decoded, and the error code is logged, too
  server.Write(LobbyServer::EncodeMessage(notices, "\x0D\x01") + code(E_MSG_ID::E_MSG_ID_REPORT_NEW_PLAYER) +
               Notice("good"));
  ASSERT_TRUE(Until([&] { return !listener->heard.empty(); }));
  EXPECT_THAT(Errors(), testing::Contains(testing::StartsWith("BytesToTarsStruct error")));
  EXPECT_EQ(server.connectionCount, 1);
  for (const std::string_view length : {std::string_view("\0\0\0\x03", 4), std::string_view("\x7F\xFF\xFF\xFF", 4)}) {
    const int before = server.connectionCount;
    server.Write(length);
    ASSERT_TRUE(Until([&] { return server.connectionCount == before + 1; }));
    ASSERT_TRUE(Connected());
  }
}

TEST_F(Lobby, DeliversTheLastMessageBeforeTheServerCloses) {
  Connect();
  server.Write(Notice("somebody else plays on this account"));
  server.DisconnectAll();
  while (NetWorkMgr::IsConnected()) std::this_thread::yield();  // both happen within one frame
  EXPECT_TRUE(Until([&] { return !listener->heard.empty(); }));
}

TEST_F(Lobby, ReconnectsIfNoMessageCanBeDecoded) {
  Connect();
  std::string nonsense;
  for (int i = 0; i < 1000; ++i) nonsense += LobbyServer::EncodeMessage(E_MSG_ID(77'777), std::string());
  server.Write(nonsense);
  ASSERT_TRUE(Until([&] { return server.connectionCount == 2; }));
  EXPECT_LT(Errors().size(), 400u);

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
  server.Write(code + code + Notice("a") + code);
  ASSERT_TRUE(Until([&] { return !listener->heard.empty(); }));
  std::string codes;
  for (int i = 0; i < 200; ++i) codes += code;
  server.Write(codes);
  EXPECT_TRUE(Until([&] { return server.connectionCount == 2; }));
}

TEST_F(Lobby, DoesNotConnectWhileThePlayerIsAsked) {
  const auto found = std::make_shared<std::atomic<bool>>(false);  // their threads may outlive the test
  SocketConnection::Resolve = [found](const std::string& host) {
    found->wait(false);
    return ResolveHost(host);
  };
  NetWorkMgr::Instance()->ConnectedToServer();
  Pass(30);
  ASSERT_TRUE(AsksThePlayer());
  *found = true;
  found->notify_all();
  for (int i = 0; i < 100; ++i) {
    Frame();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    ASSERT_FALSE(NetWorkMgr::IsConnected());
  }
}

TEST_F(Lobby, CallsTheOtherHandlersIfOneFails) {
  struct Faulty : Object {
    void Hear(const Ref<TMsgResSysNotices>&) { throw Failure("no window"); }
  };
  const auto faulty = Make<Faulty>();
  ProtoController::removeRecvHandler(notices);
  ProtoController::addRecvCallback(notices, faulty.Get(), &Faulty::Hear);
  ProtoController::addRecvCallback(notices, listener.Get(), &Listener::HearNotice);
  Connect();
  server.Write(Notice("a") + Notice("b"));
  ASSERT_TRUE(Until([&] { return listener->heard.size() == 2; }));
  EXPECT_THAT(TakeFailures(), ElementsAre("E_MSG_ID_SYS_NOTICES: no window", "E_MSG_ID_SYS_NOTICES: no window"));
  EXPECT_THROW(ProtoController::addRecvCallback(E_MSG_ID::E_MSG_ID_HELLO, faulty.Get(), &Faulty::Hear), Failure);
}

// A request is overdue after 15 s. If the server replies to nothing for 30 s, the client connects again.
struct LobbyRequests : Lobby {
  struct Owner : Object {
    void Ask(int mail, OnRefusal onRefusal = OnRefusal::ShowError) {
      ProtoController::SendUnlessPending(deletion, Request(mail), this, &Owner::OnDeleted, onRefusal);
    }
    void OnDeleted(const TMsgReqDelMail& request, const Ref<TMsgResDelMail>& answer) {
      heard.push_back(Format("{0} {1}", request.iMailId, answer ? std::to_string(answer->iRet) : "none"));
    }
    void HearUnasked(const Ref<TMsgResDelMail>& answer) { heard.push_back(Format("{0} unasked", answer->iMailId)); }
    std::vector<std::string> heard;
  };
  static Ref<TMsgReqDelMail> Request(int mail) {
    const auto request = Make<TMsgReqDelMail>();
    request->iMailId = mail;
    return request;
  }
  static std::string Reply(int code, int mail = 0) {
    const auto reply = Make<TMsgResDelMail>();
    reply->iRet = code;
    reply->iMailId = mail;
    return LobbyServer::EncodeMessage(deletion, *reply);
  }
  void AnswerHellos() {
    server.On(E_MSG_ID::E_MSG_ID_HELLO, [](LobbyClient& client, const TMsgReqHello&) {
      client.SendReply(E_MSG_ID::E_MSG_ID_HELLO, Make<TMsgResHello>());
    });
  }
  bool Hears(std::size_t count) {
    return Until([&] { return owner->heard.size() >= count; });
  }
  static constexpr E_MSG_ID deletion = E_MSG_ID::E_MSG_ID_DEL_MAIL;
  const Ref<Owner> owner = Make<Owner>();
};

TEST_F(LobbyRequests, PassesARequestWithItsReplyAndShowsARefusal) {
  ProtoController::addRecvCallback(deletion, owner.Get(), &Owner::HearUnasked);
  AnswerHellos();
  Connect();
  for (const int mail : {1, 2, 1}) owner->Ask(mail);  // pressed twice
  owner->Ask(3, OnRefusal::PassReply);
  owner->Ask(4);
  std::size_t sent = 0;
  ASSERT_TRUE(Until([&] { return (sent += server.TakeUnhandled().size()) == 4; }));
  server.Write(Reply(0) + Reply(E_SVR_RET_MAIL_NOT_READ) + Reply(E_SVR_RET_MAIL_NOT_READ) +
               LobbyServer::EncodeMessage(deletion, "\x0D\x01") + Reply(0, 9));
  ASSERT_TRUE(Hears(5));
  EXPECT_THAT(owner->heard, UnorderedElementsAre("1 0", "2 none", Format("3 {0}", int(E_SVR_RET_MAIL_NOT_READ)),
                                                 "4 none", "9 unasked"));
  const std::string told = ProtoErrorTip::GetErrorText(E_SVR_RET_MAIL_NOT_READ);
  EXPECT_EQ(std::ranges::count(hand.ReadScreen(), told), 1);
}

TEST_F(LobbyRequests, DeliversTheLastRepliesOfALostConnection) {
  Connect();
  for (const int mail : {1, 2, 3}) owner->Ask(mail);
  std::size_t sent = 0;
  ASSERT_TRUE(Until([&] { return (sent += server.TakeUnhandled().size()) == 3; }));
  server.Write(Reply(0) + Reply(0));
  server.DisconnectAll();
  while (NetWorkMgr::IsConnected()) std::this_thread::yield();
  ASSERT_TRUE(Hears(3));
  EXPECT_THAT(owner->heard, ElementsAre("1 0", "2 0", "3 none"));
  ASSERT_TRUE(Connected());
  owner->Ask(3);  // the next one belongs to the next connection
  ASSERT_TRUE(Until([&] { return !server.TakeUnhandled().empty(); }));
  server.Write(Reply(0));
  ASSERT_TRUE(Hears(4));
  EXPECT_EQ(owner->heard.back(), "3 0");
}

// Otherwise, a second press of the button would buy something twice.
TEST_F(LobbyRequests, WaitForALateReplyAndAreNotSentTwice) {
  Connect();
  for (const int seconds : {10, 10}) {
    owner->Ask(1);
    Pass(seconds);
  }
  server.Write(Reply(0));
  ASSERT_TRUE(Hears(1));
  EXPECT_THAT(owner->heard, ElementsAre("1 0"));
}

TEST_F(LobbyRequests, EndWithTheReplyToTheNextHelloIfTheirOwnIsLost) {
  AnswerHellos();
  Connect();
  owner->Ask(1);
  Pass(14);
  EXPECT_THAT(owner->heard, ElementsAre());
  Pass(2);
  ASSERT_TRUE(Hears(1));
  EXPECT_THAT(owner->heard, ElementsAre("1 none"));
  EXPECT_EQ(server.connectionCount, 1);
}

TEST_F(LobbyRequests, CauseAReconnectIfTheServerNeverReplies) {
  Connect();
  owner->Ask(1);
  Pass(28);
  EXPECT_EQ(server.connectionCount, 1);
  Pass(3);
  ASSERT_TRUE(Until([&] { return server.connectionCount == 2; }));
  EXPECT_THAT(owner->heard, ElementsAre("1 none"));
}

// If a request gets no good reply, the owner's list shows whether the server has done what was requested.
TEST_F(LobbyRequests, RefreshTheirOwnerIfNoGoodReplyComes) {
  struct Shop : Object {
    void Refresh() { ProtoController::SendRequest(notices, Make<TMsgReqSysNotices>(), this, &Shop::OnList); }
    void Buy(int mail) {
      ProtoController::SendUnlessPending(deletion, Request(mail), this, &Shop::OnBought, mail * 10);
    }
    void OnList(const TMsgReqSysNotices&, const Ref<TMsgResSysNotices>& list) {
      heard.push_back(list ? list->sTitle : "no list");
    }
    void OnBought(const TMsgReqDelMail&, const Ref<TMsgResDelMail>& answer, int price) {
      heard.push_back(Format("{0} {1}", price, answer ? "paid" : "none"));
    }
    std::vector<std::string> heard;
  };
  const auto shop = Make<Shop>();
  server.On(notices, [](LobbyClient& client, const TMsgReqSysNotices&) {
    const auto list = Make<TMsgResSysNotices>();
    list->sTitle = "list";
    client.SendReply(notices, list);
  });
  const auto hears = [&](const auto&... words) {
    EXPECT_TRUE(Until([&] { return shop->heard.size() >= sizeof...(words); }));
    EXPECT_THAT(std::exchange(shop->heard, {}), ElementsAre(words...));
  };
  Connect();
  shop->Buy(1);
  Pass(16);
  hears("10 none", "list");  // never answered
  shop->Buy(2);
  ASSERT_TRUE(Until([&] { return !server.TakeUnhandled().empty(); }));
  server.Write(LobbyServer::EncodeMessage(deletion, "\x0D\x01"));
  hears("20 none", "list");  // the reply can't be decoded
  shop->Buy(3);
  server.Write(Reply(E_SVR_RET_MAIL_NOT_READ));
  hears("30 none", "list");  // refused: he has seen something wrong
  shop->Buy(4);
  server.Write(Reply(0));
  hears("40 paid");
}

TEST_F(LobbyRequests, DoNotBlockOthersAfterALostList) {
  struct Window : Object {
    void Refresh() { ProtoController::SendRequest(notices, Make<TMsgReqSysNotices>(), this, &Window::OnList); }
    void OnList(const TMsgReqSysNotices&, const Ref<TMsgResSysNotices>& list) { lists += list ? 1 : 0; }
    int lists = 0;
  };
  const auto window = Make<Window>();
  server.On(notices, [](LobbyClient& client, const TMsgReqSysNotices&) {
    client.SendReply(notices, Make<TMsgResSysNotices>());
  });
  Connect();
  server.IgnoreNext(notices);
  window->Refresh();
  Pass(16);
  ASSERT_TRUE(Until([&] { return window->lists == 1; }));
  EXPECT_FALSE(ProtoController::HasPendingRequests());
  bool isAlone = false;
  ProtoController::RunExclusively([&] { isAlone = true; });
  ASSERT_TRUE(Until([&] { return isAlone; }));
  Pass(40);
  EXPECT_EQ(window->lists, 1);  // it is not asked for again
  window->Refresh();
  ASSERT_TRUE(Until([&] { return window->lists == 2; }));
}

TEST_F(LobbyRequests, DoNotBlockOthersAfterTwoLostHellos) {
  Connect();
  for (int i = 0; i < 2; ++i) {
    HeartbeatMgr::SendIfConnected();
    ASSERT_TRUE(Until([&] { return !server.TakeUnhandled().empty(); }));
  }
  AnswerHellos();
  Pass(16);
  bool isAlone = false;
  ProtoController::RunExclusively([&] { isAlone = true; });
  const int64_t end = clock.MonotonicNs() + 10'000'000'000;  // before the next hello
  EXPECT_TRUE(Until([&] { return isAlone || clock.MonotonicNs() > end; }) && isAlone);
}

TEST_F(LobbyRequests, WaitForAnExclusiveTurnAndItWaitsForThem) {
  Connect();
  std::vector<int> sent;
  const auto sends = [&](std::size_t count) {
    EXPECT_TRUE(Until([&] {
      for (const auto& package : server.TakeUnhandled()) {
        const auto request = Make<TMsgReqDelMail>();
        request->ReadFrom({reinterpret_cast<const char*>(package->vecMsgBody.data()), package->vecMsgBody.size()});
        sent.push_back(request->iMailId);
      }
      return sent.size() >= count;
    }));
    return sent;
  };
  owner->Ask(1);
  ProtoController::RunExclusively([&] { owner->Ask(2), owner->Ask(3); });
  owner->Ask(4);
  Pass(1);
  EXPECT_THAT(sends(1), ElementsAre(1));
  server.Write(Reply(0));
  EXPECT_THAT(sends(3), ElementsAre(1, 2, 3));
  server.Write(Reply(0));
  Pass(1);
  EXPECT_THAT(sends(3), ElementsAre(1, 2, 3));
  server.Write(Reply(0));
  EXPECT_THAT(sends(4), ElementsAre(1, 2, 3, 4));
}

TEST_F(LobbyRequests, DoNotWaitForReports) {
  Connect();
  owner->Ask(1);
  ProtoController::SendReport(E_MSG_ID::E_MSG_ID_REPORT_NEW_PLAYER, Make<TMsgReqReportNewPlayer>());
  owner->Ask(2);
  std::size_t sent = 0;
  EXPECT_TRUE(Until([&] { return (sent += server.TakeUnhandled().size()) == 3; }));
  server.Write(Reply(0) + Reply(0));
  ASSERT_TRUE(Hears(2));
  EXPECT_FALSE(ProtoController::HasPendingRequests());
}

TEST_F(LobbyRequests, GetTheirReplyAfterTheDeviceHasSlept) {
  Connect();
  owner->Ask(1);
  ASSERT_TRUE(Until([&] { return !server.TakeUnhandled().empty(); }));
  Frame(60);
  server.Write(Reply(0));
  ASSERT_TRUE(Hears(1));
  EXPECT_THAT(owner->heard, ElementsAre("1 0"));
}

TEST_F(LobbyRequests, AreForgottenAfterALogOut) {
  Connect();
  owner->Ask(1);
  NetWorkMgr::Instance()->CloseSocketConnect();
  Connect();
  ASSERT_TRUE(Until([&] { return server.connectionCount == 2; }));
  for (int i = 0; i < 5; ++i) Frame();
  EXPECT_THAT(owner->heard, ElementsAre());
}

// ConnectedToServer() may be called in each frame.
TEST_F(Lobby, DoesNotBeginASecondAttemptWhileConnecting) {
  const auto connect = [] { NetWorkMgr::Instance()->ConnectedToServer(); };
  connect();
  ProtoController::sendMsg(notices, Make<TMsgReqSysNotices>());
  ASSERT_TRUE(Until([&] { return connect(), !server.TakeUnhandled().empty(); }));
  EXPECT_EQ(server.connectionCount, 1);

  SocketConnection::Resolve = [](const std::string&) { return std::vector<IpAddress>(); };  // it never comes about
  NetWorkMgr::Instance()->CloseSocketConnect();
  for (int i = 0; i < 4; ++i) connect(), Pass(2);
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler()->ReconnectCount, 1);
}

TEST_F(Lobby, GivesTheUpdateItsWholeTimeAfterConnecting) {
  const auto mayConnect = std::make_shared<std::atomic<bool>>(false);  // the thread may outlive the test
  SocketConnection::Resolve = [mayConnect](const std::string& host) {
    while (!*mayConnect) RestAWhile();
    return ResolveHost(host);
  };
  UpdateController::GetModule().startDataTableUpdate();
  Pass(4);
  *mayConnect = true;
  ASSERT_TRUE(Connected());
  Pass(4);
  ASSERT_FALSE(AsksThePlayer());
  server.Write(LobbyServer::EncodeMessage(E_MSG_ID::E_MSG_ID_RES_DOWNLOAD, *Make<TMsgResResDownload>()));
  EXPECT_TRUE(Until([] { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Login); }));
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
  ASSERT_TRUE(Until([&] { return first->begun == 1; }));
  Pass(7);  // the time for connecting is over, and it tries again
  ASSERT_TRUE(Connected());
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler()->ReconnectCount, 1);
  first->mayFail = true;
  first->mayFail.notify_all();
  ASSERT_TRUE(Until([&] { return bool(first->failed); }));
  for (int i = 0; i < 20; ++i) Frame();
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler()->ReconnectCount, 1);
  server.Write(Notice("still here"));
  EXPECT_TRUE(Until([&] { return !listener->heard.empty(); }));
}

TEST_F(Lobby, NoticesSilenceAndALostNetwork) {
  Connect();
  Pass(88);
  EXPECT_EQ(server.connectionCount, 1);
  Pass(4);
  ASSERT_TRUE(Until([&] { return server.connectionCount == 2; }));
  ASSERT_TRUE(Connected());
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler()->ReconnectCount, 1);
  IsNetworkReachable = [] { return false; };
  Pass(7);
  const int before = NetWorkMgr::GetNetStateHandler()->ReconnectCount;
  EXPECT_GE(before, 2);
  ASSERT_TRUE(Connected());
  Frame(100);  // a device that has slept finds both, and it is one loss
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
  const auto isSettled = [&] { return AsksThePlayer() || QVNetwork::Instance()->IsConnected(); };
  const auto secondsUntil = [&](double back) {  // he plays on or is asked
    isThere = false;
    server.DisconnectAll();
    EXPECT_TRUE(Until([&] { return !QVNetwork::Instance()->IsConnected(); }));
    const int64_t start = clock.MonotonicNs();
    const auto passed = [&] { return double(clock.MonotonicNs() - start) / 1e9; };
    EXPECT_TRUE(WaitFor(isSettled, [&] {
      isThere = passed() >= back;
      Frame(QVNetwork::Instance()->Connection() ? 0 : 0.02);  // an attempt takes real time
      RestAWhile();
    }));
    return passed();
  };
  for (const double back : {0.5, 2.5}) {
    EXPECT_NEAR(secondsUntil(back), back, 0.2);
    EXPECT_FALSE(AsksThePlayer());
    NetWorkMgr::GetNetStateHandler()->Reset();  // as an answer of the server's does
  }
  EXPECT_NEAR(secondsUntil(60), 3, 0.2);
  EXPECT_TRUE(AsksThePlayer());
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
  for (int i = 0; i < last; ++i) ProtoController::sendMsg(notices, Make<TMsgReqSysNotices>());
  NetWorkMgr::Instance()->CloseSocketConnect();
  std::size_t heard = 0;
  EXPECT_TRUE(Until([&] { return (heard += server.TakeUnhandled().size()) == last; }));
}

TEST_F(Lobby, DeliversNothingOfOneAccountToTheNext) {
  Connect();
  server.Write(Notice("a") + Notice("b") + Notice("c"));
  ASSERT_TRUE(Until([&] { return !listener->heard.empty(); }));
  NetWorkMgr::Instance()->CloseSocketConnect();
  EXPECT_EQ(NetWorkMgr::GetNetStateHandler(), nullptr);
  for (int i = 0; i < 5; ++i) Frame();
  Connect();
  ASSERT_TRUE(Until([&] { return server.connectionCount == 2; }));
  for (int i = 0; i < 5; ++i) Frame();
  EXPECT_THAT(listener->heard, ElementsAre("a"));
  EXPECT_FALSE(AsksThePlayer());
}

TEST_F(Lobby, SendsQueuedRequestsAndLeavesNoThreadBehind) {
  const auto threads = [] {
    return std::distance(std::filesystem::directory_iterator("/proc/self/task"), std::filesystem::directory_iterator());
  };
  const auto before = threads();
  NetWorkMgr::Instance()->ConnectedToServer();
  ProtoController::sendMsg(notices, Make<TMsgReqSysNotices>());
  std::thread([] { ProtoController::sendMsg(notices, Make<TMsgReqSysNotices>()); }).join();
  std::vector<Ref<TCSPackage>> sent;
  ASSERT_TRUE(Until([&] {
    for (auto& package : server.TakeUnhandled()) sent.push_back(package);
    return sent.size() == 2;
  }));
  for (int i = 0; i < 20; ++i) {
    NetWorkMgr::Instance()->Reconnect();
    ASSERT_TRUE(Until([&] { return server.connectionCount == i + 2; }));
    ASSERT_TRUE(Connected());
  }
  NetWorkMgr::Instance()->CloseSocketConnect();
  EXPECT_TRUE(Until([&] { return threads() <= before; }));  // some of those may have been ending themselves
}

TEST_F(Lobby, TriesAllAddressesInTurn) {
  struct Hosts {
    std::mutex lock;
    std::string tried;
  };
  const auto hosts = std::make_shared<Hosts>();  // the threads may outlive the test
  SocketConnection::Resolve = [hosts](const std::string& host) -> std::vector<IpAddress> {
    const std::lock_guard hold(hosts->lock);
    hosts->tried += host == "127.0.0.1" ? "M" : host;
    if (host == "127.0.0.1") return ResolveHost(host);
    throw SocketFailure(SocketProblem::SocketError, 0, "no such server");
  };
  const auto triedUntilAsked = [&] {
    EXPECT_TRUE(Until([&] { return AsksThePlayer(); }));
    const std::lock_guard hold(hosts->lock);
    return std::exchange(hosts->tried, {});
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
  server.Write(Notice("welcome"));
  EXPECT_TRUE(Until([&] { return !listener->heard.empty(); }));
  server.Close();
  EXPECT_EQ(triedUntilAsked(), "MMab");
}

// The server may have moved, and names can't always be looked up.
TEST_F(Lobby, ReconnectsByNameAndThenToTheLastGoodAddress) {
  struct Names {
    std::mutex lock;
    std::string tried;
    bool areKnown = true;
  };
  const auto names = std::make_shared<Names>();  // the threads may outlive the test
  SocketConnection::Resolve = [names](const std::string& host) -> std::vector<IpAddress> {
    const std::lock_guard hold(names->lock);
    names->tried += host == "lobby" ? 'N' : 'A';
    if (host == "lobby" && !names->areKnown) throw SocketFailure(SocketProblem::SocketError, 0, "no such server");
    return ResolveHost("127.0.0.1");
  };
  FrameGameConfig::releaseSvr = {"lobby", server.port};
  Connect();
  server.Write(Notice("welcome"));
  EXPECT_TRUE(Until([&] { return !listener->heard.empty(); }));
  names->areKnown = false;
  server.Close();
  EXPECT_TRUE(Until([&] { return AsksThePlayer(); }));
  const std::lock_guard hold(names->lock);
  EXPECT_EQ(names->tried, "NNAN");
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
