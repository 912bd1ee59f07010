// The logic of a battle as a whole, or that of the town, which works in the same way: its managers, its world and its
// event bus. The logic core calls CallAwake() and CallStart() when the battle starts, CallUpdate() in each of its
// loops, and CallDestroy() when the player leaves.
#pragma once

#include <atomic>
#include <string_view>

#include "battle/world/event_mgr.h"
#include "battle/world/life_cycle.h"

class ConfigMgr;
class InputMono;

// What windows and views read of the battle, from any thread and also without a battle. The logic core updates it after
// each pass.
struct BattleStatus {
  std::atomic<bool> isPaused = false;        // by a window, see SetPauseGame()
  std::atomic<bool> isActionPaused = false;  // a scene is shown: time goes on, but heroes and monsters stand still
  std::atomic<int64_t> aliveTime = 0;        // seconds of the running world, as FP::raw
  std::atomic<int> curMapIndex = 0;
  std::atomic<int> stage = 0, layer = 0;  // from 1; the map of the stage, 1 to 5
  std::atomic<int> mainWeaponID = 0;      // of the own hero. 0: none
  std::atomic<uint64_t> seed = 0;         // RandomMgr::Seed()
};
inline BattleStatus battleStatus;

// Only the thread that runs a game sees it. On other threads the static functions behave as if there were none.
class GameMgr : public Object {
 public:
  GameMgr();
  ~GameMgr() override;
  static Ref<GameMgr> Instance();  // creates the game if there is none
  static Ref<GameMgr> Get();       // null: there is none, or it has ended
  static void DestroyInstance();

  void CallAwake();
  void CallStart();
  void CallUpdate();
  void CallDestroy();
  bool NeedUpdate() const { return needUpdate; }  // true between CallAwake() and CallDestroy()

  template <class T>
  T* GetMgr() const {  // null before CallAwake() and after CallDestroy()
    return managers ? managers->GetMgr<T>() : nullptr;
  }
  RandomMgr* GetRandomMgr() const;
  WorldMgr* GetWorldMgr() const { return worldMgr.Get(); }
  CGameData& GameData();

  // --- the game's event bus, see EventMgr. Without a game nothing happens.
  static void AddEvent(std::string_view eventKey, EventHandle handle);
  static void RemoveEvent(std::string_view eventKey, const EventHandle& handle);
  static void RemoveEvent(std::string_view eventKey);
  static void DispatchEvent(std::string_view eventKey, int nType, const EventArgs& args = {});
  static bool HasHandlers(std::string_view eventKey);  // ask before you raise events that come by the hundred

  // --- pauses of the whole battle, by windows. Any thread.
  static bool PauseGame() { return battleStatus.isPaused; }
  // Several windows may pause at once: the battle goes on when the last of them is closed. `window` tells them apart,
  // so that a window of the last battle that closes late doesn't end the pause of another one.
  static void SetPauseGame(bool value, const void* window = nullptr);
  static int64_t PauseTime();  // ms, of all pauses that are over. The logic's clock leaves them out

  // True: this device makes its own frames. False: a team's battle, whose frames come from the battle server.
  static bool ClientMode();

  // --- the logic core sets these two, and nothing reads them
  void SetConfigMgr(Ref<ConfigMgr> config);
  void SetInputMono(Weak<InputMono> input);
  ConfigMgr* GetConfigMgr() const { return configMgr.Get(); }
  Weak<InputMono> GetInputMono() const;

 private:
  void PublishStatus() const;  // updates battleStatus, and what the main core learns of the entities
  template <class Call>
  void ForEachMgr(Call call);

  std::unique_ptr<BaseMgrContainer> managers;  // null before CallAwake() and after CallDestroy()
  Ref<WorldMgr> worldMgr;                      // null: the same
  Ref<ConfigMgr> configMgr;
  Weak<InputMono> InputModule;
  std::unique_ptr<CGameData> gameData;  // null until GameData() is called
  bool needUpdate = false;
};
