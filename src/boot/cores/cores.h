// The three cores, which are the roots of the logic trees. The main core (m_logic_core.h) is a component, and runs once
// per rendered frame. The logic core runs the world of a battle or of the town, and the network core sends and receives
// the packets of the battle server.
// These two run in passes, each on its own thread, or on the main thread as sub-nodes of the main core.
#pragma once

#include <thread>

#include "platform/atomic_ref.h"
#include "shell/nodes/bridges.h"
#include "shell/nodes/logic_node.h"

enum class eDemoThreadMode {
  LMN,   // all cores on the main thread
  LM_N,  // the network core on its own
  L_M_N  // the logic and the network core each on its own
};
enum class eDemoType { Demo1, Demo2, Demo3, Normal };
enum class ePMGameNodeNameDefs { LLogicCore = 1, NLogicCore };
enum class eLogicCorePriority { LLogicCore = 500, NLogicCore = 999 };

// The state of the cores, for any thread. A new scene sets the mode, the demo and the thread ids again, but the
// counters go on.
struct LMDataOcean {
  static inline std::atomic<eDemoThreadMode> mCurThreadMode = eDemoThreadMode::L_M_N;
  static inline std::atomic<eDemoType> mCurDemo = eDemoType::Demo1;
  static inline std::atomic<int> mMainThreadId = -1, mLogicThreadId = -1, mNetThreadId = -1;
  static inline std::atomic<int64_t> mMainThreadFrameCounter = 0, mLogicThreadFrameCounter = 0,
                                     mNetThreadFrameCounter = 0;
  static inline std::atomic<bool> mMainThreadStarted = false, mLogicThreadStarted = false, mNetThreadStarted = false;

  // True: a core on its own thread sleeps when it has nothing to do. False: it starts the next pass at once. Then its
  // thread gets no higher priority, or the main thread would starve.
  static inline std::atomic<bool> sleepWhenIdle = true;
  static inline std::atomic<bool> raisePriority = true;  // of the cores' threads; false on shared machines
};

// The base of the logic core and the network core, on their own threads or on the main thread.
class ThreadedLogicCore : public ObjLogicNode {
 public:
  void OnStart();   // on the thread that starts the core. From here on, events can be posted to it
  void OnStop();    // ends MainLoop() after the current pass
  void MainLoop();  // the body of its own thread

  // For callers that move the clock themselves, such as tests: returns when everything that was posted so far is
  // handled, and a whole pass has begun and ended since. False: the core posts events to itself without end.
  bool FinishPass() {
    RequestPass();
    return WaitForPass();
  }
  void RequestPass();  // ask all cores first, and then wait for each: so they work in parallel
  bool WaitForPass();

  // --- nothing here calls these
  const char* ThreadName() const { return name; }

 protected:
  ThreadedLogicCore(const char* name, ePMGameNodeNameDefs nodeName, eLogicCorePriority priority, int gcSeconds);
  virtual Ref<BridgeNode> InitBridge() = 0;
  virtual void InitSubNodes() = 0;
  virtual void ShutdownSubNodes() = 0;
  virtual std::chrono::milliseconds MaxSleep() const = 0;  // how long the core may sleep if no event comes
  static void RaisePriority();

 private:
  void OnAttached(IGLogicNode&) override;  // as a sub-node of the main core
  void OnDetached(IGLogicNode&) override;
  void RunPass();
  template <class Work>
  void TryCall(Work work);  // logs a failure of `work`, so that the core goes on
  // An old `requestedPass` doesn't count, also when `finishedPasses` has wrapped around.
  bool IsPassRequested() const {
    const uint32_t missingPasses = requestedPass - finishedPasses;
    return missingPasses == 1 || missingPasses == 2;
  }

  const char* const name;
  const int64_t gcIntervalNs;  // between two calls of GC()
  int64_t sinceGcNs = 0;       // since the last of them
  int64_t lastStartNs = 0;     // when the last pass began; 0: there was none
  std::atomic<bool> isStopping = false;
  std::atomic<uint32_t> finishedPasses = 0;  // their number so far
  // WaitForPass() waits until `finishedPasses` has this value, and the core doesn't sleep before.
  std::atomic<uint32_t> requestedPass = 0;
  Ref<BridgeNode> bridge;
};

// Runs the world of a battle or of the town. It begins with MLEvent_GameMgrAwake, and ends with this core at the
// latest.
class LLogicCore : public ThreadedLogicCore {
 public:
  LLogicCore();
  static Ref<LLogicCore> Instance() { return mInstance.Get(); }
  static inline Ref<ObjLogicNode> (*MakeBattleNode)() = nullptr;

 private:
  Ref<BridgeNode> InitBridge() override;
  void InitSubNodes() override;
  void ShutdownSubNodes() override;
  std::chrono::milliseconds MaxSleep() const override;
  void OnLogicNodeUpdate(FP inDeltaTime) override;
  static inline AtomicRef<LLogicCore> mInstance;
};

// Sends and receives the packets of the connection to the battle server.
class NLogicCore : public ThreadedLogicCore {
 public:
  NLogicCore();
  static Ref<NLogicCore> Instance() { return mInstance.Get(); }
  static inline Ref<ObjLogicNode> (*MakeBattleNode)() = nullptr;

 private:
  Ref<BridgeNode> InitBridge() override;
  void InitSubNodes() override;
  void ShutdownSubNodes() override;
  std::chrono::milliseconds MaxSleep() const override {
    return std::chrono::milliseconds(isConnectionRunning ? 0 : 1000);
  }
  void OnLogicNodeUpdate(FP inDeltaTime) override;
  bool isConnectionRunning = false;  // the connection to the battle server
  static inline AtomicRef<NLogicCore> mInstance;
};

// Runs one core on a thread of its own.
class DemoGameThread {
 public:
  ~DemoGameThread() { Stop(); }
  void Start(Ref<ThreadedLogicCore> inLogicCore);
  void Stop();                                                       // returns when the thread has ended
  ThreadedLogicCore* LogicCore() const { return mLogicCore.Get(); }  // null: not running

 private:
  Ref<ThreadedLogicCore> mLogicCore;
  std::thread mWorkingThread;
};
