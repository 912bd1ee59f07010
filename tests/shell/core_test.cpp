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

class Counter : public ObjLogicNode, public IGEventListener {
 public:
  explicit Counter(std::atomic<int>& count) : count(count) {}
  bool HandleEvent(BaseEvent& event) override {
    if (count == 0) game = GameMgr::Instance();  // it belongs to the core's thread
    count += event.As<MLEvent_AddBuff>().buffID;
    return true;
  }

  static inline Weak<GameMgr> game;

 private:
  void OnAttached(IGLogicNode&) override { X2LBridge::Instance()->AttachListener(EventId::M2L_AddBuff, this); }
  std::atomic<int>& count;
};
std::atomic<int> handledCount;

struct Cores : testing::Test {
  Cores() {
    handledCount = 0;
    LLogicCore::MakeBattleNode = []() -> Ref<ObjLogicNode> { return Make<Counter>(handledCount); };
  }
  ~Cores() override { LLogicCore::MakeBattleNode = nullptr; }
};

}  // namespace

TEST_F(Cores, HandleAllEventsUntilTheirThreadStops) {
  DemoGameThread thread;
  thread.Start(Make<LLogicCore>());
  EXPECT_TRUE(X2LBridge::IsValid());  // takes posts at once
  for (int i = 1; i <= 1000; ++i) X2LBridge::Post(MLEvent_AddBuff{.buffID = 1});
  EXPECT_TRUE(thread.LogicCore()->FinishPass());
  EXPECT_EQ(handledCount, 1000);

  GameMgr::SetPauseGame(true);
  thread.LogicCore()->FinishPass();
  const int64_t frames = LMDataOcean::mLogicThreadFrameCounter;
  thread.LogicCore()->FinishPass();
  EXPECT_EQ(LMDataOcean::mLogicThreadFrameCounter, frames);
  GameMgr::SetPauseGame(false);
  thread.LogicCore()->FinishPass();
  EXPECT_GT(LMDataOcean::mLogicThreadFrameCounter, frames);

  EXPECT_TRUE(Counter::game);
  thread.Stop();
  EXPECT_FALSE(Counter::game);  // a world dies with its core
  EXPECT_FALSE(X2LBridge::IsValid());
  EXPECT_FALSE(LLogicCore::Instance());
  X2LBridge::Post(MLEvent_AddBuff{.buffID = 1});
  EXPECT_EQ(handledCount, 1000);
}

TEST_F(Cores, RunInsideAnotherCoreIfTheyAreItsSubNodes) {
  const auto main = Make<ObjLogicNode>();
  main->AttachNode(Make<NLogicCore>());
  main->AttachNode(Make<LLogicCore>());
  EXPECT_EQ(main->GetNodeByName(1), LLogicCore::Instance().Get());
  EXPECT_EQ(main->SubNodes()[0].Get(), NLogicCore::Instance().Get());
  X2LBridge::Post(MLEvent_AddBuff{.buffID = 5});
  main->SwapEventQueues();
  main->UpdateEvents();
  EXPECT_EQ(handledCount, 5);
  main->DetachNode(NLogicCore::Instance().Get());
  main->DetachNode(LLogicCore::Instance().Get());
  EXPECT_FALSE(X2LBridge::IsValid() || X2NBridge::IsValid());
}

TEST_F(Cores, SleepWhileIdleAndStillStopAtOnce) {
  using namespace std::chrono;
  DemoGameThread thread;
  thread.Start(Make<NLogicCore>());
  thread.LogicCore()->FinishPass();
  auto start = steady_clock::now();
  const auto before = LMDataOcean::mNetThreadFrameCounter.load();
  std::this_thread::sleep_for(milliseconds(50));
  EXPECT_LE(LMDataOcean::mNetThreadFrameCounter - before, 2 + (steady_clock::now() - start) / seconds(1));
  start = steady_clock::now();
  thread.Stop();
  EXPECT_LT(steady_clock::now() - start, milliseconds(500));
}

// The player waits for his battle meanwhile, and after a while the client would try another server.
TEST_F(Cores, WakeUpWhenTheBattleServersNameIsFound) {
  static std::atomic<bool> found;
  found = false;
  SocketConnection::Resolve = [](const std::string&) {
    found.wait(false);
    return std::vector<IpAddress>{{"127.0.0.1"}};
  };
  NLogicCore::MakeBattleNode = []() -> Ref<ObjLogicNode> { return Make<NBattleLogic>(); };
  BattleServer server;
  DemoGameThread thread;
  thread.Start(Make<NLogicCore>());
  X2NBridge::Send_MNEvent_StartUDPConnect("battle.example", server.Port());
  thread.LogicCore()->FinishPass();
  std::this_thread::sleep_for(std::chrono::milliseconds(20));  // it sleeps by now
  const auto start = std::chrono::steady_clock::now();
  found = true;
  found.notify_all();
  while (server.synCount == 0) server.Poll();
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(500));
  thread.Stop();
  GameUdpClient::RudpDestroy();
  NLogicCore::MakeBattleNode = nullptr;
  SocketConnection::Resolve = ResolveHost;
}

TEST_F(Cores, CountTheTimeThatTheyHaveSlept) {
  struct Watch : ObjLogicNode {
    void OnLogicNodeUpdate(FP passed) override { time += passed; }
    FP time;
  };
  static Weak<Watch> watch;
  LLogicCore::MakeBattleNode = []() -> Ref<ObjLogicNode> {
    const auto made = Make<Watch>();
    watch = made;
    return made;
  };
  ManualClock clock{0};
  clock.AdvanceNs(1);
  Clock::Set(&clock);
  DemoGameThread thread;
  thread.Start(Make<LLogicCore>());
  for (const int64_t milliseconds : {0, 500, 2500}) {  // of the last one a second counts
    clock.AdvanceNs(milliseconds * 1'000'000);
    EXPECT_TRUE(thread.LogicCore()->FinishPass());
  }
  EXPECT_EQ(watch->time, 1.5_fp);
  thread.Stop();
  Clock::Set(nullptr);
}

// A core may stop at any moment. Then it refuses events, and they are destroyed on the thread that has posted them.
TEST_F(Cores, LetARefusedEventUseTheBridgeWhenItIsDestroyed) {
  struct Asker {
    ~Asker() { refused += X2MBridge::IsValid(); }
    int& refused;
  };
  int refused = 0;
  const auto bridge = X2MBridge::InitStaticInstance();  // no core has taken it yet
  X2MBridge::Send_LMEvent_Callback([asker = std::shared_ptr<Asker>(new Asker{refused})] {});
  EXPECT_EQ(refused, 1);
  X2MBridge::ShutdownStaticInstance();
}

TEST_F(Cores, PassTheDemonstrationsEventsToEachOther) {
  const auto main = Make<ObjLogicNode>();
  main->AttachNode(Make<LLogicCore>());
  main->AttachNode(X2MBridge::InitStaticInstance());
  const auto frames = Make<LFrameSyncSys>();
  main->AttachNode(Make<LNumAccSys>());
  main->AttachNode(Make<MNumAccSys>());
  main->AttachNode(frames);
  struct Last : ObjLogicNode, IGEventListener {
    bool HandleEvent(BaseEvent& event) override {
      return number = event.As<LMEvent_NumAccumForDemo1>().mNumberToAccum, false;
    }
    int number = 0;
  };
  const auto last = Make<Last>();
  X2MBridge::Instance()->AttachListener(EventId::NumAccumForDemo1, last.Get());
  X2LBridge::Post(LMEvent_NumAccumForDemo1{.mNumberToAccum = 1});
  for (int frame : {1, 2, 2}) X2LBridge::Post(LMNEvent_ServerGoOneFrameForDemo3{.mServerFrame = frame});
  std::vector<int> entered;
  for (int loop = 0; loop < 6; ++loop) {
    main->SwapEventQueues();
    main->UpdateEvents();
    main->OnLogicNodeUpdate(0.5_fp);
    entered.push_back(frames->ClientFrame());
  }
  EXPECT_EQ(last->number, 6);
  EXPECT_THAT(entered, testing::ElementsAre(0, 1, 1, 2, 2, 2));
  main->DetachAllSubNodes();
  X2MBridge::ShutdownStaticInstance();
}
