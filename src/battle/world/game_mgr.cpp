#include "battle/world/game_mgr.h"

#include <algorithm>
#include <mutex>

#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/sync/input_mgr.h"
#include "battle/sync/network_mgr.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/config_mgr.h"
#include "battle/world/id_mgr.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "core/lockstep/time.h"
#include "platform/clock.h"
#include "platform/failure.h"

namespace {

// One for each thread. Functions of this file use it without a reference of their own, since they are called often.
thread_local Ref<GameMgr> instance;

struct Pauses {
  std::mutex mutex;
  std::vector<const void*> windows;  // those that pause the game now
  int64_t start = 0;                 // ns: when the first of them was opened
  int64_t total = 0;                 // ns, of the pauses that are over
  void Reset() {
    const std::lock_guard hold(mutex);
    windows.clear();
    total = 0;
    battleStatus.isPaused = false;
  }
} pauses;

}  // namespace

GameMgr::GameMgr() = default;
GameMgr::~GameMgr() = default;

Ref<GameMgr> GameMgr::Instance() {
  if (!instance) instance = Make<GameMgr>();
  return instance;
}
Ref<GameMgr> GameMgr::Get() { return instance; }
void GameMgr::DestroyInstance() { instance = nullptr; }

WorldMgr* WorldMgr::Get() { return instance ? instance->GetWorldMgr() : nullptr; }

// Calls a step of all managers. If one of them throws, the others still get the call.
template <class Call>
void GameMgr::ForEachMgr(Call call) {
  if (!managers) return;
  for (const auto& mgr : managers->GetAllMgrs()) {
    try {
      call(*mgr);
    } catch (...) { ReportFailure("game manager"); }
  }
}

void GameMgr::CallAwake() {
  needUpdate = true;
  pauses.Reset();
  BattleContext::Begin();
  managers = std::make_unique<BaseMgrContainer>();
  const Ref<IMgr> inOrder[] = {Make<IDMgr>(),        Make<EventMgr>(),  Make<NetworkMgr>(), Make<InputMgr>(),
                               Make<FrameSyncMgr>(), Make<RandomMgr>(), Make<CMapMgr>()};
  for (const auto& mgr : inOrder) managers->RegisterMgr(mgr);
  worldMgr = Make<WorldMgr>();  // FrameSyncMgr starts and ticks it
  ForEachMgr([](IMgr& mgr) { mgr.CallAwake(); });
}

void GameMgr::CallStart() {
  ForEachMgr([](IMgr& mgr) { mgr.CallStart(); });
}

// Tells the main core how the battle stands.
void GameMgr::PublishStatus() const {
  BattleStatus& status = battleStatus;
  if (const TimerSystem* const timer = TimerSystem::Get()) status.aliveTime = timer->AliveTime().raw;
  if (const RandomMgr* const random = GetRandomMgr()) status.seed = random->Seed();
  if (const CMapMgr* const map = GetMgr<CMapMgr>()) {
    status.curMapIndex = map->CurMapIndex;
    status.stage = map->CurStage();
    status.layer = map->CurLayer();
  }
  const Player* const host = worldMgr ? worldMgr->EntHost() : nullptr;
  status.mainWeaponID = host && host->WeaponComp ? std::max(host->WeaponComp->GetMainWeaponID(), 0) : 0;
  status.isActionPaused = worldMgr && worldMgr->PauseAction();
  if (worldMgr) worldMgr->ViewUpdates.Publish(worldMgr->CurTick);
}

void GameMgr::CallUpdate() {
  if (!needUpdate) return;
  LTime::DoUpdate();
  ForEachMgr([](IMgr& mgr) { mgr.CallUpdate(); });
  PublishStatus();
  worldDeletionList.DeleteAll();  // here, no function of these objects is running
}

void GameMgr::CallDestroy() {
  const Ref<GameMgr> keep(this);  // DestroyInstance() drops the last other reference
  needUpdate = false;
  pauses.Reset();  // otherwise the main core would stay paused
  ForEachMgr([](IMgr& mgr) { mgr.CallDestroy(); });
  if (worldMgr) worldMgr->CallDestroy();
  if (instance.Get() == this) DestroyInstance();
  worldMgr = nullptr;
  managers = nullptr;
  InputModule = {};
  BattleContext::End();
  worldDeletionList.DeleteAll();
}

RandomMgr* GameMgr::GetRandomMgr() const { return GetMgr<RandomMgr>(); }

CGameData& GameMgr::GameData() {
  if (!gameData) gameData = std::make_unique<CGameData>();
  return *gameData;
}

void GameMgr::SetConfigMgr(Ref<ConfigMgr> config) { configMgr = std::move(config); }
void GameMgr::SetInputMono(Weak<InputMono> input) { InputModule = input; }
Weak<InputMono> GameMgr::GetInputMono() const { return InputModule; }

// --- the game's bus

static EventMgr* Bus() { return instance ? instance->GetMgr<EventMgr>() : nullptr; }

void GameMgr::AddEvent(std::string_view eventKey, EventHandle handle) {
  if (EventMgr* const bus = Bus()) bus->AddEvent(eventKey, handle);
}
void GameMgr::RemoveEvent(std::string_view eventKey, const EventHandle& handle) {
  if (EventMgr* const bus = Bus()) bus->RemoveEvent(eventKey, handle);
}
void GameMgr::RemoveEvent(std::string_view eventKey) {
  if (EventMgr* const bus = Bus()) bus->RemoveEvent(eventKey);
}
void GameMgr::DispatchEvent(std::string_view eventKey, int nType, const EventArgs& args) {
  if (EventMgr* const bus = Bus()) bus->DispatchEvent(eventKey, nType, args);
}

bool GameMgr::HasHandlers(std::string_view eventKey) {
  EventMgr* const bus = Bus();
  return bus && bus->HasHandlers(eventKey);
}

// --- pauses

void GameMgr::SetPauseGame(bool value, const void* window) {
  const std::lock_guard hold(pauses.mutex);
  const int64_t now = Clock::Get().MonotonicNs();
  if (value) {
    if (pauses.windows.empty()) pauses.start = now;
    pauses.windows.push_back(window);
  } else if (const auto found = std::ranges::find(pauses.windows, window); found != pauses.windows.end()) {
    pauses.windows.erase(found);
    if (pauses.windows.empty()) pauses.total += now - pauses.start;
  }
  battleStatus.isPaused = !pauses.windows.empty();
}

int64_t GameMgr::PauseTime() {
  const std::lock_guard hold(pauses.mutex);
  return pauses.total / 1'000'000;
}

// True: this device makes its own frames. False: a team's battle, whose frames come from the battle server.
bool GameMgr::ClientMode() { return !BattleContext::Get().InBattle() || !BattleContext::Get().isTeamBattle; }
