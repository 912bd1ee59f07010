// Says hello to the lobby server while the player is logged in, and measures how long the echo takes.
#pragma once

#include "platform/engine/node.h"
#include "proto/account.h"

class HeartbeatMgr : public Component {
 public:
  static HeartbeatMgr* getInstance() { return Instance.Get(); }
  void startHeartbeat() { running = true; }
  void stopHeartbeat() { running = false; }
  void sendPack();         // one at once
  static void SayHello();  // one at once, if there is a connection
  void recvPack(const TMsgReqHello&, const Ref<TMsgResHello>& rsp);

  // --- nothing here calls these
  void setInterval(float seconds) { interval = seconds; }

 private:
  void Awake() override;
  void Update() override;

  float interval = 20;
  bool running = false;
  int64_t _lastRTT = 0;      // ms
  int64_t LastSendTime = 0;  // whole seconds
  static inline int nIndex_hello = 0;
  static inline Weak<HeartbeatMgr> Instance;
};
