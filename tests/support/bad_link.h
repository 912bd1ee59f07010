// A bad connection between the client and its lobby server: replies are late, or the link dies without a notice to
// either side. On a real device, the system closes a dead link after 10 s. Here, this class does it, by the game's
// clock:
//   BadLink link{server};
//   LobbyPlayer player{link.port, account, [this] { link.PollUntilIdle(); }};
//   link.delay = 20;  // s
//   link.Die();
#pragma once

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "app/lobby/lobby_server.h"
#include "net/lobby_codec.h"
#include "net/qv_network.h"
#include "platform/clock.h"
#include "platform/failure.h"

class BadLink {
 public:
  explicit BadLink(LobbyServer& server) : server(server), listener(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0)) {
    sockaddr_in own = LocalAddress(0);
    if (bind(listener, Address(own), sizeof own) != 0 || listen(listener, 64) != 0) throw Failure("no port");
    port = PortOf(listener, getsockname);
  }
  ~BadLink() { close(listener); }
  BadLink(const BadLink&) = delete;

  double delay = 0;  // s, for replies that the server sends from now on
  // Replies to heartbeats arrive at once, before delayed ones. So the client believes that the connection is fine.
  bool heartbeatsBypassDelay = false;
  int port;

  void Die() {  // from now on, nothing gets through the connections that exist. A new one works
    for (const auto& relay : relays) {
      if (!relay->diedAt) relay->diedAt = Now();
    }
  }

  // Waits until all messages that are due have arrived, and the client and the server have handled them. Call it in
  // place of server.PollUntilIdle(). Like that function, it gives up after 5 s: if a connection ends, some bytes never
  // arrive.
  void PollUntilIdle() {
    using std::chrono::steady_clock;
    const auto end = steady_clock::now() + std::chrono::seconds(5);
    for (Poll(); !IsIdle() && steady_clock::now() < end; Poll()) std::this_thread::yield();
  }

 private:
  static constexpr int64_t second = 1'000'000'000;
  static int64_t Now() { return Clock::Get().MonotonicNs(); }
  static sockaddr_in LocalAddress(int port) {
    return {.sin_family = AF_INET, .sin_port = htons(uint16_t(port)), .sin_addr = {htonl(INADDR_LOOPBACK)}};
  }
  static sockaddr* Address(sockaddr_in& address) { return reinterpret_cast<sockaddr*>(&address); }
  // name: getsockname for the own port, getpeername for that of the other side.
  static int PortOf(int socket, int (*name)(int, sockaddr*, socklen_t*)) {
    sockaddr_in address{};
    socklen_t size = sizeof address;
    name(socket, Address(address), &size);
    return ntohs(address.sin_port);
  }

  // A connection of the client, and the one to the server that belongs to it.
  struct Relay {
    explicit Relay(int client, int server) : client(client), server(server), port(PortOf(client, getpeername)) {
      const int yes = 1;  // otherwise a second message waits up to 40 ms for the acknowledgement of the first
      for (const int socket : {client, server}) setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
    }
    ~Relay() {
      // A dead link ends with an error for the client, not with a normal close.
      const linger atOnce{.l_onoff = 1, .l_linger = 0};
      if (diedAt) setsockopt(client, SOL_SOCKET, SO_LINGER, &atOnce, sizeof atOnce);
      close(client), close(server);
    }
    const int client, server;       // the two sockets
    const int port;                 // the client's
    std::optional<int64_t> diedAt;  // ns; nothing: the link works
    struct Reply {
      int64_t dueNs;
      std::string message;
    };
    std::string received;       // from the server; the last message may be incomplete
    std::deque<Reply> replies;  // that wait until they are due
    // Bytes so far. If both sides have counted the same, nothing is on its way (IsIdle).
    int64_t fromClient = 0, toClient = 0, fromServer = 0, toServer = 0;
    // One of the sides has closed its connection. Then the other one ends, too, and replies that are delayed get lost.
    bool hasEnded = false;
  };

  void Poll() {
    for (int client; (client = accept(listener, nullptr, nullptr)) >= 0;) {
      const int toServer = socket(AF_INET, SOCK_STREAM, 0);
      sockaddr_in target = LocalAddress(server.port);
      const bool isConnected = connect(toServer, Address(target), sizeof target) == 0;
      relays.push_back(std::make_unique<Relay>(client, toServer));
      relays.back()->hasEnded = !isConnected;
    }
    for (const auto& relay : relays) ForwardRequests(*relay);
    server.Poll();  // replies to them
    for (const auto& relay : relays) ForwardReplies(*relay);
    std::erase_if(relays, [](const auto& relay) {
      const bool isLongDead = relay->diedAt && Now() - *relay->diedAt > 10 * second;
      return relay->hasEnded || isLongDead;
    });
  }

  // Calls `handle` with all bytes that have arrived. count: the bytes from this socket so far.
  template <class Handle>
  static void Receive(Relay& relay, int from, int64_t& count, Handle handle) {
    char bytes[65536];
    ssize_t size;
    while ((size = recv(from, bytes, sizeof bytes, MSG_DONTWAIT)) > 0) {
      count += size;
      handle(std::string_view(bytes, std::size_t(size)));
    }
    if (size == 0 || errno != EAGAIN) relay.hasEnded = !relay.diedAt;  // a dead link doesn't tell the other side
  }
  // Blocks until the system has taken all bytes. It takes fewer only if the connection has ended.
  static void Send(int to, std::string_view bytes, int64_t& count) {
    if (send(to, bytes.data(), bytes.size(), MSG_NOSIGNAL) == ssize_t(bytes.size())) count += int64_t(bytes.size());
  }

  static void ForwardRequests(Relay& relay) {
    Receive(relay, relay.client, relay.fromClient, [&](std::string_view bytes) {
      if (!relay.diedAt) Send(relay.server, bytes, relay.toServer);
    });
  }

  void ForwardReplies(Relay& relay) {
    Receive(relay, relay.server, relay.fromServer, [&](std::string_view bytes) { relay.received += bytes; });

    // Takes whole messages out of the bytes. Each begins with its length in 4 bytes, which count, too.
    for (std::size_t length; relay.received.size() >= 4; relay.received.erase(0, length)) {
      length = 0;
      for (int i = 0; i < 4; ++i) length = length << 8 | uint8_t(relay.received[std::size_t(i)]);
      if (relay.received.size() < length) break;
      const std::string message = relay.received.substr(0, length);
      const bool isHeartbeat = MsgDecoder::IdOf(message.substr(4)) == E_MSG_ID::E_MSG_ID_HELLO;
      const int64_t lastDueNs = relay.replies.empty() ? 0 : relay.replies.back().dueNs;
      if (isHeartbeat && heartbeatsBypassDelay)
        relay.replies.push_front({0, message});
      else  // the replies keep their order, also after `delay` was shortened
        relay.replies.push_back({std::max(Now() + int64_t(delay * second), lastDueNs), message});
    }

    for (; !relay.replies.empty() && relay.replies.front().dueNs <= Now(); relay.replies.pop_front()) {
      if (!relay.diedAt) Send(relay.client, relay.replies.front().message, relay.toClient);
    }
  }

  bool IsIdle() const {
    const QVNetwork* const network = QVNetwork::Instance();
    const Ref connection = network ? network->Connection() : nullptr;
    if (!connection || connection->Port != port) return true;
    const auto found =
        std::ranges::find(relays, connection->LocalPort(), [](const auto& relay) { return relay->port; });
    constexpr int64_t unknown = -1;  // the connection was not accepted yet, or is closed
    if (found == relays.end()) return connection->IsIdle(unknown, unknown);
    const Relay& relay = **found;
    const int portAtServer = PortOf(relay.server, getsockname);
    return connection->IsIdle(relay.fromClient, relay.toClient) &&
           (relay.diedAt || server.IsIdle(portAtServer, relay.toServer, relay.fromServer));
  }

  LobbyServer& server;
  const int listener;
  std::vector<std::unique_ptr<Relay>> relays;
};
