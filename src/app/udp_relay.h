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
  UdpRelay(int serverPort, Conditions conditions) : conditions(conditions) {
    constexpr int anyPort = 0;
    sockaddr_in own = LocalAddress(anyPort);
    socklen_t size = sizeof own;
    if (bind(clientSocket, Address(own), size) != 0 || getsockname(clientSocket, Address(own), &size) != 0)
      throw Failure("no port");
    port = ntohs(own.sin_port);
    sockaddr_in server = LocalAddress(serverPort);
    if (connect(serverSocket, Address(server), sizeof server) != 0) throw Failure("no server");
  }
  ~UdpRelay() { close(clientSocket), close(serverSocket); }
  UdpRelay(const UdpRelay&) = delete;

  // Receives datagrams, and passes on those that are due. nowNs: of the clock.
  void Poll(int64_t nowNs) {
    Receive(clientSocket, nowNs);
    Receive(serverSocket, nowNs);
    while (!inTransit.empty() && inTransit.begin()->first <= nowNs) {
      const auto& [toServer, bytes] = inTransit.begin()->second;
      if (toServer)
        send(serverSocket, bytes.data(), bytes.size(), 0);
      else
        sendto(clientSocket, bytes.data(), bytes.size(), 0, Address(client), sizeof client);
      inTransit.erase(inTransit.begin());
    }
  }
  int port = 0;                // for the client, in place of the server's
  int64_t silentUntilNs = 0;   // of the clock: until then, all datagrams are lost
  int64_t bytesOnTheWire = 0;  // both ways, with the headers

 private:
  static sockaddr_in LocalAddress(int port) {
    return {.sin_family = AF_INET, .sin_port = htons(uint16_t(port)), .sin_addr = {htonl(INADDR_LOOPBACK)}};
  }
  static sockaddr* Address(sockaddr_in& address) { return reinterpret_cast<sockaddr*>(&address); }

  void Receive(int from, int64_t nowNs) {
    constexpr int headerBytes = 28;  // 20 of IP, and 8 of UDP
    constexpr int64_t second = 1'000'000'000;
    char bytes[9000];
    sockaddr_in sender{};
    socklen_t senderSize = sizeof sender;
    for (ssize_t size; (size = recvfrom(from, bytes, sizeof bytes, MSG_DONTWAIT, Address(sender), &senderSize)) >= 0;) {
      if (from == clientSocket) client = sender;
      bytesOnTheWire += size + headerBytes;
      if (nowNs < silentUntilNs) continue;
      if (conditions.silenceChance > 0 && RandomShare() < conditions.silenceChance) silentUntilNs = nowNs + second;
      if (RandomShare() < conditions.lossRate) continue;
      const bool arrivesTwice = RandomShare() < 0.01;
      for (int copies = arrivesTwice ? 2 : 1; copies > 0; --copies) {
        inTransit.emplace(nowNs + DelayNs(nowNs),
                          std::pair(from == clientSocket, std::string(bytes, std::size_t(size))));
      }
    }
  }
  int64_t DelayNs(int64_t nowNs) {
    constexpr double nsPerMs = 1e6;
    constexpr double swingNs = 2e8;  // a sine with a period of 2 pi * 0.2 s = 1.3 s
    // 0: the shortest delay; 1: the longest.
    const double share = conditions.allowsReordering ? RandomShare() : (1 + std::sin(double(nowNs) / swingNs)) / 2;
    return int64_t((conditions.minDelayMs + share * (conditions.maxDelayMs - conditions.minDelayMs)) * nsPerMs);
  }
  double RandomShare() { return double(random()) / double(std::mt19937::max()); }

  const Conditions conditions;
  std::mt19937 random{1};
  // The sockets to the client and to the server.
  const int clientSocket = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0),
            serverSocket = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  sockaddr_in client{};
  // Datagrams by the time of their arrival: ns of the clock. true: to the server; false: to the client.
  std::multimap<int64_t, std::pair<bool, std::string>> inTransit;
};
