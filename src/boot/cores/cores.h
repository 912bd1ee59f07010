// The roots of the logic trees. The main core lives on a scene object and is stepped once per rendered frame. The logic
// core, which owns the lock-step world, and the network core are either its sub-nodes or roots of threads of their own
// that run one pass after the other.
#pragma once

#include <thread>

#include "platform/shared_ref.h"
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

// Facts about the run, for every thread to read. The next scene overwrites them.
struct LMDataOcean {
  static inline std::atomic<eDemoThreadMode> mCurThreadMode = eDemoThreadMode::L_M_N;
  static inline std::atomic<eDemoType> mCurDemo = eDemoType::Demo1;
  static inline std::atomic<int> mMainThreadId = -1, mLogicThreadId = -1, mNetThreadId = -1;
  static inline std::atomic<int64_t> mMainThreadFrameCounter = 0, mLogicThreadFrameCounter = 0,
                                     mNetThreadFrameCounter = 0;
  static inline std::atomic<bool> mMainThreadStarted = false, mLogicThreadStarted = false, mNetThreadStarted = false;

  // A threaded core sleeps when it has nothing to do. One that doesn't lets a pass follow the other at once, and would
  // starve the main thread if it were raised, too.
  static inline std::atomic<bool> restWhenIdle = true;
  static inline std::atomic<bool> raisePriority = true;  // not on machines that others use, too
};

// The logic and the network core, on whatever thread.
class ThreadedLogicCore : public ObjLogicNode {
 public:
  void OnStart();   // on the thread that starts it: from here on its bridge takes posts
  void OnStop();    // the loop ends after its pass, and its rest at once
  void MainLoop();  // the body of its own thread

  // For a clock that the caller moves: comes back when all that was posted so far is handled and one whole pass has
  // begun and ended since. False when the core posts to itself without end.
  bool FinishPass() {
    AskForPass();
    return AwaitPass();
  }
  void AskForPass();  // of several cores first, so that they work side by side
  bool AwaitPass();

  // --- nothing here calls these
  const char* ThreadName() const { return name; }

 protected:
  ThreadedLogicCore(const char* name, ePMGameNodeNameDefs nodeName, eLogicCorePriority priority, int gcGap);
  virtual Ref<BridgeNode> InitBridge() = 0;
  virtual void InitSubNodes() = 0;
  virtual void ShutdownSubNodes() = 0;
  virtual std::chrono::milliseconds Rest() const = 0;  // for so long nothing is to be done without a post
  static void RaisePriority();

 private:
  void OnAttached(IGLogicNode&) override;  // as a sub-node of the main core
  void OnDetached(IGLogicNode&) override;
  void Pass();
  template <class Work>
  void Guard(Work work);  // a failure costs its work, and the core goes on hearing events
  bool IsWaitedFor() const {
    const uint32_t ahead = wanted - passes;
    return ahead == 1 || ahead == 2;  // never by a number from long ago, when the passes have gone round
  }

  const char* const name;
  const int64_t gcGap;
  int64_t gcTime = 0, lastStart = 0;  // of the last pass; 0 before the first
  std::atomic<bool> isEnd = false;
  std::atomic<uint32_t> passes = 0, wanted = 0;  // who waits is told at that one; the core does not rest before
  Ref<BridgeNode> bridge;
};

// Owns the lock-step world, from its wake-up to the end of the core.
class LLogicCore : public ThreadedLogicCore {
 public:
  LLogicCore();
  static Ref<LLogicCore> Instance() { return mInstance.Get(); }
  static inline Ref<ObjLogicNode> (*MakeBattleNode)() = nullptr;

 private:
  Ref<BridgeNode> InitBridge() override;
  void InitSubNodes() override;
  void ShutdownSubNodes() override;
  std::chrono::milliseconds Rest() const override;
  void OnLogicNodeUpdate(FP inDeltaTime) override;
  static inline SharedRef<LLogicCore> mInstance;
};

// Pumps the battle server's channel.
class NLogicCore : public ThreadedLogicCore {
 public:
  NLogicCore();
  static Ref<NLogicCore> Instance() { return mInstance.Get(); }
  static inline Ref<ObjLogicNode> (*MakeBattleNode)() = nullptr;

 private:
  Ref<BridgeNode> InitBridge() override;
  void InitSubNodes() override;
  void ShutdownSubNodes() override;
  std::chrono::milliseconds Rest() const override { return std::chrono::milliseconds(pumping ? 0 : 1000); }
  void OnLogicNodeUpdate(FP inDeltaTime) override;
  bool pumping = false;  // the channel runs
  static inline SharedRef<NLogicCore> mInstance;
};

// Runs one core on a thread of its own.
class DemoGameThread {
 public:
  ~DemoGameThread() { Stop(); }
  void Start(Ref<ThreadedLogicCore> inLogicCore);
  void Stop();  // comes back when the thread has ended
  ThreadedLogicCore* LogicCore() const { return mLogicCore.Get(); }

 private:
  Ref<ThreadedLogicCore> mLogicCore;
  std::thread mWorkingThread;
};
