// A TCP connection to the lobby server, from the attempt to its end. For the next attempt, make a new object. One
// thread looks the server up and connects, one sends, and one receives. They report events to the listener, even if the
// owner has another connection by then. So the listener has to ignore events whose SocketID is an old one.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

#include "net/lobby_codec.h"
#include "platform/net/socket.h"

enum class SocketEvent {
  onCreate,      // the host's address is known, and the socket is there
  onConnecting,  // right after onCreate: the attempt begins
  onConnected,
  onReady,  // right after onConnected: the threads are running
  onError,
  onClose
};

class SocketConnection : public Object {
 public:
  // Called on any thread. The description is for the log.
  using Listener = std::function<void(int socketID, SocketEvent event, const std::string& description)>;
  SocketConnection(std::string ip, int port, Listener listener);
  ~SocketConnection() override;
  void ConnectServer();  // begins the attempt. Call it only once

  const int SocketID;
  bool IsConnected() const;
  void SendData(std::string frame);                        // sends it as soon as the client is connected
  void SetReceiveTimeOut(std::chrono::milliseconds time);  // also has an effect on a read that has begun
  void Close();              // any thread; doesn't wait. What is still to be sent is dropped
  void CloseAfterSending();  // closes the connection as soon as everything is sent
  bool HasEnded() const { return runningThreads == 0; }  // the sender and the receiver aren't running
  void Join();  // waits until both have ended. Call Close() or CloseAfterSending() before

  // For runs in which the caller moves the clock, and the server runs on the same machine. True if nothing is on its
  // way: both sides have received all bytes that the other one has sent, and no thread here is still busy with some.
  // -1: the server doesn't know this connection.
  bool IsIdle(int64_t receivedByServer, int64_t sentByServer) const;
  int LocalPort() const;  // the local one; 0: there is no socket

  MsgDecoder decoder;                                        // of the received bytes
  IpAddress Address() const;                                 // the server's
  const int Port;                                            // the server's
  std::atomic<int> SendFlowCount = 0, ReceiveFlowCount = 0;  // bytes
  std::atomic<int64_t> LastReceiveTime = 0;                  // monotonic, ns; 0: nothing has come

  // The speed test measures the time from sending something until the next bytes come.
  std::atomic<int> SpeedMsgTime = -1;        // its last result, ms; -1: none yet
  void EndSpeedTest(int64_t minTimeNs = 0);  // does nothing if the test has run for less than this time

  using Resolver = std::function<std::vector<IpAddress>(const std::string& host)>;
  static inline Resolver Resolve = ResolveHost;  // looks up a host name. Tests replace it

 private:
  bool BeginConnect();  // false: there will be no connection
  void OnConnectCompleted(const SocketFailure* failure);
  void RunSender(TcpSocket& client);
  void RunReceiver(TcpSocket& client);
  void Report(SocketEvent event, const char* description);
  void Fail(const std::string& description);
  void StartSpeedTest();

  const std::string ip;
  const Resolver resolve;
  const Listener listener;
  mutable std::mutex lock;  // for the members up to `closesAfterSending`. Never held while the listener is called
  std::condition_variable signalEvent;
  std::shared_ptr<TcpSocket> TCP_Client;
  IpAddress connecedIpAddress;
  std::chrono::milliseconds recv_time_out = std::chrono::seconds(90);
  std::deque<std::string> sendQueue;
  bool failed = false, closed = false;
  bool closesAfterSending = false;  // CloseAfterSending() was called while the sender was running
  std::thread Sender_Thread, Receiver_Thread;
  std::atomic<int> runningThreads = 0;  // the sender and the receiver, while they are running
  std::atomic<bool> connecting = false;
  std::atomic<int64_t> speedTestStart = 0;  // monotonic, ns; 0: no speed test is running
};
