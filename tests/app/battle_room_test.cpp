// The battle server's room, tested through the real connection of a client.
#include "app/battle_room.h"

#include <gmock/gmock.h>

#include "app/test_room.h"
#include "app/udp_relay.h"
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
  struct MainCore : ObjLogicNode, IGEventListener {
    bool HandleEvent(BaseEvent& event) override {
      const auto& packet = event.As<NMEvent_UDPPacket>();
      messageIds.push_back(E_MSG_ID(packet.msgID));
      if (const auto* const push = dynamic_cast<const TNotifySync*>(packet.msgBody.Get())) {
        for (const auto& input : push->OneGroupFrameData[0]->FrameData) inputs.push_back(input);
      }
      return true;
    }
    std::vector<E_MSG_ID> messageIds;
    Records<TFrameOnePlayerInput> inputs;  // of all received frames
  };

  BattleRoomTest() {
    Clock::Set(&clock);
    Session::Uin = own;
    mainCore->AttachNode(X2MBridge::InitStaticInstance());
    X2MBridge::Instance()->AttachListener(EventId::N2M_UDPPacket, mainCore.Get());
  }
  ~BattleRoomTest() override {
    GameUdpClient::RudpDestroy();
    X2MBridge::ShutdownStaticInstance();
    Session::Uin = 0;
    Clock::Set(nullptr);
  }

  void RunSeconds(double seconds) {
    for (double passed = 0; passed < seconds; passed += 0.02) {
      for (const auto& [uin, link] : relays) link->Poll(clock.MonotonicNs());
      for (int pass = 0; pass < 3; ++pass) {
        if (const auto client = GameUdpClient::Get()) client->RunSenderSync(), client->RunReciveSync();
        room->Poll();
      }
      mainCore->UpdateLogicTree(), mainCore->UpdateListenerTree(), mainCore->UpdateEvents(),
          mainCore->SwapEventQueues();
      clock.AdvanceNs(20'000'000);
    }
  }
  void Connect(int64_t uin, int delay = 20) {  // delay: ms, each way
    Session::Uin = uin;
    auto& link = relays[uin];
    if (!link)
      link = std::make_unique<UdpRelay>(room->Port(), UdpRelay::Conditions{.minDelayMs = delay, .maxDelayMs = delay});
    GameUdpClient::RUdp()->Stop();
    GameUdpClient::RudpConnect("127.0.0.1", link->port);
  }
  bool TryEnter() {
    RUdpTarsHandler::sendMsg(E_MSG_UDP_ID_PVP_ENTER_ROOM, Make<TMsgReqPVPEnterRoom>());
    RunSeconds(4);
    return std::ranges::count(TakeMessageIds(), E_MSG_UDP_ID_PVP_ENTER_ROOM) > 0;
  }
  void CreateRoom(const std::vector<int64_t>& members) {
    room.emplace(BattleRoom::CreateRoomInfo(*MakeLobbyRoom(members), 1));
  }
  static void ReportLoaded() {
    const auto report = Make<TMsgReqPopLoadingProgress>();
    report->Progress = 100;
    RUdpTarsHandler::sendMsg(E_MSG_UDP_ID_POP_LOADING_PROGRESS, report);
  }
  std::vector<E_MSG_ID> TakeMessageIds() { return std::exchange(mainCore->messageIds, {}); }

  ManualClock clock{0};
  const Ref<MainCore> mainCore = Make<MainCore>();
  std::optional<BattleRoom> room;
  std::map<int64_t, std::unique_ptr<UdpRelay>> relays;
};

// The link is slow: at the second attempt, packets of the first handshake are still on their way.
TEST_F(BattleRoomTest, LetsAMemberEnterOnASlowLinkWhileAnotherLeaves) {
  CreateRoom({own, other});
  Connect(own, 1500);
  RunSeconds(4);
  EXPECT_TRUE(TryEnter());
  GameUdpClient::RudpDisConnect();
  RunSeconds(0.02);
  Connect(other, 1000);
  RunSeconds(2.6);
  Connect(other);
  RunSeconds(2);
  EXPECT_TRUE(TryEnter());
}

TEST_F(BattleRoomTest, RemovesAMemberWhoStillLoadsAfterAMinute) {
  CreateRoom({own, other});
  Connect(own);
  RunSeconds(1);
  EXPECT_TRUE(TryEnter());
  RunSeconds(50);
  EXPECT_FALSE(room->IsOver());
  RunSeconds(10);
  EXPECT_TRUE(room->IsOver());
  TakeMessageIds();
  ReportLoaded();
  RunSeconds(1);
  EXPECT_THAT(TakeMessageIds(), ElementsAre(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF));
}

TEST_F(BattleRoomTest, SendsNoFramesForTheTimeThatTheMachineHasSlept) {
  CreateRoom({own});
  Connect(own);
  RunSeconds(1);
  EXPECT_TRUE(TryEnter());
  ReportLoaded();
  RunSeconds(1);
  RUdpTarsHandler::sendMsg(E_MSG_UDP_ID_PVP_READY, Make<TMsgReqPVPReady>());
  RunSeconds(1);
  EXPECT_GT(room->FrameCount(), 10);
  clock.AdvanceNs(9 * 3600'000'000'000);
  RunSeconds(1);
  EXPECT_LT(room->FrameCount(), 400);
}

// After a silence, several inputs come at once, and delay the hero. The room drops them one by one, but keeps the
// presses of the attack button.
TEST_F(BattleRoomTest, EndsTheDelayOfAHeroAfterASilenceWithoutLosingPresses) {
  CreateRoom({own});
  Connect(own);
  RunSeconds(1);
  EXPECT_TRUE(TryEnter());
  ReportLoaded();
  RunSeconds(1);
  RUdpTarsHandler::sendMsg(E_MSG_UDP_ID_PVP_READY, Make<TMsgReqPVPReady>());
  RunSeconds(1);
  int sent = 0, back = 0, presses = 0;
  int64_t next = clock.MonotonicNs();
  // Sends an input in each frame, and a press in each tenth. Returns how many frames ago the last received one was
  // sent.
  const auto plays = [&](int frames) {
    for (const int end = sent + frames; sent < end; RunSeconds(0.02)) {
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
    for (const auto& input : std::exchange(mainCore->inputs, {})) {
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
