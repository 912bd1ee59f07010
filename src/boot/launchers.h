// A launcher starts the cores of one scene when it is added, and has stopped them when its destruction returns.
#pragma once

#include "boot/cores/cores.h"
#include "platform/engine/node.h"

class InputMono;

class SceneLauncher : public Component {
 public:
  static inline eDemoThreadMode SelectThreadMode = eDemoThreadMode::L_M_N;  // for the next launchers

 protected:
  virtual void OnLaunched() {}  // called when the cores have started: for steps that only this scene needs
  void OnDestroy() override;
  bool hasNetworkCore = true;  // for the connection to the battle server

 private:
  void Awake() override;
  void Start() override;
  void InitCore(Ref<ThreadedLogicCore> core, DemoGameThread& thread, bool hasOwnThread);
  void ShutdownCore(Ref<ThreadedLogicCore> core, DemoGameThread& thread);

  DemoGameThread mLogicThread, mNetThread;
  Weak<InputMono> input;
};

class BattleLauncher : public SceneLauncher {
  void OnDestroy() override;
};

class LobbyLauncher : public SceneLauncher {
  void OnLaunched() override;
};

class SelectRoleLauncher : public SceneLauncher {
 public:
  SelectRoleLauncher() { hasNetworkCore = false; }

 private:
  void OnLaunched() override;
};
