// The way from the client's start to the login window: has the game's data brought up to date, and asks the player when
// no server answers. It goes with the update window, and ends with it. Main thread.
#pragma once

#include <functional>
#include <optional>

#include "core/framework/module.h"
#include "net/network_state_handler.h"
#include "platform/engine/tween.h"

// Whoever is asked tells that the server has answered, and that all is over.
struct CheckVersion {
  using Told = std::function<void(bool)>;
  static void CheckResourceUpdate(Told onComplete, Told onGetMssage, int versionNumber);
  static void CheckPackageUpdate(Told onComplete, Told onGetMssage);
};

// What the updates ask of the client around them. While a server is asked, its connection comes back by itself.
struct DelegateFun {
  static void TempEnableReconnect();
  static void RebackEnableReconnect();  // to what it was before
  static void LoginOutResUpdate() {}
  static void LoginOutPkgUpdate() {}

  // --- nothing here calls these
  static bool CheckUpdateAble() { return true; }
  static bool IsReConnect();
  static void LoginOutDataTableUpdate() {}  // a download begins

 private:
  static inline std::optional<bool> _saveEnableReconnect;
};

class UpdateController : public Module<UpdateController>, public IReconnection {
 public:
  // Each also begins anew. The client starts with the first; nothing starts the others.
  void startDataTableUpdate();
  void startResUpdate();
  void startPkgUpdate();
  void gotoLoginStage();
  void End();  // wherever it is

 private:
  struct Step {
    double patience;  // s, for an answer
    void (UpdateController::*start)();
    std::function<void()> check;  // asks the server
  };
  void Forget() override;
  void NotifyConnectSuc() override;
  void Start(Step next);
  void WaitForAnswer();
  void OnAnswer();
  void CloseConnection();
  void Later(double seconds, std::function<void()> action);  // in place of what was to be done later

  bool isUnderWay = false;
  Step step{};
  Weak<Tween> timer;
  int question = 0;  // to the player
};
