#include "boot/cores/cores.h"

#include <algorithm>

#include "battle/sync/frame_sync_mgr.h"
#include "battle/world/game_mgr.h"
#include "battle/world/world_mgr.h"
#include "net/game_udp_client.h"
#include "platform/clock.h"
#include "platform/failure.h"
#include "platform/thread.h"
#include "shell/nodes/bridges.h"

static constexpr int64_t second = 1'000'000'000;

ThreadedLogicCore::ThreadedLogicCore(const char* name, ePMGameNodeNameDefs nodeName, eLogicCorePriority priority,
                                     int gcSeconds)
    : name(name), gcGap(gcSeconds * second) {
  NodeName = int(nodeName);
  LogicNodePriority = int(priority);
}

void ThreadedLogicCore::OnStart() {
  bridge = InitBridge();
  AttachNode(bridge);
}

void ThreadedLogicCore::OnStop() {
  isEnd = true;
  bridge->WakeUp();
}

void ThreadedLogicCore::OnAttached(IGLogicNode&) {
  OnStart();
  InitSubNodes();
}

void ThreadedLogicCore::OnDetached(IGLogicNode&) {
  OnStop();
  ShutdownSubNodes();
}

void ThreadedLogicCore::RaisePriority() {
  if (LMDataOcean::restWhenIdle && LMDataOcean::raisePriority) RaiseThreadPriority();
}

template <class Work>
void ThreadedLogicCore::Guard(Work work) {
  try {
    work();
  } catch (...) { ReportFailure(name); }
}

void ThreadedLogicCore::MainLoop() {
  SetThreadName(name);
  Guard([this] { InitSubNodes(); });
  while (!isEnd) {
    Guard([this] { Pass(); });
    ++passes;
    if (!IsWaitedFor()) {
      passes.notify_all();
      if (LMDataOcean::restWhenIdle && !bridge->HasEvents()) bridge->WaitForPost(Rest());
    }
  }
  Guard([this] { ShutdownSubNodes(); });
}

// One pass of a core's thread. It advances time by what has passed since the last pass began, but at most by 1 s.
void ThreadedLogicCore::Pass() {
  const int64_t start = Clock::Get().MonotonicNs();
  const int64_t passed = lastStart == 0 ? 0 : std::clamp<int64_t>(start - lastStart, 0, second);
  lastStart = start;
  UpdateLogicTree();
  UpdateListenerTree();
  UpdateEvents();
  Guard([&] { OnLogicNodeUpdate(FP(passed) / second); });
  SwapEventQueues();
  gcTime += passed;
  if (gcTime > gcGap) {
    gcTime -= gcGap;
    GC();
  }
}

void ThreadedLogicCore::AskForPass() {
  wanted = passes + 2;  // the current pass doesn't count: it may have begun before the caller's events came
  bridge->WakeUp();
}

bool ThreadedLogicCore::AwaitPass() {
  for (int tries = 0; tries < 1000; ++tries) {
    for (uint32_t seen = passes; IsWaitedFor(); seen = passes) passes.wait(seen);
    if (!bridge->HasEvents()) return true;
    AskForPass();
  }
  return false;
}

// --- the logic core

// 20, and 40 below: seconds between two calls of GC().
LLogicCore::LLogicCore()
    : ThreadedLogicCore("LLogicCore", ePMGameNodeNameDefs::LLogicCore, eLogicCorePriority::LLogicCore, 20) {}

Ref<BridgeNode> LLogicCore::InitBridge() {
  mInstance.Set(Ref(this));
  return X2LBridge::InitStaticInstance();
}

void LLogicCore::InitSubNodes() {
  RaisePriority();
  LMDataOcean::mLogicThreadId = ThreadId();
  if (MakeBattleNode) AttachNode(MakeBattleNode());
  LMDataOcean::mLogicThreadStarted = true;
}

// The world ends first: its people and objects still have to detach their listeners from the bridge.
void LLogicCore::ShutdownSubNodes() {
  if (const auto game = GameMgr::Get(); game && game->NeedUpdate()) game->CallDestroy();
  X2LBridge::ShutdownStaticInstance();
  DetachAllSubNodes();
  mInstance.Set(nullptr);
  worldDeletionList.DeleteAll();
}

// The time until the next logic frame. In a pause, and while nothing is rendered, no logic frame is due. Then the
// player's input, which comes with the next rendered frame, wakes the core.
std::chrono::milliseconds LLogicCore::Rest() const {
  const auto game = GameMgr::Get();
  const auto* const frames = game ? game->GetMgr<FrameSyncMgr>() : nullptr;
  const int64_t left = frames && !GameMgr::PauseGame() ? frames->UntilNextFrame() : LogicFrameDelta;
  const bool isRendered = left > -1000;  // otherwise the clock stands still, and its next frame is long overdue
  return std::chrono::milliseconds(isRendered ? std::clamp<int64_t>(left, 1, LogicFrameDelta) : LogicFrameDelta);
}

void LLogicCore::OnLogicNodeUpdate(FP inDeltaTime) {
  const auto game = GameMgr::Get();
  if (!GameMgr::PauseGame()) {
    ++LMDataOcean::mLogicThreadFrameCounter;
    if (game) game->CallUpdate();
    ObjLogicNode::OnLogicNodeUpdate(inDeltaTime);
  } else if (WorldMgr* const world = game ? game->GetWorldMgr() : nullptr) {
    world->Shown.EndPass(world->CurTick);  // in a pause, too, events create entities that the views have to show
  }
  worldDeletionList.DeleteAll();
}

// --- the network core

NLogicCore::NLogicCore()
    : ThreadedLogicCore("NLogicCore", ePMGameNodeNameDefs::NLogicCore, eLogicCorePriority::NLogicCore, 40) {}

Ref<BridgeNode> NLogicCore::InitBridge() {
  mInstance.Set(Ref(this));
  return X2NBridge::InitStaticInstance();
}

void NLogicCore::InitSubNodes() {
  RaisePriority();
  LMDataOcean::mNetThreadId = ThreadId();
  if (MakeBattleNode) AttachNode(MakeBattleNode());
  LMDataOcean::mNetThreadStarted = true;
}

void NLogicCore::ShutdownSubNodes() {
  X2NBridge::ShutdownStaticInstance();
  DetachAllSubNodes();
  mInstance.Set(nullptr);
}

void NLogicCore::OnLogicNodeUpdate(FP inDeltaTime) {
  ++LMDataOcean::mNetThreadFrameCounter;
  const auto client = GameUdpClient::Get();
  pumping = client && client->IsRunning();
  if (pumping) {
    client->RunSenderSync();
    constexpr std::chrono::milliseconds rest{1};
    if (!ParentNode()) client->RunReciveSync(rest);  // on its own thread, the core waits here for a packet
    for (int most = 64; most > 0 && client->RunReciveSync(); --most) {}  // the packets that have come already
  }
  ObjLogicNode::OnLogicNodeUpdate(inDeltaTime);
}

// --- threads

void DemoGameThread::Start(Ref<ThreadedLogicCore> inLogicCore) {
  if (!inLogicCore) return;
  mLogicCore = std::move(inLogicCore);
  mLogicCore->OnStart();
  mWorkingThread = std::thread([core = mLogicCore] { core->MainLoop(); });
}

void DemoGameThread::Stop() {
  if (!mLogicCore) return;
  mLogicCore->OnStop();
  mWorkingThread.join();
  mLogicCore = nullptr;
}
