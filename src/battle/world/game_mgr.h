// The entry to the battle's logic, and to the lobby town's, which runs on the same engine. The logic core wakes it when
// a scene starts, updates it once a loop and destroys it when the scene is left.
#pragma once

#include <atomic>
#include <string_view>

#include "battle/world/event_mgr.h"
#include "battle/world/life_cycle.h"

class ConfigMgr;
class InputMono;

// What windows and views may read from other threads, whether there is a game manager or not. The logic core publishes
// the state after each pass.
struct GameClockState {
  std::atomic<bool> paused = false;
  std::atomic<bool> pauseAction = false;  // heroes and monsters stand still
  std::atomic<int64_t> aliveTime = 0;     // raw seconds of the running world
  std::atomic<int> curMapIndex = 0;
  std::atomic<int> stage = 0, layer = 0;
  std::atomic<int> mainWeaponID = 0;  // of the own hero, 0 for none
  std::atomic<uint64_t> seed = 0;     // where the battle's chance stands
};
inline GameClockState gameClockState;

class GameMgr : public Object {
 public:
  static Ref<GameMgr> Instance();  // made on first use; whoever keeps the answer keeps it alive
  static Ref<GameMgr> Get();       // none when there is none: for late calls from a world that is ending
  static void DestroyInstance();

  void CallAwake();
  void CallStart();
  void CallUpdate();
  void CallDestroy();
  bool NeedUpdate() const { return needUpdate; }

  template <class T>
  T* GetMgr() const {
    return MgrContainer ? MgrContainer->GetMgr<T>() : nullptr;
  }
  RandomMgr* GetRandomMgr() const;
  WorldMgr* GetWorldMgr() const { return worldMgr.Get(); }
  CGameData& GameData();
  void SetConfigMgr(Ref<ConfigMgr> config);
  void SetInputMono(Weak<InputMono> input);

  // The game's bus. All three do nothing when the managers are gone.
  static void AddEvent(std::string_view eventKey, EventHandle handle);
  static void RemoveEvent(std::string_view eventKey, const EventHandle& handle);
  static void RemoveEvent(std::string_view eventKey);
  static void DispatchEvent(std::string_view eventKey, int nType, const EventArgs& args = {});
  static bool IsHeard(std::string_view eventKey);  // by anybody: for events that come by the hundred

  // The time of all pauses is taken out of the logic's clock. Any thread.
  static bool PauseGame() { return gameClockState.paused; }
  // Whoever pauses tells who he is, so that a window of the last battle that closes late takes away nobody else's
  // pause.
  static void SetPauseGame(bool value, const void* window = nullptr);
  static int64_t PauseTime();  // ms

  static bool ClientMode();  // the battle runs on its own input alone: not a team battle

  // --- nothing here calls these
  ConfigMgr* GetConfigMgr() const { return configMgr.Get(); }
  Weak<InputMono> GetInputMono() const;

 private:
  void Publish() const;
  std::unique_ptr<BaseMgrContainer> MgrContainer;
  std::vector<Ref<IMgr>> mMgrs;
  Ref<WorldMgr> worldMgr;
  Ref<ConfigMgr> configMgr;
  Weak<InputMono> InputModule;
  std::unique_ptr<CGameData> _GameData;
  bool needUpdate = false;

 public:
  GameMgr();
  ~GameMgr() override;
};
