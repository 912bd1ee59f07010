// The connection to the lobby server: opens and closes it, watches it, and delivers its messages, one in each rendered
// frame. Everything here runs on the main thread. SocketConnection has the threads.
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

  // Opens a new connection in the next frame. If the device has no network, it waits up to 1 s for one. After many
  // attempts, it waits up to 15 s (see freeAttempts). What is still to be sent on the old connection is dropped.
  void RequestConnect();
  void Close();              // at once: what is still to be sent is dropped
  void CloseAfterSending();  // closes the connection, but first sends everything that is still to be sent
  void DropMessages();       // those that have been received, and not yet delivered
  // True once the socket is connected and the main thread has heard of it.
  bool IsConnected() const {
    return ConnectState == EConnectState::EConnected && connection && connection->IsConnected();
  }
  const Ref<SocketConnection>& Connection() const { return connection; }  // null: closed, or not opened yet
  bool IsConnecting() const { return requestOpenConnect || (connection && !Error && !IsConnected()); }
  // The number of the present connection, or of the next one. It rises whenever a connection is closed or requested.
  int ConnectionNumber() const { return connectionNumber; }
  void SendData(std::string frame);  // sends it as soon as the client is connected

  void UnlockMsgProcess();        // after LockMsgProcess(), received messages wait until this call
  std::set<E_MSG_ID> unlockList;  // messages with these ids never wait: all are delivered in the next frame

  EConnectState ConnectState = EConnectState::ENotConnected;
  Ref<NetworkStateHandler> netStateNotifyer;  // null: the connection was closed on purpose

  // --- nothing here uses these
  HandlerList<> ConnectReadyRaise;    // the client is connected
  HandlerList<int> SpeedMsgCallBack;  // the time in ms until the server replied, whenever it changes
  // Bytes on all connections so far.
  int NetworkSendFlowCount() const { return sentBytesBefore + (connection ? int(connection->SendFlowCount) : 0); }
  int NetworkReceiveFlowCount() const {
    return receivedBytesBefore + (connection ? int(connection->ReceiveFlowCount) : 0);
  }
  void AddParsedMsg(E_MSG_ID id, const Ref<TarsStruct>& message);  // as if the server had sent it just now
  void RecvTimeOut(std::chrono::milliseconds time);  // the longest time between two receptions; at least 450 s
  void LockMsgProcess(float timeOut);                // for so many seconds; 0: until UnlockMsgProcess()

 private:
  void Awake() override;
  void Update() override;
  void OnDestroy() override;
  void OnApplicationQuit() override;
  bool IsWaitingForNetwork() const;
  void OpenConnection();
  enum class UnsentData { Drop, Send };
  void CloseConnection(UnsentData unsent);
  void OnSocketEvent(SocketEvent event, const std::string& description);
  void OnError(const char* description);
  void UseFreeAttempt();
  bool DeliverKickOut();
  void SetState(EConnectState state);
  void FetchMessages();
  std::vector<MsgPackage> TakeDueMessages();
  void HandleMessageQueue();
  void CheckConnection();
  IpPort ChooseAddress();
  void SaveCacheIpPort();

  Ref<SocketConnection> connection;                             // being opened, or open, or failed; null: closed
  std::vector<Ref<SocketConnection>> closedConnections;         // until their threads have ended
  std::vector<std::string> unsentFrames;                        // for the next connection
  static constexpr std::chrono::seconds minSocketTimeout{450};  // longer than CheckConnection() waits
  std::chrono::milliseconds recv_time_out = minSocketTimeout;
  int connectionNumber = 0;  // see ConnectionNumber()

  // --- received messages
  struct ReceivedMessage {
    std::string envelope;
    int connectionNumber;  // of the connection on which it came
  };
  std::deque<ReceivedMessage> msgQueue;
  std::size_t msgQueueSize = 0;                   // bytes
  int unreadableCount = 0;                        // so many messages in a row couldn't be decoded
  static constexpr int maxUnreadable = 100;       // after so many, the connection is given up
  bool EnableMsgProcess = true;                   // false: LockMsgProcess() was called
  int64_t MsgLockStartTime = 0, LockTimeOut = 0;  // ns; a LockTimeOut of 0 never ends the lock

  // --- the state. Times are in ns of the monotonic clock
  Weak<VisualFSM> netFSM;                      // mirrors ConnectState. No connection is opened before it has loaded
  bool requestOpenConnect = false;             // RequestConnect() was called
  bool Error = false;                          // the current connection has failed
  double silentSeconds = 0;                    // s, since the connection was opened, or since its last message
  int64_t connectStartTime = 0;                // when the connection was requested, and later when it was opened
  bool hasTriedServer = false;                 // an attempt has begun since data has last come, or since Close()
  int64_t lastTime_CheckNetWorkReachable = 0;  // the last check of the device's network, or the last reception
  int SpeedMsgTime = 0;                        // ms; the last value for SpeedMsgCallBack
  int sentBytesBefore = 0, receivedBytesBefore = 0;  // bytes, on earlier connections

  // An overloaded server may close connections, and must not get many more at once. So some 12 connections may follow
  // each other, but in the long run there is one every 10 s. In a battle, attempts that fail count, too. Otherwise, a
  // player alone would be asked again at once, and a team's client would try again without a pause. After the battle,
  // the client gets these attempts back.
  static constexpr double maxFreeAttempts = 12;
  double freeAttempts = maxFreeAttempts;  // each connection takes 0.5 to 1.5. Below 1: the next attempt waits
  bool hasUsedFreeAttempt = false;        // the current attempt has been subtracted from freeAttempts
  int failedInBattle = 0;                 // attempts that have failed in the current battle, and were subtracted
};

// What the game's features use to connect. A component of the boot scene that stays as long as the client.
class NetWorkMgr : public Component {
 public:
  static NetWorkMgr* Instance() { return instance.Get(); }

  static bool IsConnected();
  void ConnectedToServer();  // connects to the configured lobby server, unless that is done or has begun
  void StartSocketConnect(const std::string& address, int port);  // closes the present connection first
  bool CloseSocketConnect();                         // for a log-out: nobody is notified, and no reconnect follows
  static NetworkStateHandler* GetNetStateHandler();  // null: the connection was closed on purpose
  void RegisterReconnection(IReconnection* listener);
  void UnRegisterReconnection(IReconnection* listener);
  void Reconnect();  // does nothing if the connection was closed on purpose
  void sendData(std::string_view envelope);

  std::vector<IpPort> pollIPList;  // other addresses of the same server, for reconnects

 private:
  void Awake() override;
  static inline Weak<NetWorkMgr> instance;
};
