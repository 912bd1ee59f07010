#include "battle/sync/frame_sync_mgr.h"

#include <numeric>

#include "battle/sync/battle_messages.h"
#include "battle/sync/input_mgr.h"
#include "battle/world/battle_context.h"
#include "battle/world/game_mgr.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "core/config/build.h"
#include "core/lockstep/time.h"
#include "core/log/diagnostic.h"
#include "platform/clock.h"
#include "platform/local_random.h"
#include "proto/battle_room.h"
#include "shell/events/network.h"
#include "shell/post.h"

static constexpr int64_t second = 1'000'000'000;   // ns
static constexpr int64_t maxRenderGapNs = second;  // after a longer one, a battle alone stands still
static constexpr int64_t maxHoldNs = 3 * second;   // the hero goes on for so long after the last rendered frame
static constexpr int64_t maxSleepMs = 20'000;      // after a longer sleep of the device, the team has gone on

static constexpr int64_t none = -1;
// The main core sets these two, and the logic core reads them.
static std::atomic<int64_t> lastRenderedNs = none;  // the time of the last rendered frame; none: no scene is rendered
static std::atomic<int> renderGapCount = 0;         // how often rendering went on after more than maxRenderGapNs

int64_t FrameSyncMgr::NowMs() { return LTime::realtimeSinceStartupMS() - GameMgr::PauseTime(); }

void FrameSyncMgr::CallAwake() {
  GameMgr::AddEvent(NetEvent::OnServerHello, {this, &FrameSyncMgr::OnServerHello});
  GameMgr::AddEvent(NetEvent::OnGameCreate, {this, &FrameSyncMgr::OnGameCreate});
  GameMgr::AddEvent(NetEvent::OnServerFrame, {this, &FrameSyncMgr::OnServerFrame});
  GameMgr::AddEvent(NetEvent::OnServerRepairFrame, {this, &FrameSyncMgr::OnServerRepairFrame});
}

void FrameSyncMgr::CallStart() {
  InitWorld();
  if (GameMgr::ClientMode()) StartGame();
  lastFrameTimeMs = lastStepMs = NowMs();
}

void FrameSyncMgr::InitWorld() {
  RandomMgr& random = RandomMgr::Get();
  const BattleContext& context = BattleContext::Get();
  if (context.room) {
    random.SetSeed(uint64_t(int64_t(context.room->Seed)));  // the same on all devices of the team
  } else if (!context.isTeamBattle) {
    random.SetSeed(battleSeed ? *battleSeed : uint64_t(LocalRandom::Next()));
  }
  GameMgr::Get()->GetWorldMgr()->InitWorld();
}

void FrameSyncMgr::StartGame(int64_t timeStart) {
  if (mStarted) return;
  mStarted = true;
  LTime::DoStart(timeStart);
  lastFrameTimeMs = lastStepMs = NowMs();  // DoStart() has changed the time that NowMs() counts from
  lastIputFrameTimeMs = FP(lastFrameTimeMs);
  handledGapCount = renderGapCount;
}

// Nothing here calls this. It advances a clock for inputs that are captured once per rendered frame.
void FrameSyncMgr::UpdatePreSendInput() {
  if (mStarted && !GameMgr::ClientMode() && FP(NowMs()) > lastIputFrameTimeMs) lastIputFrameTimeMs += RenderFpsDelta;
}

// --- rendering

void FrameSyncMgr::OnRenderedFrame() {
  const int64_t now = Clock::Get().MonotonicNs(), last = lastRenderedNs;
  // The gap is counted first: the logic thread must not see the new time without it.
  if (last != none && now - last > maxRenderGapNs) ++renderGapCount;
  lastRenderedNs = now;
}
void FrameSyncMgr::OnRenderingEnded() { lastRenderedNs = none; }

static int64_t NsSinceRendered() {  // 0 if no scene is rendered, as in many tests
  const int64_t last = lastRenderedNs;
  return last == none ? 0 : Clock::Get().MonotonicNs() - last;
}

// --- the clock

void FrameSyncMgr::CallUpdate() {
  const bool isAlone = GameMgr::ClientMode();
  if (isAlone && NsSinceRendered() > maxRenderGapNs) return;  // the battle stands still
  if (isAlone) SkipRenderGap();
  const int64_t now = NowMs();
  if (!isAlone) {
    CheckForFreeze(now);
    if (now - lastFrameTimeMs > maxSleepMs) {
      lastFrameTimeMs = now;
      ReportOffline();
    }
  }
  const WorldMgr& world = *GameMgr::Get()->GetWorldMgr();
  while (now >= lastFrameTimeMs + LogicFrameDelta) {
    UpdateInput();
    FrameTick();
    const int newestTick = isAlone ? mClientFrameID : dataMgr.MaxServerTick;
    const bool lagsBehind = world.CurTick < newestTick;
    if (lagsBehind) FrameTick();  // a second step, to catch up
    lastFrameTimeMs += LogicFrameDelta;
    ++mClientFrameID;
  }
}

// After a time in which nothing was rendered, the clock of a battle alone goes on from here.
void FrameSyncMgr::SkipRenderGap() {
  const int gaps = renderGapCount;
  if (gaps != handledGapCount) lastFrameTimeMs = NowMs();
  handledGapCount = gaps;
}

void FrameSyncMgr::UpdateInput() {
  InputMgr& inputs = *GameMgr::Get()->GetMgr<InputMgr>();
  // During a slow rendered frame, the hero keeps walking and drawing his bow. Otherwise he would shoot too early.
  if (NsSinceRendered() <= maxHoldNs) inputs.RepeatHeldInput();
  if (pilot) pilot(inputs.FrameInput);
  dataMgr.SendInput(mClientFrameID);
  inputs.FrameInput.Reset();
}

void FrameSyncMgr::FrameTick() {
  WorldMgr& world = *GameMgr::Get()->GetWorldMgr();
  const int tick = world.CurTick;
  BattleContext::ApplyUpdates();
  if (dataMgr.GetServerFrameByTick(tick)) {
    for (const auto& notice : dataMgr.TakeDueKickOffs(tick)) world.OnKickOffPlayer(*notice);
    world.FrameTick();
    lastStepMs = NowMs();
    if (isFrozen) X2MBridge::Post(NMEvent_UDPOffLine{.state = NMEvent_UDPOffLine::Restored});
    isFrozen = false;
    worldDeletionList.DeleteAll();  // after each frame: how many frames a pass has differs from device to device
    MeasureFrameRate(world.CurTick);
  } else if (dataMgr.IsLost(tick)) {  // too far behind: this device can't catch up any more
    ReportOffline();
  } else if (tick != 0 && Build::mode != Build::BuildMode::Release) {
    Diagnostic::Error("[FrameSyncMgr] FrameTick 服务器帧数据丢失 tick = {0}", tick);  // "no frame from the server"
  }
}

void FrameSyncMgr::ReportOffline() {
  if (!isOfflineReported) X2MBridge::Post(NMEvent_UDPOffLine{});
  isOfflineReported = true;
}

// Reports that a team's battle stands still, if no frame has come for 20 s. The connection may be fine meanwhile: then
// the server sends no frames, or none to this player. Time in which the device slept or rendered nothing doesn't count,
// since the frames of that time are handled only afterwards.
void FrameSyncMgr::CheckForFreeze(int64_t now) {
  constexpr int64_t maxWaitMs = 20'000, maxLoadingMs = 90'000;  // the slowest friend may load for a minute
  const bool hasSlept = now - lastFrameTimeMs > 1000 || NsSinceRendered() > maxRenderGapNs;
  if (hasSlept) lastStepMs = now;
  const bool isLoading = WorldMgr::Get()->CurTick == 0;
  if (now - lastStepMs <= (isLoading ? maxLoadingMs : maxWaitMs)) return;
  // Reports it again after 20 s: when packets come again, the network core reports Restored, and that closes the
  // player's question.
  lastStepMs = now;
  isFrozen = true;
  X2MBridge::Post(NMEvent_UDPOffLine{.state = NMEvent_UDPOffLine::Frozen});
}

void FrameSyncMgr::MeasureFrameRate(int tick) {
  constexpr int64_t intervalMs = 1000;
  const int64_t nowMs = Clock::Get().MonotonicNs() / 1'000'000, passedMs = nowMs - mLastRecordMS;
  if (passedMs <= intervalMs) return;
  if (mLastRecordMS != 0) LogicFPSReal = float(tick - mLastRecordFrame) * 1000 / float(passedMs);
  mLastRecordMS = nowMs;
  mLastRecordFrame = tick;
}

void FrameSyncMgr::OnServerHello(const std::string&, int, const EventArgs& args) {
  const auto* const hello = args.empty() ? nullptr : args[0].Entity<Msg_G2C_Hello>();
  if (hello) SelfLocalID = hello->LocalId;
}
void FrameSyncMgr::OnGameCreate(const std::string&, int, const EventArgs& args) {
  const auto* const start = args.empty() ? nullptr : args[0].Entity<Msg_G2C_GameStartInfo>();
  if (!start) return;
  AllPlayerID.resize(start->UserCount);
  std::iota(AllPlayerID.begin(), AllPlayerID.end(), uint8_t(0));
}
void FrameSyncMgr::OnServerFrame(const std::string&, int, const EventArgs& args) {
  if (!args.empty()) dataMgr.PushServerFrame(args[0].Entity<TNotifySync>(), WorldMgr::Get()->CurTick);
}
void FrameSyncMgr::OnServerRepairFrame(const std::string&, int, const EventArgs& args) {
  if (!args.empty()) dataMgr.PushRepairFrame(args[0].Entity<TMsgResFrame>(), WorldMgr::Get()->CurTick);
}

void FrameSyncMgr::CallDestroy() {
  mStarted = false;
  GameMgr::RemoveEvent(NetEvent::OnServerHello);
  GameMgr::RemoveEvent(NetEvent::OnGameCreate);
  GameMgr::RemoveEvent(NetEvent::OnServerFrame);
  GameMgr::RemoveEvent(NetEvent::OnServerRepairFrame);
}
