// The root component: starts the client, and switches between its scenes. CGameBoot explains its public functions.
#pragma once

#include <deque>

#include "boot/launchers.h"
#include "boot/scenes.h"
#include "platform/engine/routine.h"
#include "shell/app/game_boot.h"

class ClientBoot : public CGameBoot {
 public:
  void EnterToBattle(Action callback = {}) override;
  void EnterToLobby(Action callback = {}) override;
  void EnterToInitRole(Action callback = {}) override;
  void EnterMainStartScene() override;
  void CancelQueuedScenes() override;
  bool IsSwitching() const override { return !switches.empty(); }
  bool HasQueuedScene() const override { return switches.size() > 1; }
  SceneLauncher* Launcher() const override { return launcher.Get(); }

  static void OnBattleInited();   // the world of a battle or of the town is ready
  static void OnLobbyInited() {}  // the first town is ready; nothing to do
  static void PrintDeviceInfo();

 private:
  void Awake() override;
  void Start() override;
  void OnDestroy() override;
  void OnApplicationQuit() override;

  struct SceneSwitch {
    const SceneRow* scene;
    Action callback;  // called when the scene has loaded
  };
  void SetSceneState(ESceneState state);
  void QueueSwitch(SceneSwitch next);
  Routine RunSwitches();  // until no scene is waiting
  void RunSceneCallback();
  Routine InitFrame();
  Routine LoadScene();  // the first one of `switches`
  void LeaveScene(const SceneRow& next);
  void DestroyLauncher();

  std::deque<SceneSwitch> switches;  // the first one is loading, the others wait
  Weak<SceneLauncher> launcher;      // null: no world is running
};
