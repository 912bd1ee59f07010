// Reconnects when the connection to the lobby server is lost, or asks the player. Main thread.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "core/config/frame_application.h"
#include "platform/object.h"

enum class EConnectState {
  ENotConnected,
  EToConnect,  // the server's address is known
  EConnecting,
  EConnected,
  ERROR,  // connecting has failed, or the connection was lost
  Exit    // the application quits
};

// Shows the player a window or a text. `net` doesn't know the windows, so ClientBoot sets these functions. Null: nobody
// can see anything, as in some tests.
struct PlayerDialogs {
  // Opens a window with a question and two buttons. Returns a number for RemoveQuestion.
  static inline int (*ShowQuestion)(std::string title, std::string content, std::function<void()> ok,
                                    std::function<void()> cancel) = nullptr;
  static inline void (*RemoveQuestion)(int question) = nullptr;  // closes the window, if it is still open
  static inline void (*ShowTip)(std::string text) = nullptr;     // shows a text for a moment
};

// Derive from it to be notified of reconnects; see NetWorkMgr::RegisterReconnection.
class IReconnection {
 public:
  virtual void NotifyReplayStart() {}     // a reconnect begins
  virtual void NotifyConnectSuc() {}      // the client is connected, for the first time or again
  virtual void NotifyReplayLoginSuc() {}  // nothing here calls it
};

// After each of the first three errors it reconnects by itself. After the fourth, it asks the player, and reconnects
// when he presses a button. The count begins again when he does so, and when the server has replied to all requests.
// While IsInTeamBattle(), it never asks: the question would cover the fight, which goes on without the lobby server.
class NetworkStateHandler : public Object {
 public:
  ~NetworkStateHandler() override;
  void NotifyState(EConnectState state);  // the connection has this state now
  void AddListener(IReconnection* listener);
  void RemoveListener(IReconnection* listener);
  void RemoveAllListener() { listReconner.clear(); }
  void ReConnect() { Reset(), HandleReconnect(); }
  void HandleReconnect();        // reconnects without resetting the count
  static bool IsInTeamBattle();  // false while the battle server is silent: then the battle asks the player
  void Reset() { IsReconnect = false, ReconnectCount = vainWaits = 0; }
  void NotifyReplayStart() { Notify(&IReconnection::NotifyReplayStart); }
  void NotifyConnectSuc() { Notify(&IReconnection::NotifyConnectSuc); }

  bool EnableReconnect = true;  // false: each error asks the player at once
  bool IsReconnect = false;     // there was a reconnect since the last Reset()
  int ReconnectCount = 0;       // errors in a row. Those while IsInTeamBattle() don't count
  int vainWaits = 0;            // waits in vain in a row, up to 2: see QVNetwork::CheckConnection()

  // --- nothing here calls these
  void Clear() { Reset(), RemoveAllListener(); }
  static void Quit() {
    constexpr int exitCode = 20001;
    FrameApplication::Quit(exitCode);
  }
  void NotifyReplayLoginSuccess() { Notify(&IReconnection::NotifyReplayLoginSuc); }

 private:
  void NotifyError();
  void Notify(void (IReconnection::*call)());
  static constexpr int MAX_RECONN_COUNT = 4;  // this error in a row asks the player
  std::vector<Weak<IReconnection>> listReconner;
  int questionId = 0;  // of PlayerDialogs::ShowQuestion; 0: none yet
};
