// The root behaviour: runs on the main thread what other threads hand over, and knows the ways from scene to scene,
// which ClientBoot goes. It lives as long as the process.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <mutex>

#include "platform/chance.h"
#include "platform/engine/node.h"
#include "shell/app/scene_state.h"

// For what need not be reproducible, and for the seed of a battle that a player fights alone. Any thread.
struct SharedRandom {
  void Seed(uint64_t seed) { Chance::Seed(seed); }               // for runs that shall repeat
  int Next() { return Chance::Next(); }                          // not negative
  int Next(int min, int max) { return Chance::Next(min, max); }  // below max; min when there is nothing between
};

class CGameBoot : public Component, public CGameBootState {
 public:
  using Action = std::function<void()>;
  static Weak<CGameBoot> Instance() { return _Instance; }
  static SharedRandom& Randoms();

  // --- any thread
  static uint64_t AddTaskInMainThread(Action task);  // runs in the next frame
  static bool IsInMainThead();

  // --- scenes, one switch at a time. The callback comes when the scene has loaded; a newer switch to the same scene
  // takes its place. A window that is opened right after the call belongs to the scene before: open it in the callback.
  virtual void EnterToBattle(Action callback = {}) = 0;
  virtual void EnterToLobby(Action callback = {}) = 0;
  virtual void EnterToInitRole(Action callback = {}) = 0;
  virtual void EnterMainStartScene() = 0;
  virtual void ForgetSwitches() = 0;  // who asked for them has gone: the scene that loads comes up, and nobody hears it
  virtual bool IsSwitching() const = 0;
  virtual bool GoesOn() const = 0;          // to another scene, as soon as this one has loaded
  virtual Component* Launcher() const = 0;  // of the scene that is on; null for one in which nobody plays

  // --- nothing here calls these
  static void RemoveTaskInMainThread(uint64_t task);

 protected:
  void DropTasks();
  static inline Weak<CGameBoot> _Instance;
  static inline std::atomic<int> ID_MainThread = -1;

 private:
  void Update() override;
};
