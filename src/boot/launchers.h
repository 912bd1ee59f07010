// A launcher starts the cores of one scene when it is added, and has stopped them when its destruction returns.
#pragma once

#include "boot/cores/cores.h"
#include "platform/engine/node.h"

class InputMono;

class SceneLauncher : public Component {
 public:
  static inline eDemoThreadMode SelectThreadMode = eDemoThreadMode::L_M_N;  // for the next launchers

 protected:
  explicit SceneLauncher(bool hasNetwork) : hasNetwork(hasNetwork) {}
  virtual void OnLaunched() {}  // called when the cores have started: for steps that only this scene needs

 private:
  void Awake() override;
  void Start() override;
  void OnDestroy() override;
  void InitCore(Ref<ThreadedLogicCore> core, DemoGameThread& thread, bool ownThread);
  void ShutdownCore(Ref<ThreadedLogicCore> core, DemoGameThread& thread);

  const bool hasNetwork;
  DemoGameThread mLogicThread, mNetThread;
  Weak<InputMono> input;
};

class BattleLauncher : public SceneLauncher {
 public:
  BattleLauncher() : SceneLauncher(true) {}
};

class LobbyLauncher : public SceneLauncher {
 public:
  LobbyLauncher() : SceneLauncher(true) {}

 private:
  void OnLaunched() override;
};

class SelectRoleLauncher : public SceneLauncher {
 public:
  SelectRoleLauncher() : SceneLauncher(false) {}

 private:
  void OnLaunched() override;
};
