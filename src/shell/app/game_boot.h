// The root behaviour: boots the client, switches between its scenes, and runs on the main thread what other threads
// hand over. It lives as long as the process.
#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <functional>
#include <mutex>
#include <random>

#include "platform/chance.h"
#include "platform/engine/node.h"
#include "shell/app/scenes.h"

class SceneLauncher;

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
  static void RemoveTaskInMainThread(uint64_t task);
  static bool IsInMainThead();

  // --- scenes, one switch at a time. The callback comes when the scene has loaded; a newer switch to the same scene
  // takes its place. A window that is opened right after the call belongs to the scene before: open it in the callback.
  void EnterToBattle(Action callback = {});
  void EnterToLobby(Action callback = {});
  void EnterToInitRole(Action callback = {});
  void EnterMainStartScene();
  void ForgetSwitches();  // whoever asked for them has gone. The scene that is loading comes up, and nobody hears of it
  bool IsSwitching() const { return !switches.empty(); }
  bool GoesOn() const { return switches.size() > 1; }  // to another scene, as soon as this one has loaded
  SceneLauncher* Launcher() const { return launcher.Get(); }

  void OnBattleInited();  // the world of a scene is ready
  void OnLobbyInited() {}
  static void PrintDeviceInfo();

 private:
  void Awake() override;
  void Start() override;
  void Update() override;
  void OnDestroy() override;
  void OnApplicationQuit() override;

  struct SceneSwitch {
    const SceneRow* scene;
    Action callback;
  };
  void SetSceneState(ESceneState state);
  void Switch(SceneSwitch next);
  Routine RunSwitches();
  void TellEntered();
  Routine InitFrame();
  Routine LoadScene();
  void LeaveScene(const SceneRow& next);
  void TearDownLauncher();

  std::deque<SceneSwitch> switches;  // the first is under way
  Weak<SceneLauncher> launcher;

  static inline Weak<CGameBoot> _Instance;
  static inline std::atomic<int> ID_MainThread = -1;
};
