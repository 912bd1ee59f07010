// One attempt to connect to the lobby server, and the connection that comes of it. It has threads of its own: one finds
// the server, one sends, one receives. They touch nothing but their own attempt, and tell its listener what happens;
// who has gone on to another attempt knows by the id that an event is too late.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

#include "net/lobby_codec.h"
#include "platform/net/socket.h"

enum class SocketEvent { onCreate, onConnecting, onConnected, onReady, onError, onClose };

class SocketConnection : public Object {
 public:
  using Listener = std::function<void(int socketID, SocketEvent event, const std::string& description)>;  // any thread
  SocketConnection(std::string ip, int port, Listener listener);
  ~SocketConnection() override;
  void ConnectServer();  // once

  const int SocketID;
  bool IsConnected() const;
  void SendData(std::string frame);                        // once it is connected
  void SetReceiveTimeOut(std::chrono::milliseconds time);  // acts on a read that waits, too
  void Close();  // any thread; comes back at once. What has not arrived yet never will
  void Leave();  // the same for good: what was said before still goes out
  bool HasEnded() const { return workers == 0; }
  // For a clock that the caller moves, and a peer on this machine that tells how many bytes it has had and has sent:
  // whether all of them have arrived and nobody here is at work on more.
  bool HasSettled(int64_t hadByPeer, int64_t sentByPeer) const;
  int OwnPort() const;                     // 0 until there is a socket
  void EndSpeedTest(int64_t atLeast = 0);  // one that has run for so long, in ns
  void Join();                             // the sender and the receiver, after Close

  MsgDecoder decoder;
  IpAddress Address() const;  // that it is connected to
  const int Port;
  // Bytes, and how long the server took to answer: -1 before the first answer.
  std::atomic<int> SendFlowCount = 0, ReceiveFlowCount = 0, SpeedMsgTime = -1;
  std::atomic<int64_t> LastReceiveTime = 0;

  using Resolver = std::function<std::vector<IpAddress>(const std::string& host)>;
  static inline Resolver Resolve = ResolveHost;  // of the attempts to come

 private:
  bool BeginConnect();  // false when nothing will come of it
  void OnConnectCompleted(const SocketFailure* failure);
  void RunSender(TcpSocket& client);
  void RunReceiver(TcpSocket& client);
  void Tell(SocketEvent event, const char* description);
  void Fail(const std::string& description);
  void StartSpeedTest();

  const std::string ip;
  const Resolver resolve;
  const Listener listener;
  mutable std::mutex lock;  // for all below; never held while the listener hears
  std::condition_variable signalEvent;
  std::shared_ptr<TcpSocket> TCP_Client;
  IpAddress connecedIpAddress;
  std::chrono::milliseconds recv_time_out = std::chrono::seconds(90);
  std::deque<std::string> sendQueue;
  bool failed = false, leaves = false, closed = false;
  std::thread Sender_Thread, Receiver_Thread;
  std::atomic<int> workers = 0;
  std::atomic<bool> connecting = false;
  std::atomic<int64_t> startTestTime = 0;  // 0: none is running
};
