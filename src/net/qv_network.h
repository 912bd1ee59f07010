// The connection to the lobby server as the game knows it: its state, and the delivery of its messages, one a frame.
// All on the main thread.
#pragma once

#include <set>

#include "core/framework/state_machines.h"
#include "net/network_state_handler.h"
#include "net/socket_connection.h"
#include "net/svr_address.h"
#include "platform/engine/node.h"
#include "platform/handler.h"
#include "platform/services/services.h"

class QVNetwork : public QVBehaviour {
 public:
  static QVNetwork* Instance() { return Services::GetService<QVNetwork>(); }

  void RequestConnect();  // the next frame opens it, or waits a second for a network. What waited to be sent is dropped
  void Close();
  void Leave();  // for good: what was said before still goes out
  void DropMessages();
  bool IsConnected() const {  // from the frame on that hears of it
    return ConnectState == EConnectState::EConnected && connection && connection->IsConnected();
  }
  const Ref<SocketConnection>& Connection() const { return connection; }  // the current attempt, or none
  bool IsConnecting() const { return requestOpenConnect || (connection && !Error && !IsConnected()); }
  int Connections() const { return connections; }  // that have been closed so far
  void SendData(std::string frame);                // waits for the connection that is being opened

  // Messages that stay locked wait; those of the unlock list come through at any time.
  void UnlockMsgProcess();
  std::set<E_MSG_ID> unlockList;

  EConnectState ConnectState = EConnectState::ENotConnected;
  Ref<NetworkStateHandler> netStateNotifyer;  // may be none
  HandlerList<> ConnectReadyRaise;
  HandlerList<int> SpeedMsgCallBack;  // how long the server takes to answer, in ms, when that changes

  // --- nothing here calls these
  int NetworkSendFlowCount() const { return sentBefore + (connection ? int(connection->SendFlowCount) : 0); }  // bytes
  int NetworkReceiveFlowCount() const { return receivedBefore + (connection ? int(connection->ReceiveFlowCount) : 0); }
  void AddParsedMsg(E_MSG_ID id, const Ref<TarsStruct>& message);  // as if the server had sent it just now
  void RecvTimeOut(std::chrono::milliseconds time);                // for one read, 90 s at least
  void LockMsgProcess(float timeOut);                              // seconds, 0 for ever

 private:
  void Awake() override;
  void Update() override;
  void OnDestroy() override;
  void OnApplicationQuit() override;
  bool AwaitsNetwork() const;
  void OpenConnection();
  void CloseConnection(void (SocketConnection::*end)() = &SocketConnection::Close);
  void OnSocketEvent(SocketEvent event, const std::string& description);
  void OnError(const char* description);
  bool HearsWhyItEnds();  // false: nobody has said
  void SetState(EConnectState state);
  void FetchMessages();
  void HandleMessageQueue();
  void CheckConnection();
  void InitConnectIpPort(std::string& ip, int& port);
  void SaveCacheIpPort();

  Ref<SocketConnection> connection;          // the current attempt
  std::vector<Ref<SocketConnection>> ended;  // whose threads may still be on their way out
  std::vector<std::string> waiting;          // frames for the next attempt
  std::chrono::milliseconds recv_time_out = std::chrono::seconds(90);
  struct Received {
    std::string envelope;
    int connection;
  };
  std::deque<Received> msgQueue;
  std::size_t msgQueueSize = 0;  // bytes
  int connections = 0;
  int unreadable = 0;     // messages in a row
  double unanswered = 0;  // s, since something was asked and nothing at all has come
  static constexpr int mostUnreadable = 100;
  Weak<VisualFSM> netFSM;  // enters the state of the same name; no connection is opened before it has loaded
  bool requestOpenConnect = false, Error = false;
  int64_t connectStart = 0, lastTime_CheckNetWorkReachable = 0;
  int64_t ConnectTimeFirst = 0;  // of a series of attempts; 0: none is under way
  bool EnableMsgProcess = true;
  int64_t MsgLockStartTime = 0, LockTimeOut = 0;
  int SpeedMsgTime = 0, sentBefore = 0, receivedBefore = 0;
};

// What the game's features talk to. Stands in the boot scene and stays.
class NetWorkMgr : public Component {
 public:
  static NetWorkMgr* Instance() { return instance.Get(); }

  static bool IsConnected();
  void ConnectedToServer();  // to the configured lobby server; nothing if it is connected or about to be
  void StartSocketConnect(const std::string& address, int port);
  bool CloseSocketConnect();                         // without a word to whoever watches the connection
  static NetworkStateHandler* GetNetStateHandler();  // none while it is closed on purpose
  void RegisterReconnection(IReconnection* listener);
  void UnRegisterReconnection(IReconnection* listener);
  void Reconnect();
  void sendData(std::string_view envelope);

  std::vector<IpPort> pollIPList;  // other addresses of the same server

 private:
  void Awake() override;
  static inline Weak<NetWorkMgr> instance;
};
