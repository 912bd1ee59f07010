// The connection to the lobby server as the game knows it: its state, what happens when it is lost, and the delivery of
// its messages, one a frame. All on the main thread.
#pragma once

#include <set>

#include "core/config/frame_application.h"
#include "core/framework/state_machines.h"
#include "net/socket_connection.h"
#include "net/svr_address.h"
#include "platform/engine/node.h"
#include "platform/handler.h"

enum class EConnectState { ENotConnected, EToConnect, EConnecting, EConnected, ERROR, Exit };

// Hears when the connection is being made anew, and when it is there again.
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
  void NotifyReplayLoginSuccess() { Notify(&IReconnection::NotifyReplayLoginSuc); }
  static void Quit() { FrameApplication::Quit(20001); }

  bool EnableReconnect = true, IsReconnect = false;
  int ReconnectCount = 0;  // errors since the last reset

 private:
  void NotifyError();
  void Notify(void (IReconnection::*call)());
  static constexpr int MAX_RECONN_COUNT = 4;
  std::vector<Weak<IReconnection>> listReconner;
  int question = 0;  // to the player
};

class QVNetwork : public QVBehaviour {
 public:
  static QVNetwork* Instance() { return instance.Get(); }

  void RequestConnect();  // the next frame opens it. What waited to be sent is dropped
  void Close();
  void DropMessages() { msgQueue.clear(); }
  bool IsConnected() const { return connection && connection->IsConnected(); }
  int NetworkSendFlowCount() const { return sentBefore + (connection ? int(connection->SendFlowCount) : 0); }  // bytes
  int NetworkReceiveFlowCount() const { return receivedBefore + (connection ? int(connection->ReceiveFlowCount) : 0); }
  void SendData(std::string frame);  // waits for the connection that is being opened

  // Messages that stay locked wait; those of the unlock list come through at any time.
  void LockMsgProcess(float timeOut);  // seconds, 0 for ever
  void UnlockMsgProcess();
  std::set<E_MSG_ID> unlockList;

  EConnectState ConnectState = EConnectState::ENotConnected;
  Ref<NetworkStateHandler> netStateNotifyer;  // may be none
  HandlerList<> ConnectReadyRaise;
  HandlerList<int> SpeedMsgCallBack;  // how long the server takes to answer, in ms, when that changes

 private:
  void Awake() override;
  void Update() override;
  void OnDestroy() override;
  void OnApplicationQuit() override;
  void OpenConnection();
  void CloseConnection();
  void OnSocketEvent(SocketEvent event, const std::string& description);
  void OnError(const char* description);
  void SetState(EConnectState state);
  void HandleMessageQueue();
  void CheckConnection();
  void InitConnectIpPort(std::string& ip, int& port);
  void SaveCacheIpPort();

  Ref<SocketConnection> connection;          // the current attempt
  std::vector<Ref<SocketConnection>> ended;  // whose threads may still be on their way out
  std::vector<std::string> waiting;          // frames for the next attempt
  std::deque<MsgPackage> msgQueue;
  Weak<VisualFSM> netFSM;  // enters the state of the same name; no connection is opened before it has loaded
  bool requestOpenConnect = false, Error = false, connectTimedOut = false;
  int64_t connectStart = 0, lastTime_CheckNetWorkReachable = 0;
  int64_t ConnectTimeFirst = 0;  // of a series of attempts; 0: none is under way
  bool EnableMsgProcess = true;
  int64_t MsgLockStartTime = 0, LockTimeOut = 0;
  int SpeedMsgTime = 0, sentBefore = 0, receivedBefore = 0;

  static inline Weak<QVNetwork> instance;
};

// What the game's features talk to. Stands in the boot scene and stays.
class NetWorkMgr : public Component {
 public:
  static NetWorkMgr* Instance() { return instance.Get(); }

  static bool IsConnected();
  void ConnectedToServer(bool bLogin, bool isForceClose);
  bool StartSocketConnect(const std::string& address, int port, const std::string& cacheIpPortFilePath);
  bool CloseSocketConnect();                         // without a word to whoever watches the connection
  static NetworkStateHandler* GetNetStateHandler();  // none while it is closed on purpose
  void RegisterReconnection(IReconnection* listener);
  void UnRegisterReconnection(IReconnection* listener);
  void Reconnect();
  void sendData(std::string_view envelope);

  std::vector<IpPort> pollIPList;  // other addresses of the same server

 private:
  void Awake() override;
  void Start() override;
  static inline Weak<NetWorkMgr> instance;
};
