// A game manager without a world, until the real one is there.
#include <mutex>

#include "battle/world/game_mgr.h"
#include "net/battle_module.h"
#include "platform/shared_ref.h"
#include "shell/app/scene_state.h"

// Creates the single game manager on demand and tracks its pause, update flag and settings, while
// start and update do nothing.
class CGameData {};
class ConfigMgr : public Object {};
class WorldMgr : public Object {};

static SharedRef<GameMgr> instance;
static std::mutex making;

GameMgr::GameMgr() = default;
GameMgr::~GameMgr() = default;
// Checks and creates under the lock, so two threads that call at once get the same object. After
// DestroyInstance(), the next call makes a new one, whereas Get() returns null.
Ref<GameMgr> GameMgr::Instance() {
  const std::lock_guard hold(making);
  if (!instance.Get()) instance.Set(Make<GameMgr>());
  return instance.Get();
}
Ref<GameMgr> GameMgr::Get() { return instance.Get(); }
void GameMgr::DestroyInstance() { instance.Set(nullptr); }
void GameMgr::CallAwake() { needUpdate = true; }
void GameMgr::CallStart() {}
void GameMgr::CallUpdate() {}
void GameMgr::CallDestroy() {
  needUpdate = false;
  SetPauseGame(false);
  // Comes last, since dropping this reference may delete the object whose method is still running.
  DestroyInstance();
}
void GameMgr::SetPauseGame(bool value) { gameClockState.paused = value; }
void GameMgr::SetConfigMgr(Ref<ConfigMgr> config) { configMgr = config; }
void GameMgr::SetInputMono(Weak<InputMono> input) { InputModule = input; }
bool GameMgr::ClientMode() { return !CGameBootState::IsBattleState() || !Battle_Module::IsTeamMode(); }
