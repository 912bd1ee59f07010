// A battle server on this machine, without a thread: the test polls it. It does by the letter what the real one does
// for the channel, and keeps what it was told. Between its socket and its rules lies a link that loses, doubles and
// holds back datagrams in both directions.
#pragma once

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <deque>
#include <functional>
#include <map>
#include <random>
#include <string>
#include <vector>

#include "platform/clock.h"
#include "platform/failure.h"
#include "proto/messages.h"

// Plays the server side of a datagram protocol for tests, behind a link that can drop, double or
// delay what passes. A test calls Poll, which drains the socket, runs each datagram through the
// link into the handler, and then repeats greetings and unacknowledged data that are overdue.
// Sending goes through the same link on its way out. Clients are kept by port, with the numbers
// expected and given, the data still waiting for an acknowledgement, and the messages that came in
// order. Nothing arrives or is repeated between two calls of Poll, so a test has to keep calling
// it.
class Link {
 public:
  enum Fate { Pass, Drop, Twice, Late };  // late: after the next three
  Link() : Link([](bool, std::string_view) { return Pass; }) {}
  explicit Link(std::function<Fate(bool toServer, std::string_view datagram)> script) : script(std::move(script)) {}
  // The draw is split into bands of percentEach. With 10, draws 0 to 9 drop, 10 to 19 double, 20
  // to 29 delay, and 30 to 99 pass. From 34 on, nothing simply passes. The same seed gives the
  // same fates for the same order of datagrams.
  Link(uint32_t seed, int percentEach)
      : Link([random = std::mt19937(seed), percentEach](bool, std::string_view) mutable {
          const int draw = int(random() % 100);
          return draw < percentEach ? Drop : draw < 2 * percentEach ? Twice : draw < 3 * percentEach ? Late : Pass;
        }) {}

  // What comes out when this goes in, on the way from or to that port.
  std::vector<std::string> Through(int port, bool toServer, const std::string& datagram) {
    std::vector<std::string> out;
    const Fate fate = script(toServer, datagram);
    if (fate == Pass || fate == Twice) out.push_back(datagram);
    if (fate == Twice) out.push_back(datagram);
    auto& waiting = late[{port, toServer}];
    // Later traffic of the same port and direction counts down, even when that traffic is itself
    // dropped. Without further traffic, a held datagram stays held.
    for (auto& [left, held] : waiting) --left;
    // Looking at the front is enough: entries join at the back with the same count of 3, so the
    // oldest has the lowest.
    while (!waiting.empty() && waiting.front().first <= 0) {
      out.push_back(waiting.front().second);
      waiting.pop_front();
    }
    // Queued after the countdown, so that a datagram does not count itself. It comes out behind
    // the third one that follows.
    if (fate == Late) waiting.push_back({3, datagram});
    return out;
  }

 private:
  std::function<Fate(bool, std::string_view)> script;
  // Keyed by port and direction, so that one client's traffic does not release what is held for
  // another.
  std::map<std::pair<int, bool>, std::deque<std::pair<int, std::string>>> late;
};

class TestBattleServer {
 public:
  struct Message {
    E_MSG_ID id;
    std::string record;
    bool operator==(const Message&) const = default;
  };
  struct Peer {  // a client, known by its port
    sockaddr_in address;
    int32_t id;  // its own number
    uint16_t check;
    // The number expected next from the client. Everything below it has come, in order.
    uint64_t next;  // of its data
    // The time written in the greeting that created this peer, used to recognise older greetings.
    uint64_t came = 0;
    uint64_t last = 0;  // of ours
    bool ready = false, gone = false;
    // When the last greeting was sent, on the monotonic clock. Poll measures the next repeat from
    // here.
    int64_t greeted = 0;
    struct Sent {
      std::string datagram;
      int64_t time;
    };
    // Sorted by our data number, so that one acknowledgement can clear a whole range from the
    // beginning.
    std::map<uint64_t, Sent> waiting;  // for an acknowledgement
    std::vector<Message> received;
  };

  // Port 0 lets the system choose a free one, which Port() then tells. A fixed port that is in use
  // makes the constructor throw.
  explicit TestBattleServer(Link link = {}, int port = 0) : link(std::move(link)) {
    sockaddr_in own{.sin_family = AF_INET, .sin_port = htons(uint16_t(port)), .sin_addr = {htonl(INADDR_LOOPBACK)}};
    if (bind(socket, reinterpret_cast<sockaddr*>(&own), sizeof own) != 0) throw Failure("the port is taken");
  }
  ~TestBattleServer() { close(socket); }
  // A copy would close the same descriptor a second time.
  TestBattleServer(const TestBattleServer&) = delete;

  int Port() const {
    sockaddr_in own{};
    socklen_t size = sizeof own;
    getsockname(socket, reinterpret_cast<sockaddr*>(&own), &size);
    return ntohs(own.sin_port);
  }
  // The key is the port as it stands in the address, in network byte order. Port() returns host
  // order, so the two can't be compared directly.
  std::map<int, Peer> peers;
  // Throws std::out_of_range as long as no client has finished its handshake. Ask HasClient first.
  Peer& Client() { return peers.at(latest); }  // the last one to finish its handshake
  bool HasClient() const { return latest != 0; }
  int syns = 0;                 // how often somebody knocked
  bool repeats = true;          // what is not acknowledged; else only what it is asked for
  // Read when a peer is created. With 1000 the peer starts with last = 999, is greeted with 1000,
  // and the first Send uses 1000. A change has no effect on peers that exist already.
  uint64_t firstNumber = 1000;  // of our data to who comes next

  void Poll() {
    char bytes[9000];
    sockaddr_in from{};
    socklen_t size = sizeof from;
    // Reads until nothing is left, before any repeat is considered, so that an acknowledgement
    // that is already here prevents a needless repeat.
    for (ssize_t n;
         (n = recvfrom(socket, bytes, sizeof bytes, MSG_DONTWAIT, reinterpret_cast<sockaddr*>(&from), &size)) >= 0;) {
      for (const auto& datagram : link.Through(from.sin_port, true, {bytes, std::size_t(n)})) Handle(from, datagram);
    }
    const int64_t now = Clock::Get().Monotonic();
    for (auto& [port, peer] : peers) {
      if (peer.gone) continue;
      // Stands before the check of repeats, so an unanswered greeting is sent again even when the
      // repeating of data is switched off.
      if (!peer.ready && now - peer.greeted >= resendAfter) Greet(peer);
      if (!repeats) continue;
      for (auto& [seq, sent] : peer.waiting) {
        if (now - sent.time < resendAfter) continue;
        // Starts a new waiting period for this datagram alone. Otherwise every later Poll would
        // send it again.
        sent.time = now;
        Transmit(peer, sent.datagram);
      }
    }
  }

  // Takes the next number, keeps the finished datagram for repeats, and sends it. The two outer
  // lengths count the bytes behind them: for a record of 5 bytes they are 22 and 18, and the last
  // length is 5. A repeat sends the stored bytes, including the acknowledgement of that earlier
  // moment.
  void Send(Peer& peer, E_MSG_ID id, const std::string& record) {
    std::string body = Number(peer.next - 1, 8) + Number(++peer.last, 8) + Number(17 + record.size(), 4) +
                       Number(13 + record.size(), 4) + Number(uint64_t(id), 4) + Number(2, 1) + Number(0, 4) +
                       Number(record.size(), 4) + record;
    peer.waiting[peer.last] = {Packet(peer, 32, body), Clock::Get().Monotonic()};
    Transmit(peer, peer.waiting[peer.last].datagram);
  }
  // Peers that have not finished their handshake get the data too. Only those that have said
  // goodbye are left out.
  void SendAll(E_MSG_ID id, const std::string& record) {
    for (auto& [port, peer] : peers) {
      if (!peer.gone) Send(peer, id, record);
    }
  }
  // May send nothing, the datagram once or twice, or also earlier ones that the link now lets go.
  void Transmit(Peer& peer, const std::string& datagram) {
    for (const auto& one : link.Through(peer.address.sin_port, false, datagram)) {
      sendto(socket, one.data(), one.size(), 0, reinterpret_cast<sockaddr*>(&peer.address), sizeof peer.address);
    }
  }
  void Control(Peer& peer, int kind, const std::string& body = "") { Transmit(peer, Packet(peer, kind, body)); }
  void Greet(Peer& peer) {
    peer.greeted = Clock::Get().Monotonic();
    Control(peer, 17,
            Number(1, 1) + Number(0, 1) + Number(1024, 2) + Number(77, 4) + Number(peer.last + 1, 8) + Number(0, 16));
  }

  // Writes the highest byte first: Number(258, 4) gives the bytes 0, 0, 1, 2. Higher bytes that do
  // not fit are cut off.
  static std::string Number(uint64_t value, int size) {
    std::string bytes(std::size_t(size), '\0');
    for (int i = size; i-- > 0; value >>= 8) bytes[std::size_t(i)] = char(value);
    return bytes;
  }
  static uint64_t Read(std::string_view bytes, std::size_t at, std::size_t size) {
    uint64_t value = 0;
    // The cast keeps bytes from 128 up from being extended as negative numbers, which would spoil
    // the bytes read before them.
    for (const char byte : bytes.substr(at, size)) value = value << 8 | uint8_t(byte);
    return value;
  }

 private:
  static constexpr int64_t resendAfter = 300'000'000;
  // The head has 1 + 1 + 2 + 4 = 8 bytes, so bodies begin at offset 8. The check is the one that
  // the client chose in its greeting.
  static std::string Packet(const Peer& peer, int kind, const std::string& body) {
    return Number(0, 1) + Number(uint64_t(kind), 1) + Number(peer.check, 2) + Number(uint64_t(peer.id), 4) + body;
  }

  void Handle(const sockaddr_in& from, const std::string& datagram) {
    const int kind = uint8_t(datagram[1]);
    const auto check = uint16_t(Read(datagram, 2, 2));
    if (kind == 16) {
      ++syns;
      const auto id = int32_t(Read(datagram, 11, 4));
      const auto known = peers.find(from.sin_port);
      const uint64_t time = Read(datagram, 23, 8);
      // A delayed greeting must not replace the newer connection from the same port.
      if (known != peers.end() && time < known->second.came) return;  // of an earlier connection, held back
      // A repeated greeting with the same id keeps the peer and its numbers and is merely answered
      // again. Another id starts afresh, and what the old peer had received or was waiting for is
      // lost.
      if (known == peers.end() || known->second.id != id) {
        peers[from.sin_port] = {.address = from,
                                .id = id,
                                .check = check,
                                .next = Read(datagram, 15, 8),
                                .came = time,
                                .last = firstNumber - 1};
      }
      return Greet(peers[from.sin_port]);
    }
    const auto found = peers.find(from.sin_port);
    // Data from an unknown port, or with the check of an earlier connection, is ignored without an
    // answer.
    if (found == peers.end() || found->second.check != check) return;
    Peer& peer = found->second;
    switch (kind) {
      case 2:
        peer.ready = true;
        latest = from.sin_port;
        break;
      case 19:
        // The peer stays in the map, so a test can still read what it received. If the client
        // repeats its goodbye because the answer got lost, it is answered again.
        peer.gone = true;
        Control(peer, 20);
        break;
      case 32: {
        // Acknowledges everything up to and including this number. If 1000 to 1003 wait and 1001
        // is acknowledged, 1002 and 1003 remain.
        peer.waiting.erase(peer.waiting.begin(), peer.waiting.upper_bound(Read(datagram, 8, 8)));
        const uint64_t seq = Read(datagram, 16, 8);
        // There is a gap, so this datagram is neither kept nor acknowledged, and the client has to
        // send it again. The missing numbers are given as distances from the last one in order: if
        // 5 is expected and 8 comes, the answer has 4 as its base and the distances 1, 2 and 3.
        if (seq > peer.next) {
          std::string missing;
          for (uint64_t lost = peer.next; lost < seq; ++lost) missing += Number(lost - peer.next + 1, 2);
          Control(peer, 36, Number(peer.next - 1, 8) + Number(missing.size() / 2, 2) + missing);
          break;
        }
        if (seq == peer.next) {
          ++peer.next;
          // The client's layout is not that of Send, which has the id at 32 and the record from 45
          // on.
          peer.received.push_back({E_MSG_ID(Read(datagram, 37, 4)), datagram.substr(58)});
        }
        // Sent for a duplicate as well, since the first acknowledgement may have been lost. The
        // duplicate is not recorded again.
        Control(peer, 35, Number(seq, 8));
        break;
      }
      case 35: peer.waiting.erase(Read(datagram, 8, 8)); break;
      case 36:
        // The client's list of gaps has the same form as ours: base 999 with the distances 1 and 3
        // asks for 1000 and 1002. Numbers that no longer wait are skipped.
        for (std::size_t i = 0; i < Read(datagram, 16, 2); ++i) {
          const auto lost = peer.waiting.find(Read(datagram, 8, 8) + Read(datagram, 18 + 2 * i, 2));
          if (lost == peer.waiting.end()) continue;
          // Restarts the waiting period, so that the next Poll does not send the same data once
          // more.
          lost->second.time = Clock::Get().Monotonic();
          Transmit(peer, lost->second.datagram);
        }
        break;
    }
  }

  const int socket = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  Link link;
  // 0 means that no handshake is finished yet. Otherwise a key of peers.
  int latest = 0;
};
