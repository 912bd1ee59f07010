// Sends a hello to the lobby server about every 20 s while the player is logged in, and measures the time until the
// reply.
#pragma once

#include "platform/engine/node.h"
#include "proto/account.h"

class HeartbeatMgr : public Component {
 public:
  static HeartbeatMgr* getInstance() { return Instance.Get(); }
  void startHeartbeat() { running = true; }
  void stopHeartbeat() { running = false; }
  void sendPack();                // sends a hello at once
  static void SendIfConnected();  // the same, but only with a connection
  void recvPack(const Ref<TMsgResHello>& rsp);

  // --- nothing here calls these
  void setInterval(float seconds) { interval = seconds; }

 private:
  void Awake() override;
  void Update() override;

  float interval = 20;  // s
  bool running = false;
  int64_t _lastRTT = 0;                // ms, from the last hello to its reply. The next hello reports it
  int64_t LastSendTime = 0;            // s
  static inline int nIndex_hello = 0;  // counts the hellos
  static inline Weak<HeartbeatMgr> Instance;
};
