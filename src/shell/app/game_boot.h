// The root of the client: switches between its scenes, and runs tasks on the main thread. It lives as long as the
// process. ClientBoot has the code for the scenes.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <mutex>

#include "platform/engine/node.h"
#include "platform/local_random.h"
#include "shell/app/scene_state.h"

// Random numbers for everything outside the battle, which has its own (RandomMgr). Any thread.
struct SharedRandom {
  void Seed(uint64_t seed) { LocalRandom::Seed(seed); }               // the same seed gives the same numbers
  int Next() { return LocalRandom::Next(); }                          // 0 or more
  int Next(int min, int max) { return LocalRandom::Next(min, max); }  // min to max - 1; min if max isn't larger
};

class CGameBoot : public Component, public CGameBootState {
 public:
  using Action = std::function<void()>;
  static Weak<CGameBoot> Instance() { return _Instance; }
  static SharedRandom& Randoms();

  // --- any thread
  static uint64_t AddTaskInMainThread(Action task);  // runs it in the next Update(). Returns its id
  static bool IsInMainThead();

  // --- scenes. If another scene is still loading, the new one follows when that is done. The callback is called when
  // the scene has loaded, but not if the same scene has been requested again meanwhile. To open a window in the new
  // scene, do it in the callback: after the call, the old scene is still there.
  virtual void EnterToBattle(Action callback = {}) = 0;
  virtual void EnterToLobby(Action callback = {}) = 0;
  virtual void EnterToInitRole(Action callback = {}) = 0;
  virtual void EnterMainStartScene() = 0;
  virtual void CancelQueuedScenes() = 0;  // drops the scenes that are to follow, and the callback of the one that loads
  virtual bool IsSwitching() const = 0;   // a scene is loading
  virtual bool HasQueuedScene() const = 0;  // another scene follows as soon as this one has loaded
  virtual Component* Launcher() const = 0;  // the SceneLauncher of this scene; null: a scene without a hero

  // --- nothing here calls these
  static void RemoveTaskInMainThread(uint64_t task);

 protected:
  void DropTasks();  // forgets the tasks for the main thread
  static inline Weak<CGameBoot> _Instance;
  static inline std::atomic<int> ID_MainThread = -1;

 private:
  void Update() override;
};
