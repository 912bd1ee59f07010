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

constexpr int noIPv4 = 10057;

SocketFailure FailureOf(const std::string& what, int code) {
  const SocketProblem problem = code == EACCES || code == EPERM                       ? SocketProblem::NoPermission
                                : code == EBADF || code == EPIPE || code == ESHUTDOWN ? SocketProblem::AlreadyClosed
                                                                                      : SocketProblem::SocketError;
  return {problem, code, what + ": " + std::generic_category().message(code)};
}

void CheckPort(int port) {
  if (port < 1 || port > 65535) throw SocketFailure(SocketProblem::BadPort, EINVAL, "bad port " + std::to_string(port));
}

using Addresses = std::unique_ptr<addrinfo, decltype(&freeaddrinfo)>;

// Null: unknown host.
Addresses Lookup(const std::string& host, const char* port = nullptr, int flags = 0) {
  addrinfo hints{}, *found = nullptr;
  hints.ai_flags = flags;
  hints.ai_socktype = SOCK_STREAM;
  if (getaddrinfo(host.c_str(), port, &hints, &found) != 0) found = nullptr;
  return {found, freeaddrinfo};
}

// A file descriptor. It is closed when no thread uses it any more. If it were closed earlier, the system could give its
// number to another socket, and a thread that still waits would read from that one.
struct Descriptor {
  explicit Descriptor(int number) : number(number) {
    if (number < 0) throw FailureOf("no socket", errno);
  }
  ~Descriptor() { close(number); }
  Descriptor(const Descriptor&) = delete;
  Descriptor& operator=(const Descriptor&) = delete;
  const int number;
};

int MillisecondsUntil(Clock::time_point end) {
  const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
  return int(std::clamp<int64_t>(left, 0, 1'000'000));
}

}  // namespace

bool IsNumericHost(const std::string& host) { return bool(Lookup(host, nullptr, AI_NUMERICHOST)); }

std::vector<IpAddress> ResolveHost(const std::string& host) {
  const Addresses found = Lookup(host);
  std::vector<IpAddress> addresses;
  for (const addrinfo* one = found.get(); one; one = one->ai_next) {
    char text[NI_MAXHOST];
    if (getnameinfo(one->ai_addr, one->ai_addrlen, text, sizeof text, nullptr, 0, NI_NUMERICHOST) == 0) {
      addresses.push_back({text, one->ai_family == AF_INET6});
    }
  }
  return addresses;
}

struct TcpSocket::State {  // shared with threads that connect or wait
  explicit State(int family)
      : socket(::socket(family, SOCK_STREAM | SOCK_CLOEXEC, 0)), changed(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {}

  Descriptor socket;
  Descriptor changed;  // wakes the thread that waits in Connect or Read
  std::atomic<bool> connected = false, closed = false;
  std::atomic<int64_t> readTimeout = 90'000;  // ms

  void Wake() { eventfd_write(changed.number, 1); }

  void Connect(const IpAddress& address, int port) {
    CheckPort(port);
    const Addresses target = Lookup(address.text, std::to_string(port).c_str(), AI_NUMERICHOST | AI_NUMERICSERV);
    if (!target) throw SocketFailure(SocketProblem::NoHost, 0, "no address: " + address.text);
    if (closed) throw FailureOf("cannot connect", EBADF);
    // Non-blocking, so that Close() can end the attempt.
    const int flags = fcntl(socket.number, F_GETFL);
    fcntl(socket.number, F_SETFL, flags | O_NONBLOCK);
    if (connect(socket.number, target->ai_addr, target->ai_addrlen) != 0) {
      if (errno != EINPROGRESS) throw FailureOf("cannot connect", errno);
      pollfd waits[] = {{socket.number, POLLOUT, 0}, {changed.number, POLLIN, 0}};
      while (!closed && !waits[0].revents) {
        poll(waits, 2, -1);
        eventfd_t count;
        eventfd_read(changed.number, &count);
      }
      int error = 0;
      socklen_t size = sizeof error;
      getsockopt(socket.number, SOL_SOCKET, SO_ERROR, &error, &size);
      if (error != 0 && !closed) throw FailureOf("cannot connect", error);
    }
    fcntl(socket.number, F_SETFL, flags);
    connected = true;  // also if it was closed meanwhile: IsConnected() tests that, too
    if (closed) {      // Close() came too early to end the new connection
      shutdown(socket.number, SHUT_RDWR);
      throw FailureOf("cannot connect", EBADF);
    }
  }
};

TcpSocket::TcpSocket(bool isV6) : state(std::make_shared<State>(isV6 ? AF_INET6 : AF_INET)) {}
TcpSocket::~TcpSocket() { Close(); }

void TcpSocket::Connect(const IpAddress& address, int port, std::function<void(const SocketFailure*)> completed) {
  std::thread([state = state, address, port, completed = std::move(completed)] {
    try {
      try {
        state->Connect(address, port);
      } catch (const SocketFailure& failure) {
        completed(&failure);
        return;
      }
      completed(nullptr);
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
  const std::shared_ptr<State> held = state;  // this object may be deleted meanwhile
  const Clock::time_point start = Clock::now();
  for (;;) {
    if (held->closed) throw FailureOf("cannot read", EBADF);
    const ssize_t length = recv(held->socket.number, bytes, size, MSG_DONTWAIT);
    if (length > 0 || (length == 0 && !held->closed)) return std::size_t(length);
    if (length == 0) continue;  // closed by this side, not by the peer: throws above
    if (errno != EAGAIN && errno != EINTR) throw FailureOf("cannot read", errno);
    const Clock::time_point end = start + std::chrono::milliseconds(held->readTimeout);
    if (Clock::now() >= end) throw FailureOf("cannot read", ETIMEDOUT);
    pollfd waits[] = {{held->socket.number, POLLIN, 0}, {held->changed.number, POLLIN, 0}};
    poll(waits, 2, MillisecondsUntil(end));
    eventfd_t count;
    eventfd_read(held->changed.number, &count);
  }
}

void TcpSocket::Write(std::string_view bytes) {
  const std::shared_ptr<State> held = state;
  while (!bytes.empty()) {
    if (held->closed) throw FailureOf("cannot write", EBADF);
    const ssize_t length = send(held->socket.number, bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (length >= 0) {
      bytes.remove_prefix(std::size_t(length));
    } else if (errno != EINTR) {
      throw FailureOf("cannot write", errno);
    }
  }
}

void TcpSocket::Close() {
  if (state->closed.exchange(true)) return;
  shutdown(state->socket.number, SHUT_RDWR);
  state->Wake();
}

void TcpSocket::Abort() {
  const linger dropUnsent{.l_onoff = 1, .l_linger = 0};
  setsockopt(state->socket.number, SOL_SOCKET, SO_LINGER, &dropUnsent, sizeof dropUnsent);
  Close();
}

struct UdpSocket::State {
  Descriptor socket{::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0)};
  std::atomic<bool> closed = false;
};

UdpSocket::UdpSocket(const std::string& host, int port) : state(new State) {
  CheckPort(port);
  const Addresses found = Lookup(host, std::to_string(port).c_str(), AI_NUMERICSERV);
  if (!found) throw SocketFailure(SocketProblem::NoHost, 0, "unknown host " + host);
  SocketFailure last(SocketProblem::SocketError, noIPv4, "no IPv4 address: " + host);
  for (const addrinfo* one = found.get(); one; one = one->ai_next) {
    if (one->ai_family != AF_INET) continue;
    if (connect(state->socket.number, one->ai_addr, one->ai_addrlen) == 0) return;
    last = FailureOf("cannot connect", errno);
  }
  throw last;
}
UdpSocket::~UdpSocket() = default;

void UdpSocket::Send(std::string_view packet) {
  if (state->closed) throw FailureOf("cannot send", EBADF);
  if (send(state->socket.number, packet.data(), packet.size(), MSG_NOSIGNAL) < 0) throw FailureOf("cannot send", errno);
}

bool UdpSocket::Receive(std::string& packet, std::chrono::milliseconds wait) {
  pollfd waits{state->socket.number, POLLIN, 0};
  const int ready = state->closed ? 0 : poll(&waits, 1, MillisecondsUntil(Clock::now() + wait));
  if (state->closed) throw FailureOf("cannot receive", EBADF);
  if (ready <= 0) return false;
  char bytes[8192];
  const ssize_t length = recv(state->socket.number, bytes, sizeof bytes, MSG_DONTWAIT);
  if (state->closed) throw FailureOf("cannot receive", EBADF);
  if (length < 0 && (errno == EAGAIN || errno == EINTR)) return false;
  if (length < 0) throw FailureOf("cannot receive", errno);
  packet.assign(bytes, std::size_t(length));
  return true;
}

IpEndPoint UdpSocket::LocalEndPoint() const {
  sockaddr_in own{};
  socklen_t size = sizeof own;
  char text[INET_ADDRSTRLEN] = "";
  getsockname(state->socket.number, reinterpret_cast<sockaddr*>(&own), &size);
  inet_ntop(AF_INET, &own.sin_addr, text, sizeof text);
  return {{text}, ntohs(own.sin_port)};
}

void UdpSocket::Close() {
  if (!state->closed.exchange(true)) shutdown(state->socket.number, SHUT_RDWR);
}
