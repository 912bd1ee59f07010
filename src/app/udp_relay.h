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

class UdpRelay {
 public:
  struct Conditions {
    double lossRate = 0;                   // the share of lost datagrams, 0 to 1
    double silenceChance = 0;              // the chance that a datagram begins a second of silence
    int minDelayMs = 20, maxDelayMs = 40;  // ms: the delay
    // true: each datagram has a random delay, and may overtake others. false: the delay swings with a period of 1.3 s.
    bool allowsReordering = false;
  };
  UdpRelay(int server, Conditions way) : conditions(way) {  // server: its port
    sockaddr_in own = LocalAddress(0);
    socklen_t size = sizeof own;
    if (bind(clientSocket, Address(own), size) != 0 || getsockname(clientSocket, Address(own), &size) != 0)
      throw Failure("no port");
    port = ntohs(own.sin_port);
    sockaddr_in target = LocalAddress(server);
    if (connect(serverSocket, Address(target), sizeof target) != 0) throw Failure("no server");
  }
  ~UdpRelay() { close(clientSocket), close(serverSocket); }
  UdpRelay(const UdpRelay&) = delete;

  // Receives datagrams, and passes on those that are due. now: ns of the clock.
  void Poll(int64_t now) {
    Receive(clientSocket, now);
    Receive(serverSocket, now);
    while (!inTransit.empty() && inTransit.begin()->first <= now) {
      const auto& [toServer, bytes] = inTransit.begin()->second;
      if (toServer)
        send(serverSocket, bytes.data(), bytes.size(), 0);
      else
        sendto(clientSocket, bytes.data(), bytes.size(), 0, Address(client), sizeof client);
      inTransit.erase(inTransit.begin());
    }
  }
  int port = 0;                // for the client, in place of the server's
  int64_t silentUntilNs = 0;   // ns of the clock
  int64_t bytesOnTheWire = 0;  // both ways, with the headers

 private:
  static sockaddr_in LocalAddress(int port) {
    return {.sin_family = AF_INET, .sin_port = htons(uint16_t(port)), .sin_addr = {htonl(INADDR_LOOPBACK)}};
  }
  static sockaddr* Address(sockaddr_in& address) { return reinterpret_cast<sockaddr*>(&address); }

  void Receive(int from, int64_t now) {
    char bytes[9000];
    sockaddr_in sender{};
    socklen_t size = sizeof sender;
    for (ssize_t n; (n = recvfrom(from, bytes, sizeof bytes, MSG_DONTWAIT, Address(sender), &size)) >= 0;) {
      if (from == clientSocket) client = sender;
      bytesOnTheWire += n + 28;  // IP's header has 20 bytes, and UDP's 8
      if (now < silentUntilNs) continue;
      if (conditions.silenceChance > 0 && RandomShare() < conditions.silenceChance) silentUntilNs = now + 1'000'000'000;
      // 1 % of the datagrams that aren't lost arrive twice.
      for (int copies = RandomShare() < conditions.lossRate ? 0 : RandomShare() < 0.01 ? 2 : 1; copies > 0; --copies) {
        // 0: the shortest delay; 1: the longest. The sine swings between them, and 2e8 ns make its period 1.3 s.
        const double part = conditions.allowsReordering ? RandomShare() : (1 + std::sin(double(now) / 2e8)) / 2;
        inTransit.emplace(
            now + int64_t((conditions.minDelayMs + part * (conditions.maxDelayMs - conditions.minDelayMs)) * 1e6),
            std::pair(from == clientSocket, std::string(bytes, std::size_t(n))));
      }
    }
  }
  double RandomShare() { return double(random()) / double(std::mt19937::max()); }

  const Conditions conditions;
  std::mt19937 random{1};
  // The sockets to the client and to the server.
  const int clientSocket = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0),
            serverSocket = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  sockaddr_in client{};
  std::multimap<int64_t, std::pair<bool, std::string>> inTransit;  // by the time of arrival; true: to the server
};
