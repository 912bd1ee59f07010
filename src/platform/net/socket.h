// TCP and UDP sockets. Each may be closed from any thread, which ends whatever waits on it.
#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/failure.h"

enum class SocketProblem { NoHost, SocketError, AlreadyClosed, NoPermission, BadPort, Other };

class SocketFailure : public Failure {
 public:
  SocketFailure(SocketProblem problem, int code, const std::string& text)
      : Failure(text), problem(problem), code(code) {}
  SocketProblem problem;
  int code;  // the system's
};

struct IpAddress {
  std::string text;  // in digits
  bool isV6 = false;
};
struct IpEndPoint {
  IpAddress address;
  int port = 0;
};
bool IsNumericHost(const std::string& host);                  // an address in digits, which nobody has to look up
std::vector<IpAddress> ResolveHost(const std::string& host);  // blocks; in the resolver's order, empty when unknown

class TcpSocket {
 public:
  explicit TcpSocket(bool isV6 = false);
  ~TcpSocket();  // closes
  TcpSocket(const TcpSocket&) = delete;
  TcpSocket& operator=(const TcpSocket&) = delete;

  // Once. The completion runs on another thread, with null when connected, perhaps after this socket has gone.
  void Connect(const IpAddress& address, int port, std::function<void(const SocketFailure*)> completed);
  bool IsConnected() const;
  int OwnPort() const;  // that the peer sees
  void SetNoDelay(bool on);
  void SetPatience(std::chrono::milliseconds time);  // the connection ends when the peer confirms nothing for so long
  void SetReadTimeout(std::chrono::milliseconds time);  // acts on a read that waits, too; 90 s at first
  std::size_t Read(char* bytes, std::size_t size);      // 0: the peer has closed. One reader at a time
  void Write(std::string_view bytes);                   // all of them
  void Close();                                         // what was written before still goes out
  void Abort();                                         // or not: whatever the peer has not got yet, it never gets

 private:
  struct State;
  std::shared_ptr<State> state;
};

// Speaks IPv4 with one peer.
class UdpSocket {
 public:
  UdpSocket(const std::string& host, int port);
  ~UdpSocket();
  UdpSocket(const UdpSocket&) = delete;
  UdpSocket& operator=(const UdpSocket&) = delete;

  void Send(std::string_view packet);
  bool Receive(std::string& packet, std::chrono::milliseconds wait);  // false: nothing came. At most 8192 bytes
  IpEndPoint LocalEndPoint() const;
  void Close();

 private:
  struct State;
  std::unique_ptr<State> state;
};
