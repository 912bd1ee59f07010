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
#include "proto/battle_room.h"
#include "proto/enums.h"
#include "proto/frame_sync.h"
#include "shell/events/network.h"
#include "shell/nodes/bridges.h"

using testing::ElementsAre;
using enum E_MSG_ID;

namespace {

constexpr int64_t own = 500;  // the player's account
constexpr int64_t nsPerMs = 1'000'000;

struct BattleRoomTest : testing::Test {
  // Stands in for the client's main core, which handles the messages of the room.
  struct MainCore : ObjLogicNode, IGEventListener {
    bool HandleEvent(BaseEvent& event) override {
      const auto& packet = event.As<NMEvent_UDPPacket>();
      messageIds.push_back(E_MSG_ID(packet.msgID));
      if (const auto* const push = dynamic_cast<const TNotifySync*>(packet.msgBody.Get())) {
        for (const auto& frame : push->OneGroupFrameData) {
          for (const auto& input : frame->FrameData) inputs.push_back(input);
        }
      }
      if (const auto* const entry = dynamic_cast<const TMsgResPVPEnterRoom*>(packet.msgBody.Get()))
        hasEntered = entry->iRet == E_SVR_RET_SUCCESS;
      return eventConsumed;
    }
    std::vector<E_MSG_ID> messageIds;
    Records<TFrameOnePlayerInput> inputs;  // of all received frames
    bool hasEntered = false;               // the room has let the member in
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

  static constexpr double stepSeconds = 0.02;
  void RunSeconds(double seconds) {
    for (double passed = 0; passed < seconds; passed += stepSeconds) {
      relay->Poll(clock.MonotonicNs());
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
      clock.AdvanceNs(int64_t(stepSeconds * 1e9));
    }
  }
  void SetDelay(int ms) {  // of the link between the client and the room, each way
    relay = std::make_unique<UdpRelay>(room->Port(), UdpRelay::Conditions{.minDelayMs = ms, .maxDelayMs = ms});
  }
  void Connect() {
    GameUdpClient::RUdp()->Stop();
    GameUdpClient::RudpConnect("127.0.0.1", relay->port);
  }
  bool TryEnter() {  // waits 4 s for the reply
    mainCore->hasEntered = false;
    RUdpTarsHandler::sendMsg(E_MSG_UDP_ID_PVP_ENTER_ROOM, Make<TMsgReqPVPEnterRoom>());
    RunSeconds(4);
    mainCore->messageIds.clear();
    return mainCore->hasEntered;
  }
  void CreateRoom() {  // with a single member
    constexpr int seed = 1;
    room.emplace(BattleRoom::CreateRoomInfo(*MakeLobbyRoom({own}), seed));
    SetDelay(20);
  }
  static void ReportLoaded() {
    const auto report = Make<TMsgReqPopLoadingProgress>();
    report->Progress = 100;  // %
    RUdpTarsHandler::sendMsg(E_MSG_UDP_ID_POP_LOADING_PROGRESS, report);
  }
  void StartBattleAlone() {
    CreateRoom();
    Connect();
    RunSeconds(1);
    EXPECT_TRUE(TryEnter());
    ReportLoaded();
    RunSeconds(1);
    RUdpTarsHandler::sendMsg(E_MSG_UDP_ID_PVP_READY, Make<TMsgReqPVPReady>());
    RunSeconds(1);
  }

  ManualClock clock{0};
  const Ref<MainCore> mainCore = Make<MainCore>();
  std::optional<BattleRoom> room;
  std::unique_ptr<UdpRelay> relay;
};

TEST_F(BattleRoomTest, LetsAMemberEnterOnASlowLink) {
  CreateRoom();
  SetDelay(1500);
  Connect();
  RunSeconds(4);  // the reply to the handshake needs 3 s
  EXPECT_TRUE(TryEnter());
}

// The client gives the first handshake up, and begins another one on the same link. The last packet of the first one
// arrives meanwhile, and must not end the second one.
TEST_F(BattleRoomTest, LetsAMemberEnterWhoConnectsAgainDuringTheHandshake) {
  CreateRoom();
  SetDelay(1000);
  Connect();
  RunSeconds(2.6);  // the client has sent the last packet of the handshake after 2 s
  Connect();
  RunSeconds(2);
  EXPECT_TRUE(TryEnter());
}

TEST_F(BattleRoomTest, RemovesAMemberWhoStillLoadsAfterAMinute) {
  CreateRoom();
  Connect();
  RunSeconds(1);
  EXPECT_TRUE(TryEnter());
  RunSeconds(50);  // 55 s since the room was opened
  EXPECT_FALSE(room->IsOver());
  RunSeconds(10);
  EXPECT_TRUE(room->IsOver());  // nobody is left in it
  // The room only tells the members who are left. The removed one is told when his client reports its progress.
  ReportLoaded();
  RunSeconds(1);
  EXPECT_THAT(mainCore->messageIds, ElementsAre(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF));
}

TEST_F(BattleRoomTest, SendsOnlyTheLastFramesOfTheTimeThatTheMachineHasSlept) {
  StartBattleAlone();
  const int framesBefore = room->FrameCount();
  EXPECT_GT(framesBefore, 10);
  constexpr int64_t hour = 3600'000 * nsPerMs;
  clock.AdvanceNs(9 * hour);
  RunSeconds(1);
  constexpr int expectedFrames = (20 + 1) * 1000 / LogicFrameDelta;  // the last 20 s of the sleep, and this second
  EXPECT_NEAR(room->FrameCount() - framesBefore, expectedFrames, 2);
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
  // Sends the inputs of the next frames, each in its frame. Returns how many frames ago the last received one was sent.
  const auto playFrames = [&](int count) {
    for (const int end = lastSent + count; lastSent < end; RunSeconds(stepSeconds)) {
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
  const int usualDelay = playFrames(10 * framesPerPress - 1);
  RunSeconds(0.4);  // the inputs of 6 frames wait. The first one, which the room drops, has a press
  EXPECT_GT(playFrames(30), usualDelay);
  playFrames(300);  // the room drops an input after each 60 frames with a delay
  EXPECT_LE(playFrames(10), usualDelay);
  EXPECT_EQ(receivedPresses, lastReceived / framesPerPress);
}

// During a silence, the player changes his weapon three times. The room then gets more inputs than it keeps.
TEST_F(BattleRoomTest, KeepsThreePressesOfAnActionButtonAfterASilence) {
  StartBattleAlone();
  mainCore->inputs.clear();
  constexpr int changeWeapon = 3, framesPerPress = 4;
  for (int frame = 0; frame < 3 * framesPerPress; ++frame) {
    const auto request = Make<TMsgReqSync>();
    request->FrameData = Make<TFrameOnePlayerInput>();
    request->FrameData->IsMiss = false;
    request->FrameData->PlayerInput = Make<TPlayerInputData>();
    const auto& action = request->FrameData->PlayerInput->playerInputAction = Make<TPlayerInputAction>();
    action->skillId = frame % framesPerPress == 0 ? changeWeapon : 0;
    RUdpTarsHandler::sendMsg(E_MSG_UDP_ID_REQ_SYNC, request);
  }
  RunSeconds(1);
  const auto isPress = [](const auto& input) {
    return !input->IsMiss && input->PlayerInput->playerInputAction->skillId == changeWeapon;
  };
  EXPECT_EQ(std::ranges::count_if(mainCore->inputs, isPress), 3);
}

}  // namespace
