#include "platform/net/socket.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <system_error>
#include <thread>

using Clock = std::chrono::steady_clock;

namespace {

SocketFailure MakeFailure(const std::string& what, int code) {  // the code is an errno
  const SocketProblem problem = code == EACCES || code == EPERM                       ? SocketProblem::NoPermission
                                : code == EBADF || code == EPIPE || code == ESHUTDOWN ? SocketProblem::AlreadyClosed
                                                                                      : SocketProblem::SocketError;
  return {problem, code, what + ": " + std::generic_category().message(code)};
}

void CheckPort(int port) {
  if (port < 1 || port > 65535) throw SocketFailure(SocketProblem::BadPort, EINVAL, "bad port " + std::to_string(port));
}

using Addresses = std::unique_ptr<addrinfo, decltype(&freeaddrinfo)>;  // a linked list

// Null: unknown host.
Addresses Lookup(const std::string& host, const char* port = nullptr, int flags = 0) {
  addrinfo hints{}, *addresses = nullptr;
  hints.ai_flags = flags;
  hints.ai_socktype = SOCK_STREAM;
  if (getaddrinfo(host.c_str(), port, &hints, &addresses) != 0) addresses = nullptr;
  return {addresses, freeaddrinfo};
}

// A file descriptor. It is closed when no thread uses it any more. If it were closed earlier, the system could give its
// number to another socket, and a thread that still waits would read from that one.
struct Descriptor {
  explicit Descriptor(int number) : number(number) {
    if (number < 0) throw MakeFailure("no socket", errno);
  }
  ~Descriptor() { close(number); }
  Descriptor(const Descriptor&) = delete;
  Descriptor& operator=(const Descriptor&) = delete;
  const int number;
};

int MillisecondsUntil(Clock::time_point end) {  // for poll(): not below 0, which means for ever
  const auto milliseconds = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
  return int(std::clamp<int64_t>(milliseconds, 0, 1'000'000));
}

}  // namespace

bool IsNumericHost(const std::string& host) { return bool(Lookup(host, nullptr, AI_NUMERICHOST)); }

std::vector<IpAddress> ResolveHost(const std::string& host) {
  const Addresses found = Lookup(host);
  std::vector<IpAddress> addresses;
  for (const addrinfo* next = found.get(); next; next = next->ai_next) {
    char text[NI_MAXHOST];
    if (getnameinfo(next->ai_addr, next->ai_addrlen, text, sizeof text, nullptr, 0, NI_NUMERICHOST) == 0) {
      addresses.push_back({.text = text, .isV6 = next->ai_family == AF_INET6});
    }
  }
  return addresses;
}

struct TcpSocket::State {  // shared with threads that connect or wait
  explicit State(int family)
      : socket(::socket(family, SOCK_STREAM | SOCK_CLOEXEC, 0)), wakeEvent(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {}

  Descriptor socket;
  Descriptor wakeEvent;  // ends Wait()
  std::atomic<bool> connected = false, closed = false;
  std::atomic<int64_t> readTimeout = 90'000;  // ms

  void Wake() { eventfd_write(wakeEvent.number, 1); }

  // Waits until there is something to read (POLLIN), or the connection was established (POLLOUT). False: neither has
  // happened, but the time is over, or another thread has called Wake().
  bool Wait(short event, int milliseconds) {  // -1: for ever
    pollfd descriptors[] = {{socket.number, event, 0}, {wakeEvent.number, POLLIN, 0}};
    poll(descriptors, 2, milliseconds);
    eventfd_t ignored;
    eventfd_read(wakeEvent.number, &ignored);  // resets it for the next call
    return descriptors[0].revents;
  }

  void Connect(const IpAddress& address, int port) {
    CheckPort(port);
    const Addresses target = Lookup(address.text, std::to_string(port).c_str(), AI_NUMERICHOST | AI_NUMERICSERV);
    if (!target) throw SocketFailure(SocketProblem::NoHost, 0, "no address: " + address.text);
    if (closed) throw MakeFailure("cannot connect", EBADF);

    // connect() may not block, or Close() could not end the attempt.
    const int flags = fcntl(socket.number, F_GETFL);
    fcntl(socket.number, F_SETFL, flags | O_NONBLOCK);
    if (connect(socket.number, target->ai_addr, target->ai_addrlen) != 0) {
      if (errno != EINPROGRESS) throw MakeFailure("cannot connect", errno);
      constexpr int forEver = -1;
      while (!closed && !Wait(POLLOUT, forEver)) {}
      int error = 0;
      socklen_t size = sizeof error;
      getsockopt(socket.number, SOL_SOCKET, SO_ERROR, &error, &size);
      if (error != 0 && !closed) throw MakeFailure("cannot connect", error);
    }
    fcntl(socket.number, F_SETFL, flags);

    connected = true;  // even if the socket was closed meanwhile: IsConnected() tests both
    if (closed) {      // Close() may have come too early to end the new connection
      shutdown(socket.number, SHUT_RDWR);
      throw MakeFailure("cannot connect", EBADF);
    }
  }
};

TcpSocket::TcpSocket(bool isV6) : state(std::make_shared<State>(isV6 ? AF_INET6 : AF_INET)) {}
TcpSocket::~TcpSocket() { Close(); }

void TcpSocket::Connect(const IpAddress& address, int port, std::function<void(const SocketFailure*)> onCompleted) {
  std::thread([state = state, address, port, onCompleted = std::move(onCompleted)] {
    try {
      try {
        state->Connect(address, port);
      } catch (const SocketFailure& failure) {
        onCompleted(&failure);
        return;
      }
      onCompleted(nullptr);
    } catch (...) { ReportFailure("connect"); }
  }).detach();
}

bool TcpSocket::IsConnected() const { return state->connected && !state->closed; }

int TcpSocket::LocalPort() const {
  sockaddr_storage own{};
  socklen_t size = sizeof own;
  getsockname(state->socket.number, reinterpret_cast<sockaddr*>(&own), &size);
  const bool isV6 = own.ss_family == AF_INET6;
  return ntohs(isV6 ? reinterpret_cast<sockaddr_in6&>(own).sin6_port : reinterpret_cast<sockaddr_in&>(own).sin_port);
}

void TcpSocket::SetNoDelay(bool on) {
  const int value = on;
  setsockopt(state->socket.number, IPPROTO_TCP, TCP_NODELAY, &value, sizeof value);
}

void TcpSocket::SetAckTimeout(std::chrono::milliseconds time) {
  const auto value = unsigned(time.count());
  setsockopt(state->socket.number, IPPROTO_TCP, TCP_USER_TIMEOUT, &value, sizeof value);
}

void TcpSocket::SetReadTimeout(std::chrono::milliseconds time) {
  state->readTimeout = time.count();
  state->Wake();
}

std::size_t TcpSocket::Read(char* bytes, std::size_t size) {
  const std::shared_ptr<State> socketState = state;  // another thread may delete this TcpSocket meanwhile
  const Clock::time_point start = Clock::now();
  for (;;) {
    if (socketState->closed) throw MakeFailure("cannot read", EBADF);
    const ssize_t length = recv(socketState->socket.number, bytes, size, MSG_DONTWAIT);
    if (length > 0) return std::size_t(length);
    if (length == 0) {
      if (socketState->closed) continue;  // this side has closed the connection: throws above
      return 0;                           // the peer has closed it
    }
    if (errno != EAGAIN && errno != EINTR) throw MakeFailure("cannot read", errno);
    const Clock::time_point end = start + std::chrono::milliseconds(socketState->readTimeout);
    if (Clock::now() >= end) throw MakeFailure("cannot read", ETIMEDOUT);
    socketState->Wait(POLLIN, MillisecondsUntil(end));
  }
}

void TcpSocket::Write(std::string_view bytes) {
  const std::shared_ptr<State> socketState = state;  // another thread may delete this TcpSocket meanwhile
  while (!bytes.empty()) {
    if (socketState->closed) throw MakeFailure("cannot write", EBADF);
    const ssize_t length = send(socketState->socket.number, bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (length >= 0) {
      bytes.remove_prefix(std::size_t(length));
    } else if (errno != EINTR) {
      throw MakeFailure("cannot write", errno);
    }
  }
}

void TcpSocket::Close() {
  if (state->closed.exchange(true)) return;
  shutdown(state->socket.number, SHUT_RDWR);
  state->Wake();
}

void TcpSocket::Abort() {
  const linger dropUnsent{.l_onoff = 1, .l_linger = 0};  // with a wait of 0 s, unsent data are dropped
  setsockopt(state->socket.number, SOL_SOCKET, SO_LINGER, &dropUnsent, sizeof dropUnsent);
  Close();
}

static int NewUdpSocket() { return ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0); }

static sockaddr_in OwnAddress(int udpSocket) {
  sockaddr_in own{};
  socklen_t size = sizeof own;
  getsockname(udpSocket, reinterpret_cast<sockaddr*>(&own), &size);
  return own;
}

struct UdpSocket::State {
  Descriptor socket{NewUdpSocket()};
  sockaddr_in peer{};
  bool canSend = true;  // the last Send() has worked
  std::atomic<bool> closed = false;

  bool Connect(int udpSocket) const {
    return connect(udpSocket, reinterpret_cast<const sockaddr*>(&peer), sizeof peer) == 0;
  }
};

UdpSocket::UdpSocket(const std::string& host, int port) : state(new State) {
  CheckPort(port);
  const Addresses addresses = Lookup(host, std::to_string(port).c_str(), AI_NUMERICSERV);
  if (!addresses) throw SocketFailure(SocketProblem::NoHost, 0, "unknown host " + host);
  SocketFailure lastFailure(SocketProblem::SocketError, SocketFailure::noIPv4Address, "no IPv4 address: " + host);
  for (const addrinfo* next = addresses.get(); next; next = next->ai_next) {
    if (next->ai_family != AF_INET) continue;
    state->peer = *reinterpret_cast<const sockaddr_in*>(next->ai_addr);
    if (state->Connect(state->socket.number)) return;
    lastFailure = MakeFailure("cannot connect", errno);
  }
  throw lastFailure;
}
UdpSocket::~UdpSocket() = default;

void UdpSocket::Send(std::string_view packet) {
  if (state->closed) throw MakeFailure("cannot send", EBADF);
  state->canSend = send(state->socket.number, packet.data(), packet.size(), MSG_NOSIGNAL) >= 0;
  if (!state->canSend) throw MakeFailure("cannot send", errno);
}

bool UdpSocket::Receive(std::string& packet, std::chrono::milliseconds timeout) {
  pollfd descriptor{state->socket.number, POLLIN, 0};
  const int readyCount = state->closed ? 0 : poll(&descriptor, 1, MillisecondsUntil(Clock::now() + timeout));
  if (state->closed) throw MakeFailure("cannot receive", EBADF);
  if (readyCount <= 0) return false;
  char bytes[8192];
  const ssize_t length = recv(state->socket.number, bytes, sizeof bytes, MSG_DONTWAIT);
  if (state->closed) throw MakeFailure("cannot receive", EBADF);  // since the last test
  if (length < 0 && (errno == EAGAIN || errno == EINTR)) return false;
  if (length < 0) throw MakeFailure("cannot receive", errno);
  packet.assign(bytes, std::size_t(length));
  return true;
}

IpEndPoint UdpSocket::LocalEndPoint() const {
  const sockaddr_in own = OwnAddress(state->socket.number);
  char text[INET_ADDRSTRLEN] = "";
  inet_ntop(AF_INET, &own.sin_addr, text, sizeof text);
  return {{text}, ntohs(own.sin_port)};
}

void UdpSocket::FollowNetwork() {
  const Descriptor probe(NewUdpSocket());
  if (!state->Connect(probe.number)) return;  // there is no network
  sockaddr_in own = OwnAddress(state->socket.number);
  const bool hasSameAddress = OwnAddress(probe.number).sin_addr.s_addr == own.sin_addr.s_addr;
  // On Android, a Wi-Fi that comes back is another network, and old sockets can't use it, even with the same address.
  if (hasSameAddress && state->canSend) return;

  // Puts a new socket in the place of the old one. This closes the old one, so its port is free again.
  const Descriptor next(NewUdpSocket());
  dup3(next.number, state->socket.number, O_CLOEXEC);
  own.sin_addr.s_addr = INADDR_ANY;  // connect() chooses the address
  bind(state->socket.number, reinterpret_cast<const sockaddr*>(&own), sizeof own);
  state->Connect(state->socket.number);  // if this fails, the next call tries again
}

void UdpSocket::Close() {
  if (!state->closed.exchange(true)) shutdown(state->socket.number, SHUT_RDWR);
}
