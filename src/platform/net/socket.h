// TCP and UDP sockets. Errors are thrown as a SocketFailure. Any thread may close a socket. Calls that wait on other
// threads then throw one at once.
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
  int code;  // errno; 0: none; 10057: the host has no IPv4 address
};

struct IpAddress {
  std::string text;  // such as "127.0.0.1" or "::1"
  bool isV6 = false;
};
struct IpEndPoint {
  IpAddress address;
  int port = 0;
};
bool IsNumericHost(const std::string& host);                  // an IP address, not a name
std::vector<IpAddress> ResolveHost(const std::string& host);  // blocks. The preferred one is first; empty: unknown host

class TcpSocket {
 public:
  explicit TcpSocket(bool isV6 = false);
  ~TcpSocket();  // closes
  TcpSocket(const TcpSocket&) = delete;
  TcpSocket& operator=(const TcpSocket&) = delete;

  // Call it once. Another thread then calls `completed`, with null if the socket is connected. By then, this object may
  // have been deleted.
  void Connect(const IpAddress& address, int port, std::function<void(const SocketFailure*)> completed);
  bool IsConnected() const;
  int LocalPort() const;                                // the local one
  void SetNoDelay(bool on);                             // true: small packets are sent at once
  void SetAckTimeout(std::chrono::milliseconds time);   // how long sent data may stay unconfirmed
  void SetReadTimeout(std::chrono::milliseconds time);  // 90 s at first. Also changes a Read() that waits already
  // Waits for at least one byte. 0: the peer has closed. Only one thread may read.
  std::size_t Read(char* bytes, std::size_t size);
  void Write(std::string_view bytes);  // blocks until the system has taken all of them
  void Close();                        // the peer still gets what was written before
  void Abort();                        // closes; what the peer hasn't got yet is lost

 private:
  struct State;
  std::shared_ptr<State> state;
};

// Exchanges packets with one peer, over IPv4. The constructor looks up the host, which may block.
class UdpSocket {
 public:
  UdpSocket(const std::string& host, int port);
  ~UdpSocket();
  UdpSocket(const UdpSocket&) = delete;
  UdpSocket& operator=(const UdpSocket&) = delete;

  void Send(std::string_view packet);
  bool Receive(std::string& packet, std::chrono::milliseconds wait);  // false: none came. Cut after 8192 bytes
  IpEndPoint LocalEndPoint() const;
  void Close();

 private:
  struct State;
  std::unique_ptr<State> state;
};
