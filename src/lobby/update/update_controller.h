// Leads from the client's start to the login window: updates the game's tables first. If no server replies, it asks the
// player to try again. It starts when the update window opens, and ends when that window closes. Main thread.
#pragma once

#include <functional>
#include <optional>

#include "core/framework/module.h"
#include "net/network_state_handler.h"
#include "platform/engine/tween.h"

// Starts the updates of bundles and of the application. onGetMssage: the server has replied. onComplete: the update has
// ended; true: there is something new.
struct CheckVersion {
  using Callback = std::function<void(bool)>;
  static void CheckResourceUpdate(Callback onComplete, Callback onGetMssage, int versionNumber);
  static void CheckPackageUpdate(Callback onComplete, Callback onGetMssage);
};

// Used by these two updates.
struct DelegateFun {
  static void TempEnableReconnect();    // from now on, the client reconnects by itself after a lost connection
  static void RebackEnableReconnect();  // sets this back to what it was before
  // Called when a download of bundles or of the application begins. They do nothing.
  static void LoginOutResUpdate() {}
  static void LoginOutPkgUpdate() {}

  // --- nothing here calls these
  static bool CheckUpdateAble() { return true; }
  static bool IsReConnect();
  static void LoginOutDataTableUpdate() {}  // a download of tables begins

 private:
  static inline std::optional<bool> _saveEnableReconnect;  // empty: nothing to set back
};

class UpdateController : public Module<UpdateController>, public IReconnection {
 public:
  // Each of these starts a step, or starts it again. The client only takes the first step: nothing starts the others.
  void startDataTableUpdate();
  void startResUpdate();
  void startPkgUpdate();
  void gotoLoginStage();  // opens the login window
  void End();             // stops the current step, if there is one

 private:
  struct Step {
    double replyTimeout;                  // s, until the player is asked whether to try again
    void (UpdateController::*restart)();  // called if the player tries again
    std::function<void()> sendRequest;
  };
  void ClearData() override;
  void NotifyConnectSuc() override;
  void Start(Step next);
  void WaitForReply();
  void OnReply();
  void CloseConnection();
  void RunLater(double seconds, std::function<void()> action);  // replaces the last action if it still waits

  bool isRunning = false;  // a step has been started, and the login window isn't open yet
  Step step{};
  double patience = 1;  // a factor for replyTimeout. It doubles with each question, since the server may be slow
  Weak<Tween> timer;    // of RunLater()
  int questionId = 0;   // for App_Panel::RemoveQuestion(); 0: none
};
