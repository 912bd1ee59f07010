// What happens when the connection to the lobby server is lost, and who hears of it. Main thread.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "core/config/frame_application.h"
#include "platform/object.h"

enum class EConnectState { ENotConnected, EToConnect, EConnecting, EConnected, ERROR, Exit };

// How the connection speaks to the player. The windows stand above it: whoever starts the client gives it theirs.
struct ToPlayer {
  static inline int (*Ask)(std::string title, std::string content, std::function<void()> ok,
                           std::function<void()> cancel) = nullptr;  // answers the question's number
  static inline void (*TakeBack)(int question) = nullptr;
  static inline void (*Tell)(std::string text) = nullptr;
};

// Hears when the connection is being made anew, and each time that it is there.
class IReconnection {
 public:
  virtual void NotifyReplayStart() {}
  virtual void NotifyConnectSuc() {}
  virtual void NotifyReplayLoginSuc() {}
};

// Three errors connect again at once; the next one asks the player.
class NetworkStateHandler : public Object {
 public:
  ~NetworkStateHandler() override;
  void NotifyState(EConnectState state);
  void AddListener(IReconnection* listener);
  void RemoveListener(IReconnection* listener);
  void RemoveAllListener() { listReconner.clear(); }
  void ReConnect() { Reset(), HandleReconnect(); }
  void HandleReconnect();
  void Reset() { IsReconnect = false, ReconnectCount = 0; }
  void Clear() { Reset(), RemoveAllListener(); }
  void NotifyReplayStart() { Notify(&IReconnection::NotifyReplayStart); }
  void NotifyConnectSuc() { Notify(&IReconnection::NotifyConnectSuc); }
  static void Quit() { FrameApplication::Quit(20001); }

  bool EnableReconnect = true, IsReconnect = false;
  int ReconnectCount = 0;  // errors since the last reset

  // --- nothing here calls these
  void NotifyReplayLoginSuccess() { Notify(&IReconnection::NotifyReplayLoginSuc); }

 private:
  void NotifyError();
  void Notify(void (IReconnection::*call)());
  static constexpr int MAX_RECONN_COUNT = 4;
  std::vector<Weak<IReconnection>> listReconner;
  int question = 0;  // to the player
};
