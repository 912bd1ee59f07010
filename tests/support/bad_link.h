// Stands between the client and its lobby server: it keeps answers back, and dies without a word. The system ends the
// client's side of a dead link after 10 s; here that is its work, by the game's clock:
//   BadLink link{server};
//   LobbyPlayer player{link.port, 0, [this] { link.Settle(); }};
//   link.delay = 20;  // s
//   link.Die();
#pragma once

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <deque>
#include <memory>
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
    sockaddr_in own = Local(0);
    if (bind(listener, Address(own), sizeof own) != 0 || listen(listener, 64) != 0) throw Failure("no port");
    port = PortOf(listener, getsockname);
  }
  ~BadLink() { close(listener); }
  BadLink(const BadLink&) = delete;

  double delay = 0;             // s, of the answers to come
  bool hellosOvertake = false;  // all other answers
  int port;

  void Die() {
    for (const auto& way : ways) way->died = way->died ? way->died : Now();
  }

  // Until all has arrived that is to arrive now, and nobody is at work on more: in place of the server's own.
  void Settle() {
    using std::chrono::steady_clock;
    const auto end = steady_clock::now() + std::chrono::seconds(5);
    for (Step(); !HasSettled() && steady_clock::now() < end; Step()) std::this_thread::yield();
  }

 private:
  static constexpr int64_t second = 1'000'000'000;
  static int64_t Now() { return std::max<int64_t>(Clock::Get().Monotonic(), 1); }
  static sockaddr_in Local(int port) {
    return {.sin_family = AF_INET, .sin_port = htons(uint16_t(port)), .sin_addr = {htonl(INADDR_LOOPBACK)}};
  }
  static sockaddr* Address(sockaddr_in& address) { return reinterpret_cast<sockaddr*>(&address); }
  static int PortOf(int socket, int (*name)(int, sockaddr*, socklen_t*)) {
    sockaddr_in address{};
    socklen_t size = sizeof address;
    name(socket, Address(address), &size);
    return ntohs(address.sin_port);
  }

  struct Way {  // of one connection
    explicit Way(int client, int server) : client(client), server(server), port(PortOf(client, getpeername)) {}
    ~Way() {
      const linger atOnce{.l_onoff = 1, .l_linger = 0};
      if (died) setsockopt(client, SOL_SOCKET, SO_LINGER, &atOnce, sizeof atOnce);
      close(client), close(server);
    }
    const int client, server, port;
    int64_t died = 0;
    struct Answer {
      int64_t due;
      std::string frame;
    };
    std::string stream;
    std::deque<Answer> answers;
    int64_t fromClient = 0, toClient = 0, fromServer = 0, toServer = 0;  // bytes
    bool hasEnded = false;
  };

  void Step() {
    for (int client; (client = accept(listener, nullptr, nullptr)) >= 0;) {
      const int there = socket(AF_INET, SOCK_STREAM, 0);
      sockaddr_in target = Local(server.port);
      const bool isThere = connect(there, Address(target), sizeof target) == 0;
      ways.push_back(std::make_unique<Way>(client, there));
      ways.back()->hasEnded = !isThere;
    }
    for (const auto& way : ways) Forward(*way);
    server.Poll();
    for (const auto& way : ways) Return(*way);
    std::erase_if(ways,
                  [](const auto& way) { return way->hasEnded || (way->died && Now() - way->died > 10 * second); });
  }

  template <class Take>
  static void Receive(Way& way, int from, int64_t& count, Take take) {
    char bytes[65536];
    ssize_t size;
    while ((size = recv(from, bytes, sizeof bytes, MSG_DONTWAIT)) > 0) {
      count += size;
      take(std::string_view(bytes, std::size_t(size)));
    }
    if (size == 0 || errno != EAGAIN) way.hasEnded = !way.died;  // a dead link tells nobody
  }
  static void Send(int to, std::string_view bytes, int64_t& count) {
    if (send(to, bytes.data(), bytes.size(), MSG_NOSIGNAL) == ssize_t(bytes.size())) count += int64_t(bytes.size());
  }

  static void Forward(Way& way) {
    Receive(way, way.client, way.fromClient, [&](std::string_view bytes) {
      if (!way.died) Send(way.server, bytes, way.toServer);
    });
  }

  void Return(Way& way) {
    Receive(way, way.server, way.fromServer, [&](std::string_view bytes) { way.stream += bytes; });
    for (std::size_t length; way.stream.size() >= 4; way.stream.erase(0, length)) {
      length = 0;
      for (int i = 0; i < 4; ++i) length = length << 8 | uint8_t(way.stream[std::size_t(i)]);
      if (way.stream.size() < length) break;
      const std::string frame = way.stream.substr(0, length);
      const int64_t due = Now() + int64_t(delay * second);
      if (hellosOvertake && MsgDecoder::IdOf(frame.substr(4)) == E_MSG_ID::E_MSG_ID_HELLO)
        way.answers.push_front({0, frame});
      else
        way.answers.push_back({std::max(due, way.answers.empty() ? 0 : way.answers.back().due), frame});
    }
    for (; !way.answers.empty() && way.answers.front().due <= Now(); way.answers.pop_front()) {
      if (!way.died) Send(way.client, way.answers.front().frame, way.toClient);
    }
  }

  bool HasSettled() const {
    const QVNetwork* const network = QVNetwork::Instance();
    const Ref connection = network ? network->Connection() : nullptr;
    if (!connection || connection->Port != port) return true;
    const auto way = std::ranges::find(ways, connection->OwnPort(), [](const auto& one) { return one->port; });
    if (way == ways.end()) return connection->HasSettled(-1, -1);
    const Way& one = **way;
    return connection->HasSettled(one.fromClient, one.toClient) &&
           (one.died || server.HasArrived(PortOf(one.server, getsockname), one.toServer, one.fromServer));
  }

  LobbyServer& server;
  const int listener;
  std::vector<std::unique_ptr<Way>> ways;
};
