// The channel to the battle server. Whoever works with the client holds a Ref to it: it may be replaced at any time,
// from any thread.
#pragma once

#include <string>

#include "platform/shared_ref.h"

class TarsStruct;
enum class E_MSG_ID;

class RUdpClient : public Object {
 public:
  virtual bool IsRunning() const { return false; }
  virtual void RunSenderSync() {}  // all that waits to be sent
  virtual void RunReciveSync() {}  // one received packet at most
  virtual void Stop() {}
};

class GameUdpClient : public RUdpClient {
 public:
  static Ref<GameUdpClient> RUdp();                              // made on first use
  static Ref<GameUdpClient> Get() { return _rUdpClient.Get(); }  // none when there is none
  static void RudpConnect(const std::string& host, int port);
  static void RudpDisConnect();
  static void RudpDestroy();

 private:
  static inline SharedRef<GameUdpClient> _rUdpClient;
};

struct RUdpTarsHandler {
  static void sendMsg(E_MSG_ID id, Ref<TarsStruct> record);
  static void simuRecvMsg(int id, Ref<TarsStruct> record);
};
