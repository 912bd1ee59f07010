// TCP and UDP sockets. Errors are thrown as a SocketFailure. Any thread may close a socket. If other threads wait in
// one of its functions, these then throw a SocketFailure at once.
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
  int code;                                    // errno, or noIPv4Address; 0: unknown
  static constexpr int noIPv4Address = 10057;  // of the host, for a UdpSocket
};

struct IpAddress {
  std::string text;  // such as "127.0.0.1" or "::1"
  bool isV6 = false;
};
struct IpEndPoint {
  IpAddress address;
  int port = 0;
};
bool IsNumericHost(const std::string& host);                  // true: an IP address, not a name
std::vector<IpAddress> ResolveHost(const std::string& host);  // blocks; the best address is first. Empty: unknown host

class TcpSocket {
 public:
  explicit TcpSocket(bool isV6 = false);
  ~TcpSocket();  // closes
  TcpSocket(const TcpSocket&) = delete;
  TcpSocket& operator=(const TcpSocket&) = delete;

  // Call this only once. It returns at once. Another thread calls onCompleted() at the end, with null if the socket is
  // connected. This object may have been deleted by then.
  void Connect(const IpAddress& address, int port, std::function<void(const SocketFailure*)> onCompleted);
  bool IsConnected() const;
  int LocalPort() const;
  void SetNoDelay(bool on);                             // true: small packets are sent at once
  void SetAckTimeout(std::chrono::milliseconds time);   // breaks the connection if the peer doesn't confirm data
  void SetReadTimeout(std::chrono::milliseconds time);  // 90 s at first. Also changes a Read() that waits already
  // Waits for at least one byte, and returns the number of bytes. 0: the peer has closed the connection. Only one
  // thread at a time may read.
  std::size_t Read(char* bytes, std::size_t size);
  void Write(std::string_view bytes);  // blocks until the system has taken all bytes
  void Close();                        // the peer still gets all that was written before
  void Abort();                        // closes the socket at once; data that are still on their way are lost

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
  // Waits for a packet. False: none came in time. Of a longer packet, only the first 8192 bytes are returned.
  bool Receive(std::string& packet, std::chrono::milliseconds timeout);
  IpEndPoint LocalEndPoint() const;
  // Call this if the peer is silent. If the device has changed its network, such as from Wi-Fi to mobile data, the
  // socket can't send from its old address any more. Then it goes on with the new address and the same port. While
  // there is no network, nothing changes. No other thread may be in Send() or Receive().
  void FollowNetwork();
  void Close();

 private:
  struct State;
  std::unique_ptr<State> state;
};
