// The battle server's room, tested through the real connection of a client.
#include "app/battle_room.h"

#include <gmock/gmock.h>

#include "app/relay.h"
#include "app/test_room.h"
#include "battle/world/frame_time.h"
#include "net/game_udp_client.h"
#include "net/session.h"
#include "platform/clock.h"
#include "proto/battle_items.h"
#include "proto/frame_sync.h"
#include "shell/events/network.h"
#include "shell/nodes/bridges.h"

using testing::ElementsAre;
using enum E_MSG_ID;

namespace {

constexpr int64_t own = 500, other = 501;

struct BattleRoomTest : testing::Test {
  struct Main : ObjLogicNode, IGEventListener {
    bool HandleEvent(BaseEvent& event) override {
      const auto& packet = event.As<NMEvent_UDPPacket>();
      heard.push_back(E_MSG_ID(packet.msgID));
      if (const auto* const push = dynamic_cast<const TNotifySync*>(packet.msgBody.Get())) {
        for (const auto& input : push->OneGroupFrameData[0]->FrameData) inputs.push_back(input);
      }
      return true;
    }
    std::vector<E_MSG_ID> heard;
    Records<TFrameOnePlayerInput> inputs;  // of all received frames
  };

  BattleRoomTest() {
    Clock::Set(&clock);
    Session::Uin = own;
    main->AttachNode(X2MBridge::InitStaticInstance());
    X2MBridge::Instance()->AttachListener(EventId::N2M_UDPPacket, main.Get());
  }
  ~BattleRoomTest() override {
    GameUdpClient::RudpDestroy();
    X2MBridge::ShutdownStaticInstance();
    Session::Uin = 0;
    Clock::Set(nullptr);
  }

  void Pass(double seconds) {
    for (double passed = 0; passed < seconds; passed += 0.02) {
      for (const auto& [uin, link] : links) link->Poll(clock.MonotonicNs());
      for (int pass = 0; pass < 3; ++pass) {
        if (const auto client = GameUdpClient::Get()) client->RunSenderSync(), client->RunReciveSync();
        room->Poll();
      }
      main->UpdateLogicTree(), main->UpdateListenerTree(), main->UpdateEvents(), main->SwapEventQueues();
      clock.AdvanceNs(20'000'000);
    }
  }
  void Connect(int64_t uin, int delay = 20) {  // delay: ms, each way
    Session::Uin = uin;
    auto& link = links[uin];
    if (!link)
      link = std::make_unique<UdpRelay>(room->Port(), UdpRelay::Conditions{.minDelayMs = delay, .maxDelayMs = delay});
    GameUdpClient::RUdp()->Stop();
    GameUdpClient::RudpConnect("127.0.0.1", link->port);
  }
  bool Enters() {
    RUdpTarsHandler::sendMsg(E_MSG_UDP_ID_PVP_ENTER_ROOM, Make<TMsgReqPVPEnterRoom>());
    Pass(4);
    return std::ranges::count(Heard(), E_MSG_UDP_ID_PVP_ENTER_ROOM) > 0;
  }
  void Open(const std::vector<int64_t>& members) { room.emplace(BattleRoom::CreateRoomInfo(*RoomOf(members), 1)); }
  static void Load() {
    const auto report = Make<TMsgReqPopLoadingProgress>();
    report->Progress = 100;
    RUdpTarsHandler::sendMsg(E_MSG_UDP_ID_POP_LOADING_PROGRESS, report);
  }
  std::vector<E_MSG_ID> Heard() { return std::exchange(main->heard, {}); }

  ManualClock clock{0};
  const Ref<Main> main = Make<Main>();
  std::optional<BattleRoom> room;
  std::map<int64_t, std::unique_ptr<UdpRelay>> links;
};

// The link is slow: at the second attempt, packets of the first handshake are still on their way.
TEST_F(BattleRoomTest, LetsAMemberEnterOnASlowLinkWhileAnotherLeaves) {
  Open({own, other});
  Connect(own, 1500);
  Pass(4);
  EXPECT_TRUE(Enters());
  GameUdpClient::RudpDisConnect();
  Pass(0.02);
  Connect(other, 1000);
  Pass(2.6);
  Connect(other);
  Pass(2);
  EXPECT_TRUE(Enters());
}

TEST_F(BattleRoomTest, RemovesAMemberWhoStillLoadsAfterAMinute) {
  Open({own, other});
  Connect(own);
  Pass(1);
  EXPECT_TRUE(Enters());
  Pass(50);
  EXPECT_FALSE(room->IsOver());
  Pass(10);
  EXPECT_TRUE(room->IsOver());
  Heard();
  Load();
  Pass(1);
  EXPECT_THAT(Heard(), ElementsAre(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF));
}

TEST_F(BattleRoomTest, SendsNoFramesForTheTimeThatTheMachineHasSlept) {
  Open({own});
  Connect(own);
  Pass(1);
  EXPECT_TRUE(Enters());
  Load();
  Pass(1);
  RUdpTarsHandler::sendMsg(E_MSG_UDP_ID_PVP_READY, Make<TMsgReqPVPReady>());
  Pass(1);
  EXPECT_GT(room->FrameCount(), 10);
  clock.AdvanceNs(9 * 3600'000'000'000);
  Pass(1);
  EXPECT_LT(room->FrameCount(), 400);
}

// After a silence, several inputs come at once, and delay the hero. The room drops them one by one, but keeps the
// presses of the attack button.
TEST_F(BattleRoomTest, EndsTheDelayOfAHeroAfterASilenceWithoutLosingPresses) {
  Open({own});
  Connect(own);
  Pass(1);
  EXPECT_TRUE(Enters());
  Load();
  Pass(1);
  RUdpTarsHandler::sendMsg(E_MSG_UDP_ID_PVP_READY, Make<TMsgReqPVPReady>());
  Pass(1);
  int sent = 0, back = 0, presses = 0;
  int64_t next = clock.MonotonicNs();
  // Sends an input in each frame, and a press in each tenth. Returns how many frames ago the last received one was
  // sent.
  const auto plays = [&](int frames) {
    for (const int end = sent + frames; sent < end; Pass(0.02)) {
      for (; clock.MonotonicNs() >= next; next += LogicFrameDelta * int64_t(1'000'000)) {
        const auto request = Make<TMsgReqSync>();
        const auto& input = request->FrameData = Make<TFrameOnePlayerInput>();
        input->FrameID = ++sent;
        input->IsMiss = false;
        input->PlayerInput = Make<TPlayerInputData>();
        input->PlayerInput->playerInputAction = Make<TPlayerInputAction>();
        input->PlayerInput->playerInputAction->isInputFire = sent % 10 == 0;
        RUdpTarsHandler::sendMsg(E_MSG_UDP_ID_REQ_SYNC, request);
      }
    }
    for (const auto& input : std::exchange(main->inputs, {})) {
      if (input->IsMiss) continue;
      presses += input->PlayerInput->playerInputAction->isInputFire;
      back = input->FrameID;
    }
    return sent - back;
  };
  const int usual = plays(100);
  next -= 330'000'000;  // 5 frames: their inputs are sent at once
  EXPECT_GT(plays(30), usual);
  plays(300);
  EXPECT_LE(plays(10), usual);
  EXPECT_EQ(presses, back / 10);
}

}  // namespace
