/*
 * Drives the logic tree of the main thread. Each rendered frame becomes one pass, which updates
 * the tree and its listeners, handles events, updates the nodes' logic and then swaps the event
 * queues. Awake attaches the bridge first and then the nodes of MakeBattleNodes, so that list must
 * be filled before the core is added. RunUntilIdle runs the same passes without time, in turn with
 * the cores on threads of their own.
 */
#include "boot/cores/m_logic_core.h"

#include <algorithm>
#include <vector>

#include "battle/sync/frame_sync_mgr.h"
#include "battle/world/game_mgr.h"
#include "platform/engine/engine.h"
#include "platform/thread.h"
#include "shell/nodes/bridges.h"

void MLogicCore::Awake() {
  mInstance = this;
  LMDataOcean::mMainThreadId = ThreadId();
  AttachNode(X2MBridge::InitStaticInstance());
  for (const auto make : MakeBattleNodes) AttachNode(make());
  LMDataOcean::mMainThreadStarted = true;
  FrameSyncMgr::OnRenderedFrame();  // from now on, a missing rendered frame is noticed, even the first one
}

// The tree is detached first, while mInstance and the bridge still exist, so code that runs during
// the detaching can still reach both.
void MLogicCore::OnDestroy() {
  MBLogicNode::OnDestroy();
  FrameSyncMgr::OnRenderingEnded();
  mInstance = {};
  X2MBridge::ShutdownStaticInstance();
}

void MLogicCore::Update() {
  FrameSyncMgr::OnRenderedFrame();
  RunPass(FP::FromFloat(float(Time::Delta())));
}

void MLogicCore::RunPass(FP deltaTime) {
  UpdateLogicTree();
  UpdateListenerTree();
  UpdateEvents();
  OnLogicNodeUpdate(deltaTime);
  SwapEventQueues();
  mLogicNodeGCTimeAccum += deltaTime;
  if (mLogicNodeGCTimeAccum > mLogicNodeGCGap) {
    // Keeps the remainder: at 10.25 seconds GC runs, and 0.25 already counts towards the next
    // time.
    mLogicNodeGCTimeAccum -= mLogicNodeGCGap;
    GC();
  }
}

void MLogicCore::OnLogicNodeUpdate(FP inDeltaTime) {
  const bool isPaused = GameMgr::PauseGame();
  if (isPaused) return;
  ++LMDataOcean::mMainThreadFrameCounter;
  MBLogicNode::OnLogicNodeUpdate(inDeltaTime);
}

template <class Bridge>
static bool HasPendingEvents() {
  const auto bridge = Bridge::Instance();
  return bridge && bridge->HasEvents();
}

// Waits for the cores that have their own threads. False: one of them posts events to itself without end.
static bool FinishThreadPasses() {
  std::vector<Ref<ThreadedLogicCore>> cores = {NLogicCore::Instance(), LLogicCore::Instance()};
  std::erase_if(cores, [](const auto& core) { return !core || core->ParentNode(); });  // run with the main core
  for (const auto& core : cores) core->RequestPass();
  return std::ranges::all_of(cores, [](const auto& core) { return core->WaitForPass(); });
}

bool MLogicCore::RunUntilIdle() {
  constexpr int maxRounds = 1000;
  for (int round = 0; round < maxRounds; ++round) {
    if (const Ref<MLogicCore> mainCore(Instance().Get()); mainCore) mainCore->RunPass(0);
    if (!FinishThreadPasses()) return false;
    // Checked after all cores had their pass, since each pass can post to another core's bridge.
    if (!HasPendingEvents<X2MBridge>() && !HasPendingEvents<X2LBridge>() && !HasPendingEvents<X2NBridge>()) return true;
  }
  return false;
}
