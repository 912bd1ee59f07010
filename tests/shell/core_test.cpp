#include "boot/cores/cores.h"

#include <gmock/gmock.h>

#include "app/battle_server.h"
#include "battle/world/game_mgr.h"
#include "boot/cores/n_battle_logic.h"
#include "boot/demos/demo_nodes.h"
#include "net/game_udp_client.h"
#include "net/socket_connection.h"
#include "platform/clock.h"
#include "shell/events/battle.h"
#include "shell/nodes/bridges.h"

namespace {

std::atomic<int> buffSum;  // of the ids in all events that the logic core has handled

// The only node in the tests' logic core.
class BuffAdder : public ObjLogicNode, public IGEventListener {
 public:
  bool HandleEvent(BaseEvent& event) override {
    if (buffSum == 0) world = GameMgr::Instance();  // only exists for the core's own thread
    buffSum += event.As<MLEvent_AddBuff>().buffID;
    return eventConsumed;
  }

  static inline Weak<GameMgr> world;

 private:
  void OnAttached(IGLogicNode&) override { X2LBridge::Instance()->AttachListener(EventId::M2L_AddBuff, this); }
};

struct Cores : testing::Test {
  Cores() {
    buffSum = 0;
    LLogicCore::MakeBattleNode = []() -> Ref<ObjLogicNode> { return Make<BuffAdder>(); };
  }
  ~Cores() override { LLogicCore::MakeBattleNode = nullptr; }
};

}  // namespace

// DemoGameThread is also the thread of the real game. FinishPass() waits until the core has handled all events.
TEST_F(Cores, HandleAllEventsUntilTheirThreadStops) {
  DemoGameThread thread;
  thread.Start(Make<LLogicCore>());
  EXPECT_TRUE(X2LBridge::IsValid());  // events can be posted at once
  for (int i = 1; i <= 1000; ++i) X2LBridge::Post(MLEvent_AddBuff{.buffID = 1});
  EXPECT_TRUE(thread.LogicCore()->FinishPass());
  EXPECT_EQ(buffSum, 1000);

  EXPECT_TRUE(BuffAdder::world);
  thread.Stop();
  EXPECT_FALSE(BuffAdder::world);  // ends with its core
  EXPECT_FALSE(X2LBridge::IsValid());
  EXPECT_FALSE(LLogicCore::Instance());
  X2LBridge::Post(MLEvent_AddBuff{.buffID = 1});  // is dropped, and does no harm
  EXPECT_EQ(buffSum, 1000);
}

TEST_F(Cores, CountNoFramesInAPause) {
  DemoGameThread thread;
  thread.Start(Make<LLogicCore>());
  GameMgr::SetPauseGame(true);
  thread.LogicCore()->FinishPass();
  const int64_t frames = LMDataOcean::mLogicThreadFrameCounter;
  thread.LogicCore()->FinishPass();
  EXPECT_EQ(LMDataOcean::mLogicThreadFrameCounter, frames);
  GameMgr::SetPauseGame(false);
  thread.LogicCore()->FinishPass();
  EXPECT_GT(LMDataOcean::mLogicThreadFrameCounter, frames);
  thread.Stop();
}

// The client can run all cores on one thread. Most tests let it do so.
TEST_F(Cores, RunInsideAnotherCoreIfTheyAreItsSubNodes) {
  const auto main = Make<ObjLogicNode>();
  main->AttachNode(Make<NLogicCore>());
  main->AttachNode(Make<LLogicCore>());
  EXPECT_EQ(main->GetNodeByName(int(ePMGameNodeNameDefs::LLogicCore)), LLogicCore::Instance().Get());
  EXPECT_EQ(main->SubNodes()[0].Get(), NLogicCore::Instance().Get());
  X2LBridge::Post(MLEvent_AddBuff{.buffID = 5});
  main->SwapEventQueues();
  main->UpdateEvents();
  EXPECT_EQ(buffSum, 5);
  main->DetachNode(NLogicCore::Instance().Get());
  main->DetachNode(LLogicCore::Instance().Get());
  EXPECT_FALSE(X2LBridge::IsValid() || X2NBridge::IsValid());
}

TEST_F(Cores, SleepWhileIdleAndStillStopAtOnce) {
  using namespace std::chrono;
  DemoGameThread thread;
  thread.Start(Make<NLogicCore>());
  thread.LogicCore()->FinishPass();  // then the core sleeps
  const auto sleepStart = steady_clock::now();
  const auto oldPasses = LMDataOcean::mNetThreadFrameCounter.load();
  std::this_thread::sleep_for(milliseconds(50));
  // An idle core makes one pass a second, and may still be at the end of its last one. A busy machine may take longer
  // than the 50 ms.
  const auto passes = LMDataOcean::mNetThreadFrameCounter - oldPasses;
  EXPECT_LE(passes, 2 + (steady_clock::now() - sleepStart) / seconds(1));
  const auto stopStart = steady_clock::now();
  thread.Stop();
  EXPECT_LT(steady_clock::now() - stopStart, milliseconds(500));  // doesn't sleep to the end of its second
}

// An idle core sleeps for up to a second, and the player waits for his battle meanwhile.
TEST_F(Cores, WakeUpWhenTheBattleServersNameIsFound) {
  static std::atomic<bool> isNameFound;
  isNameFound = false;
  SocketConnection::Resolve = [](const std::string&) {
    isNameFound.wait(false);
    return std::vector<IpAddress>{{"127.0.0.1"}};
  };
  NLogicCore::MakeBattleNode = []() -> Ref<ObjLogicNode> { return Make<NBattleLogic>(); };
  BattleServer server;
  DemoGameThread thread;
  thread.Start(Make<NLogicCore>());
  X2NBridge::Send_MNEvent_StartUDPConnect("battle.example", server.Port());
  thread.LogicCore()->FinishPass();
  for (int64_t passes = -1; passes != LMDataOcean::mNetThreadFrameCounter;) {  // until the core sleeps
    passes = LMDataOcean::mNetThreadFrameCounter;
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
  }
  const auto start = std::chrono::steady_clock::now();
  isNameFound = true;
  isNameFound.notify_all();
  while (server.synCount == 0) server.Poll();  // until the client begins to connect
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(500));
  thread.Stop();
  GameUdpClient::RudpDestroy();  // the connection outlives the core
  NLogicCore::MakeBattleNode = nullptr;
  SocketConnection::Resolve = ResolveHost;
}

TEST_F(Cores, CountTheTimeThatTheyHaveSleptButOnlyOneSecondInAPass) {
  struct Watch : ObjLogicNode {
    void OnLogicNodeUpdate(FP passed) override { time += passed; }
    FP time;
  };
  static Weak<Watch> watch;  // static, since MakeBattleNode takes no lambda that captures
  LLogicCore::MakeBattleNode = []() -> Ref<ObjLogicNode> {
    const auto made = Make<Watch>();
    watch = made;
    return made;
  };
  ManualClock clock{0};
  clock.AdvanceNs(1);  // for a core, 0 means that it has made no pass yet
  Clock::Set(&clock);
  DemoGameThread thread;
  thread.Start(Make<LLogicCore>());
  for (const int64_t milliseconds : {0, 500, 2500}) {
    clock.AdvanceNs(milliseconds * 1'000'000);
    EXPECT_TRUE(thread.LogicCore()->FinishPass());
  }
  EXPECT_EQ(watch->time, 1.5_fp);  // 0.5 s, and 1 s of the 2.5 s
  thread.Stop();
  Clock::Set(nullptr);
}

// A core may stop at any moment. Then it refuses events, and they are destroyed on the thread that has posted them.
// This must not happen while the bridge is locked: if such an event used it, the thread would wait forever.
TEST_F(Cores, LetARefusedEventUseTheBridgeWhenItIsDestroyed) {
  struct BridgeUser {
    ~BridgeUser() { uses += X2MBridge::IsValid(); }
    int& uses;
  };
  int uses = 0;
  const auto bridge = X2MBridge::InitStaticInstance();  // attached to no core, so it refuses events
  X2MBridge::Send_LMEvent_Callback([user = std::shared_ptr<BridgeUser>(new BridgeUser{uses})] {});
  EXPECT_EQ(uses, 1);
  X2MBridge::ShutdownStaticInstance();
}

// Developers can attach these nodes to see how cores talk to each other. The game doesn't use them.
// Demo 1: a number goes back and forth between the cores, and grows by 1 each time. Demo 3: a client steps through the
// frames of a server, one in each second.
TEST_F(Cores, PassTheDemonstrationsEventsToEachOther) {
  const auto main = Make<ObjLogicNode>();
  main->AttachNode(Make<LLogicCore>());
  main->AttachNode(X2MBridge::InitStaticInstance());
  const auto frames = Make<LFrameSyncSys>();
  main->AttachNode(Make<LNumAccSys>());
  main->AttachNode(Make<MNumAccSys>());
  main->AttachNode(frames);
  struct NumberListener : ObjLogicNode, IGEventListener {
    bool HandleEvent(BaseEvent& event) override {
      lastNumber = event.As<LMEvent_NumAccumForDemo1>().mNumberToAccum;
      return eventPassedOn;
    }
    int lastNumber = 0;
  };
  const auto listener = Make<NumberListener>();
  X2MBridge::Instance()->AttachListener(EventId::NumAccumForDemo1, listener.Get());
  X2LBridge::Post(LMEvent_NumAccumForDemo1{.mNumberToAccum = 1});
  for (int frame : {1, 2, 2}) X2LBridge::Post(LMNEvent_ServerGoOneFrameForDemo3{.mServerFrame = frame});
  std::vector<int> clientFrames;
  for (int loop = 0; loop < 6; ++loop) {  // of 0.5 s each
    main->SwapEventQueues();
    main->UpdateEvents();
    main->OnLogicNodeUpdate(0.5_fp);
    clientFrames.push_back(frames->ClientFrame());
  }
  EXPECT_EQ(listener->lastNumber, 6);                                 // 1 in the first loop, and 1 more in each
  EXPECT_THAT(clientFrames, testing::ElementsAre(0, 1, 1, 2, 2, 2));  // up to the server's frame, which is 2
  main->DetachAllSubNodes();
  X2MBridge::ShutdownStaticInstance();
}
