// Leads from the client's start to the login window: updates the game's tables first, and asks the player if no server
// replies. It starts with the update window, and ends with it. Main thread.
#pragma once

#include <functional>
#include <optional>

#include "core/framework/module.h"
#include "net/network_state_handler.h"
#include "platform/engine/tween.h"

// Starts the updates of bundles and of the application. onGetMssage: the server has replied. onComplete: the update has
// ended.
struct CheckVersion {
  using Callback = std::function<void(bool)>;
  static void CheckResourceUpdate(Callback onComplete, Callback onGetMssage, int versionNumber);
  static void CheckPackageUpdate(Callback onComplete, Callback onGetMssage);
};

// Used by these two updates.
struct DelegateFun {
  static void TempEnableReconnect();    // a lost connection comes back by itself from now on
  static void RebackEnableReconnect();  // sets it back to what it was before
  static void LoginOutResUpdate() {}    // a download of bundles begins
  static void LoginOutPkgUpdate() {}    // a download of the application begins

  // --- nothing here calls these
  static bool CheckUpdateAble() { return true; }
  static bool IsReConnect();
  static void LoginOutDataTableUpdate() {}  // a download of tables begins

 private:
  static inline std::optional<bool> _saveEnableReconnect;  // empty: nothing to set back
};

class UpdateController : public Module<UpdateController>, public IReconnection {
 public:
  // Starts a step, or starts it again. The client only takes the first one: nothing starts the others yet.
  void startDataTableUpdate();
  void startResUpdate();
  void startPkgUpdate();
  void gotoLoginStage();  // opens the login window
  void End();             // stops the current step, if there is one

 private:
  struct Step {
    double replyTimeout;                // s, until the player is asked whether to try again
    void (UpdateController::*start)();  // if he wants to
    std::function<void()> sendRequest;  // sends the request
  };
  void ClearData() override;
  void NotifyConnectSuc() override;
  void Start(Step next);
  void WaitForReply();
  void OnReply();
  void CloseConnection();
  void RunLater(double seconds, std::function<void()> action);  // replaces the action that waits

  bool isRunning = false;  // a step has been started, and the login window isn't open yet
  Step step{};
  Weak<Tween> timer;
  int questionId = 0;  // for App_Panel::TakeBack(); 0: none
};
