// Imitates a player's bad network, between a client and a UDP server on this machine. It loses datagrams, doubles one
// in a hundred, delays each, and sometimes lets nothing pass for a second. Each run has the same random numbers.
#pragma once

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cmath>
#include <map>
#include <random>
#include <string>
#include <utility>

#include "platform/failure.h"

class Relay {
 public:
  struct Way {
    double lost = 0;                  // the share of lost datagrams, 0 to 1
    double silences = 0;              // the chance that a datagram begins a second of silence
    int shortest = 20, longest = 40;  // ms: the delay
    // true: each datagram has a random delay, and may overtake others. false: the delay swings with a period of 1.3 s.
    bool overtaking = false;
  };
  Relay(int server, Way way) : way(way) {  // server: its port
    sockaddr_in own = Local(0);
    socklen_t size = sizeof own;
    if (bind(front, Address(own), size) != 0 || getsockname(front, Address(own), &size) != 0) throw Failure("no port");
    port = ntohs(own.sin_port);
    sockaddr_in target = Local(server);
    if (connect(back, Address(target), sizeof target) != 0) throw Failure("no server");
  }
  ~Relay() { close(front), close(back); }
  Relay(const Relay&) = delete;

  // Receives datagrams, and passes on those that are due. now: ns of the clock.
  void Step(int64_t now) {
    Take(front, now);
    Take(back, now);
    while (!onTheWay.empty() && onTheWay.begin()->first <= now) {
      const auto& [toServer, bytes] = onTheWay.begin()->second;
      if (toServer)
        send(back, bytes.data(), bytes.size(), 0);
      else
        sendto(front, bytes.data(), bytes.size(), 0, Address(client), sizeof client);
      onTheWay.erase(onTheWay.begin());
    }
  }
  int port = 0;                // for the client, in place of the server's
  int64_t silentUntil = 0;     // ns of the clock
  int64_t bytesOnTheWire = 0;  // both ways, with the headers

 private:
  static sockaddr_in Local(int port) {
    return {.sin_family = AF_INET, .sin_port = htons(uint16_t(port)), .sin_addr = {htonl(INADDR_LOOPBACK)}};
  }
  static sockaddr* Address(sockaddr_in& address) { return reinterpret_cast<sockaddr*>(&address); }

  void Take(int from, int64_t now) {
    char bytes[9000];
    sockaddr_in sender{};
    socklen_t size = sizeof sender;
    for (ssize_t n; (n = recvfrom(from, bytes, sizeof bytes, MSG_DONTWAIT, Address(sender), &size)) >= 0;) {
      if (from == front) client = sender;
      bytesOnTheWire += n + 28;  // IP's header has 20 bytes, and UDP's 8
      if (now < silentUntil) continue;
      if (way.silences > 0 && Draw() < way.silences) silentUntil = now + 1'000'000'000;
      // 1 % of the datagrams that aren't lost arrive twice.
      for (int copies = Draw() < way.lost ? 0 : Draw() < 0.01 ? 2 : 1; copies > 0; --copies) {
        // 0: the shortest delay; 1: the longest. The sine swings between them, and 2e8 ns make its period 1.3 s.
        const double part = way.overtaking ? Draw() : (1 + std::sin(double(now) / 2e8)) / 2;
        onTheWay.emplace(now + int64_t((way.shortest + part * (way.longest - way.shortest)) * 1e6),
                         std::pair(from == front, std::string(bytes, std::size_t(n))));
      }
    }
  }
  double Draw() { return double(random()) / double(std::mt19937::max()); }

  const Way way;
  std::mt19937 random{1};
  // The sockets to the client and to the server.
  const int front = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0), back = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  sockaddr_in client{};
  std::multimap<int64_t, std::pair<bool, std::string>> onTheWay;  // by the time of arrival; true: to the server
};
