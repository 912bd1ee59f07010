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

constexpr int64_t own = 500, other = 501;  // accounts
constexpr int64_t nsPerMs = 1'000'000;

struct BattleRoomTest : testing::Test {
  struct MainCore : ObjLogicNode, IGEventListener {
    bool HandleEvent(BaseEvent& event) override {
      const auto& packet = event.As<NMEvent_UDPPacket>();
      messageIds.push_back(E_MSG_ID(packet.msgID));
      if (const auto* const push = dynamic_cast<const TNotifySync*>(packet.msgBody.Get())) {
        for (const auto& input : push->OneGroupFrameData[0]->FrameData) inputs.push_back(input);
      }
      return eventConsumed;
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
    constexpr int stepMs = 20;
    for (double passed = 0; passed < seconds; passed += 0.02) {
      for (const auto& [uin, relay] : relays) relay->Poll(clock.MonotonicNs());
      // A packet, its answer, and the answer to that can all go through in one step.
      for (int pass = 0; pass < 3; ++pass) {
        if (const auto client = GameUdpClient::Get()) {
          client->RunSenderSync();
          client->RunReciveSync();
        }
        room->Poll();
      }
      mainCore->UpdateLogicTree();
      mainCore->UpdateListenerTree();
      mainCore->UpdateEvents();
      mainCore->SwapEventQueues();
      clock.AdvanceNs(stepMs * nsPerMs);
    }
  }
  // delayMs: of the account's link, each way. Later calls for the same account use the same link.
  void Connect(int64_t uin, int delayMs = 20) {
    Session::Uin = uin;
    auto& relay = relays[uin];
    if (!relay) {
      relay =
          std::make_unique<UdpRelay>(room->Port(), UdpRelay::Conditions{.minDelayMs = delayMs, .maxDelayMs = delayMs});
    }
    GameUdpClient::RUdp()->Stop();
    GameUdpClient::RudpConnect("127.0.0.1", relay->port);
  }
  bool TryEnter() {  // waits 4 s for the reply
    RUdpTarsHandler::sendMsg(E_MSG_UDP_ID_PVP_ENTER_ROOM, Make<TMsgReqPVPEnterRoom>());
    RunSeconds(4);
    return std::ranges::count(TakeMessageIds(), E_MSG_UDP_ID_PVP_ENTER_ROOM) > 0;
  }
  void CreateRoom(const std::vector<int64_t>& members) {
    constexpr int seed = 1;
    room.emplace(BattleRoom::CreateRoomInfo(*MakeLobbyRoom(members), seed));
  }
  static void ReportLoaded() {
    const auto report = Make<TMsgReqPopLoadingProgress>();
    report->Progress = 100;  // %
    RUdpTarsHandler::sendMsg(E_MSG_UDP_ID_POP_LOADING_PROGRESS, report);
  }
  void StartBattleAlone() {
    CreateRoom({own});
    Connect(own);
    RunSeconds(1);
    EXPECT_TRUE(TryEnter());
    ReportLoaded();
    RunSeconds(1);
    RUdpTarsHandler::sendMsg(E_MSG_UDP_ID_PVP_READY, Make<TMsgReqPVPReady>());
    RunSeconds(1);
  }
  std::vector<E_MSG_ID> TakeMessageIds() { return std::exchange(mainCore->messageIds, {}); }

  ManualClock clock{0};
  const Ref<MainCore> mainCore = Make<MainCore>();
  std::optional<BattleRoom> room;
  std::map<int64_t, std::unique_ptr<UdpRelay>> relays;
};

TEST_F(BattleRoomTest, LetsAMemberEnterOnASlowLinkAtTheSecondAttempt) {
  CreateRoom({own, other});
  Connect(own, 1500);
  RunSeconds(4);  // the handshake's answer needs 3 s
  EXPECT_TRUE(TryEnter());
  GameUdpClient::RudpDisConnect();
  RunSeconds(0.02);
  Connect(other, 1000);
  RunSeconds(2.6);  // the last packet of the handshake left after 2 s, and is still on its way
  Connect(other);
  RunSeconds(2);
  EXPECT_TRUE(TryEnter());
}

TEST_F(BattleRoomTest, RemovesAMemberWhoStillLoadsAfterAMinute) {
  CreateRoom({own, other});
  Connect(own);
  RunSeconds(1);
  EXPECT_TRUE(TryEnter());
  RunSeconds(50);  // 55 s since the room was opened
  EXPECT_FALSE(room->IsOver());
  RunSeconds(10);
  EXPECT_TRUE(room->IsOver());
  TakeMessageIds();
  ReportLoaded();  // his client hasn't noticed the removal, so it is told again
  RunSeconds(1);
  EXPECT_THAT(TakeMessageIds(), ElementsAre(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF));
}

TEST_F(BattleRoomTest, SendsNoFramesForTheTimeThatTheMachineHasSlept) {
  StartBattleAlone();
  EXPECT_GT(room->FrameCount(), 10);  // a second has 15 frames
  constexpr int64_t hour = 3600'000 * nsPerMs;
  clock.AdvanceNs(9 * hour);
  RunSeconds(1);
  EXPECT_LT(room->FrameCount(), 400);  // about 300 for the last 20 s, and not those of 9 hours
}

// After a silence, several inputs come at once, and delay the hero. The room drops them one by one, but keeps the
// presses of the attack button.
TEST_F(BattleRoomTest, EndsTheDelayOfAHeroAfterASilenceWithoutLosingPresses) {
  StartBattleAlone();
  constexpr int framesPerPress = 10;
  constexpr int64_t frameNs = LogicFrameDelta * nsPerMs;
  int lastSent = 0, lastReceived = 0;  // the numbers of inputs
  int receivedPresses = 0;
  int64_t nextInputNs = clock.MonotonicNs();
  // Sends an input in each frame. Returns how many frames ago the last received one was sent.
  const auto playFrames = [&](int count) {
    for (const int end = lastSent + count; lastSent < end; RunSeconds(0.02)) {
      for (; clock.MonotonicNs() >= nextInputNs; nextInputNs += frameNs) {
        const auto request = Make<TMsgReqSync>();
        const auto& input = request->FrameData = Make<TFrameOnePlayerInput>();
        input->FrameID = ++lastSent;
        input->IsMiss = false;
        input->PlayerInput = Make<TPlayerInputData>();
        input->PlayerInput->playerInputAction = Make<TPlayerInputAction>();
        input->PlayerInput->playerInputAction->isInputFire = lastSent % framesPerPress == 0;
        RUdpTarsHandler::sendMsg(E_MSG_UDP_ID_REQ_SYNC, request);
      }
    }
    for (const auto& input : std::exchange(mainCore->inputs, {})) {
      if (input->IsMiss) continue;
      receivedPresses += input->PlayerInput->playerInputAction->isInputFire;
      lastReceived = input->FrameID;
    }
    return lastSent - lastReceived;
  };
  const int usualDelay = playFrames(100);
  nextInputNs -= 5 * frameNs;  // the inputs of 5 frames are sent at once
  EXPECT_GT(playFrames(30), usualDelay);
  playFrames(300);  // an input is dropped after each 60 frames with a delay
  EXPECT_LE(playFrames(10), usualDelay);
  EXPECT_EQ(receivedPresses, lastReceived / framesPerPress);
}

}  // namespace
