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
    : name(name), gcIntervalNs(gcSeconds * second) {
  NodeName = int(nodeName);
  LogicNodePriority = int(priority);
}

void ThreadedLogicCore::OnStart() {
  bridge = InitBridge();
  AttachNode(bridge);
}

void ThreadedLogicCore::OnStop() {
  isStopping = true;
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

// A core that never sleeps keeps its priority, or the main thread would starve.
void ThreadedLogicCore::RaisePriority() {
  if (LMDataOcean::sleepWhenIdle && LMDataOcean::raisePriority) RaiseThreadPriority();
}

template <class Work>
void ThreadedLogicCore::TryCall(Work work) {
  try {
    work();
  } catch (...) { ReportFailure(name); }
}

void ThreadedLogicCore::MainLoop() {
  SetThreadName(name);
  TryCall([this] { InitSubNodes(); });
  while (!isStopping) {
    TryCall([this] { RunPass(); });
    ++finishedPasses;
    if (IsPassRequested()) continue;
    finishedPasses.notify_all();  // wakes WaitForPass()
    if (LMDataOcean::sleepWhenIdle && !bridge->HasEvents()) bridge->WaitForEvent(MaxSleep());
  }
  TryCall([this] { ShutdownSubNodes(); });
}

// One pass of a core's thread. It advances time by what has passed since the last pass began, but at most by 1 s.
void ThreadedLogicCore::RunPass() {
  const int64_t start = Clock::Get().MonotonicNs();
  const int64_t passed = lastStartNs == 0 ? 0 : std::clamp<int64_t>(start - lastStartNs, 0, second);
  lastStartNs = start;
  UpdateLogicTree();
  UpdateListenerTree();
  UpdateEvents();
  TryCall([&] { OnLogicNodeUpdate(FP(passed) / second); });
  SwapEventQueues();
  sinceGcNs += passed;
  if (sinceGcNs > gcIntervalNs) {
    sinceGcNs -= gcIntervalNs;
    GC();
  }
}

void ThreadedLogicCore::RequestPass() {
  // The next pass but one, because the current pass may have begun before the caller's events came.
  requestedPass = finishedPasses + 2;
  bridge->WakeUp();
}

bool ThreadedLogicCore::WaitForPass() {
  constexpr int maxPasses = 1000;  // if there are still events then, the core posts them to itself without end
  for (int pass = 0; pass < maxPasses; ++pass) {
    for (uint32_t finished = finishedPasses; IsPassRequested(); finished = finishedPasses)
      finishedPasses.wait(finished);  // until it changes
    if (!bridge->HasEvents()) return true;
    RequestPass();
  }
  return false;
}

// --- the logic core

// The time between two calls of GC(), which forgets listeners that have ended.
static constexpr int logicGcSeconds = 20, netGcSeconds = 40;

LLogicCore::LLogicCore()
    : ThreadedLogicCore("LLogicCore", ePMGameNodeNameDefs::LLogicCore, eLogicCorePriority::LLogicCore, logicGcSeconds) {
}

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
std::chrono::milliseconds LLogicCore::MaxSleep() const {
  const auto game = GameMgr::Get();
  const auto* const frames = game ? game->GetMgr<FrameSyncMgr>() : nullptr;
  const bool isPaused = GameMgr::PauseGame();
  const int64_t ms = frames && !isPaused ? frames->MsUntilNextFrame() : LogicFrameDelta;
  constexpr int64_t maxOverdueMs = 1000;
  const bool isRendered = ms > -maxOverdueMs;  // otherwise the clock stands still, and its next frame is long overdue
  return std::chrono::milliseconds(isRendered ? std::clamp<int64_t>(ms, 1, LogicFrameDelta) : LogicFrameDelta);
}

void LLogicCore::OnLogicNodeUpdate(FP inDeltaTime) {
  const auto game = GameMgr::Get();
  const bool isPaused = GameMgr::PauseGame();
  if (!isPaused) {
    ++LMDataOcean::mLogicThreadFrameCounter;
    if (game) game->CallUpdate();
    ObjLogicNode::OnLogicNodeUpdate(inDeltaTime);
  } else if (WorldMgr* const world = game ? game->GetWorldMgr() : nullptr) {
    world->ViewUpdates.Publish(world->CurTick);  // in a pause, too, events create entities that the views have to show
  }
  worldDeletionList.DeleteAll();
}

// --- the network core

NLogicCore::NLogicCore()
    : ThreadedLogicCore("NLogicCore", ePMGameNodeNameDefs::NLogicCore, eLogicCorePriority::NLogicCore, netGcSeconds) {}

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
  isConnectionRunning = client && client->IsRunning();
  if (isConnectionRunning) {
    constexpr std::chrono::milliseconds maxWait{1};
    constexpr int maxPackets = 64;
    const bool hasOwnThread = !ParentNode();  // otherwise it is a node below the main core
    client->RunSenderSync();
    if (hasOwnThread) client->RunReciveSync(maxWait);  // waits for a packet, so that the thread has a rest
    for (int i = 0; i < maxPackets && client->RunReciveSync(); ++i) {}  // the packets that have come already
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
