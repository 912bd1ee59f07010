#include "app/battle_server.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <random>

#include "net/rudp_packets.h"
#include "platform/clock.h"
#include "platform/failure.h"

static constexpr int64_t resendDelayNs = 300'000'000;  // ns

// --- the link

SimulatedLink::SimulatedLink(uint32_t seed, int percentEach)
    : SimulatedLink([random = std::mt19937(seed), percentEach](bool, std::string_view) mutable {
        const int draw = int(random() % 100);
        return draw < percentEach ? Drop : draw < 2 * percentEach ? Duplicate : draw < 3 * percentEach ? Delay : Pass;
      }) {}

std::vector<std::string> SimulatedLink::Deliver(int port, bool toServer, const std::string& datagram) {
  std::vector<std::string> out;
  const Fate fate = script(toServer, datagram);
  if (fate == Pass || fate == Duplicate) out.push_back(datagram);
  if (fate == Duplicate) out.push_back(datagram);
  auto& waiting = delayed[{port, toServer}];
  for (auto& [left, held] : waiting) --left;
  while (!waiting.empty() && waiting.front().first <= 0) {
    out.push_back(waiting.front().second);
    waiting.pop_front();
  }
  if (fate == Delay) waiting.push_back({3, datagram});
  return out;
}

// --- the server

BattleServer::BattleServer(SimulatedLink link, int port)
    : socket(::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0)), link(std::move(link)) {
  sockaddr_in own{.sin_family = AF_INET, .sin_port = htons(uint16_t(port)), .sin_addr = {htonl(INADDR_LOOPBACK)}};
  if (bind(socket, reinterpret_cast<sockaddr*>(&own), sizeof own) == 0) return;
  close(socket);
  throw Failure("the port is taken");
}
BattleServer::~BattleServer() { close(socket); }

int BattleServer::Port() const {
  sockaddr_in own{};
  socklen_t size = sizeof own;
  getsockname(socket, reinterpret_cast<sockaddr*>(&own), &size);
  return ntohs(own.sin_port);
}

void BattleServer::Poll() {
  char bytes[9000];
  sockaddr_in from{};
  socklen_t size = sizeof from;
  for (ssize_t n;
       (n = recvfrom(socket, bytes, sizeof bytes, MSG_DONTWAIT, reinterpret_cast<sockaddr*>(&from), &size)) >= 0;) {
    for (const auto& datagram : link.Deliver(from.sin_port, true, {bytes, std::size_t(n)})) Handle(from, datagram);
  }
  const int64_t now = Clock::Get().MonotonicNs();
  for (auto& [port, peer] : peers) {
    if (peer.isClosed) continue;
    if (!peer.isConnected && now - peer.lastSyn2Ns >= resendDelayNs) SendSyn2(peer);
    if (!resendsOnTimeout) continue;
    for (auto& [seq, sent] : peer.unacknowledged) {
      if (now - sent.time < resendDelayNs) continue;
      sent.time = now;
      SendRaw(peer, sent.datagram);
    }
  }
}

std::string BattleServer::Number(uint64_t value, int size) {
  std::string bytes(std::size_t(size), '\0');
  for (int i = size; i-- > 0; value >>= 8) bytes[std::size_t(i)] = char(value);
  return bytes;
}
uint64_t BattleServer::ReadNumber(std::string_view bytes, std::size_t at, std::size_t size) {
  if (at + size > bytes.size()) throw Failure("the packet ends within a field");
  uint64_t value = 0;
  for (const char byte : bytes.substr(at, size)) value = value << 8 | uint8_t(byte);
  return value;
}

static std::string Packet(const BattleServer::Peer& peer, int kind, const std::string& body) {
  using S = BattleServer;
  return S::Number(0, 1) + S::Number(uint64_t(kind), 1) + S::Number(peer.sessionToken, 2) +
         S::Number(uint64_t(peer.id), 4) + body;
}

void BattleServer::SendRaw(Peer& peer, const std::string& datagram) {
  for (const auto& arriving : link.Deliver(peer.address.sin_port, false, datagram)) {
    sendto(socket, arriving.data(), arriving.size(), 0, reinterpret_cast<sockaddr*>(&peer.address),
           sizeof peer.address);
  }
}
void BattleServer::SendControl(Peer& peer, int kind, const std::string& body) {
  SendRaw(peer, Packet(peer, kind, body));
}

// A RUDP_SC_Syn2Packet: version 1, result 0, segments of 1024 bytes, this server's id 77, the number of the first data
// packet, and two times that stay 0.
void BattleServer::SendSyn2(Peer& peer) {
  peer.lastSyn2Ns = Clock::Get().MonotonicNs();
  SendControl(peer, eRUDP_SC_SYN2,
              Number(1, 1) + Number(0, 1) + Number(1024, 2) + Number(77, 4) + Number(peer.lastSentNumber + 1, 8) +
                  Number(0, 16));
}

// A RUDP_SC_Data: the number of the client's last packet and of this one, and then the fields of a SCRudpCorePacket.
// These are two lengths, the message's id, tars_msg_type 2, uin 0, the record's size, and the record. Each length
// counts all bytes behind it: the record, and 17 or 13 bytes before the record.
void BattleServer::Send(Peer& peer, E_MSG_ID id, const std::string& record) {
  const std::string body = Number(peer.expectedNumber - 1, 8) + Number(++peer.lastSentNumber, 8) +
                           Number(17 + record.size(), 4) + Number(13 + record.size(), 4) + Number(uint64_t(id), 4) +
                           Number(2, 1) + Number(0, 4) + Number(record.size(), 4) + record;
  peer.unacknowledged[peer.lastSentNumber] = {Packet(peer, eRUDP_CS_DATA, body), Clock::Get().MonotonicNs()};
  SendRaw(peer, peer.unacknowledged[peer.lastSentNumber].datagram);
}
void BattleServer::SendToAll(E_MSG_ID id, const std::string& record) {
  for (auto& [port, peer] : peers) {
    // A client without data may still wait for its SYN2. If that is repeated, it names peer.lastSentNumber + 1 as the
    // first number, so no data may be sent before.
    if (peer.uin != 0 && !peer.isClosed) Send(peer, id, record);
  }
}

// --- received packets

void BattleServer::Handle(const sockaddr_in& from, const std::string& datagram) try {
  const int kind = int(ReadNumber(datagram, 1, 1));
  if (kind == eRUDP_CS_SYN) return Connect(from, datagram);
  const auto found = peers.find(from.sin_port);
  if (found == peers.end() || found->second.sessionToken != uint16_t(ReadNumber(datagram, 2, 2))) return;
  Peer& peer = found->second;
  peer.lastPacketNs = Clock::Get().MonotonicNs();
  switch (kind) {
    case eRUDP_CS_SYN_ACK:
      peer.isConnected = true;
      latestPort = from.sin_port;
      break;
    case eRUDP_CS_FIN:
      peer.isClosed = true;
      SendControl(peer, eRUDP_SC_FIN2);
      break;
    case eRUDP_CS_DATA: return Receive(peer, datagram);
    case eRUDP_SC_DataAck: peer.unacknowledged.erase(ReadNumber(datagram, 8, 8)); break;
    case eRUDP_DataNAck: return ResendMissing(peer, datagram);
  }
} catch (const Failure&) {}  // ignores a datagram that is too short

// The offsets are those of RUDP_CS_SynPacket.
void BattleServer::Connect(const sockaddr_in& from, const std::string& datagram) {
  ++synCount;
  const auto id = int32_t(ReadNumber(datagram, 11, 4));  // local_rudp_id
  const auto known = peers.find(from.sin_port);
  const uint64_t time = ReadNumber(datagram, 23, 8);                   // local_ts
  if (known != peers.end() && time < known->second.synTimeMs) return;  // a delayed SYN of an earlier connection
  if (known == peers.end() || known->second.id != id) {
    peers[from.sin_port] = {.address = from,
                            .id = id,
                            .sessionToken = uint16_t(ReadNumber(datagram, 2, 2)),
                            .expectedNumber = ReadNumber(datagram, 15, 8),  // start_seq
                            .synTimeMs = time,
                            .lastSentNumber = firstPacketNumber - 1,
                            .lastPacketNs = Clock::Get().MonotonicNs()};
  }
  SendSyn2(peers[from.sin_port]);
}

// The offsets are those of RUDP_CS_Data and its CSRudpCorePacket.
void BattleServer::Receive(Peer& peer, const std::string& datagram) {
  const uint64_t acknowledged = ReadNumber(datagram, 8, 8);  // ack_seq_id: all packets up to this one have come
  peer.unacknowledged.erase(peer.unacknowledged.begin(), peer.unacknowledged.upper_bound(acknowledged));
  const uint64_t seq = ReadNumber(datagram, 16, 8);  // cur_seq_id
  if (seq > peer.expectedNumber) {
    constexpr uint64_t most = 400;  // missing numbers in one packet
    std::string missing;
    for (uint64_t lost = peer.expectedNumber; lost < seq && lost - peer.expectedNumber < most; ++lost)
      missing += Number(lost - peer.expectedNumber + 1, 2);
    return SendControl(peer, eRUDP_DataNAck,
                       Number(peer.expectedNumber - 1, 8) + Number(missing.size() / 2, 2) + missing);
  }
  if (seq == peer.expectedNumber) {
    const auto id = E_MSG_ID(ReadNumber(datagram, 37, 4));
    peer.uin = uint32_t(ReadNumber(datagram, 42, 4));
    peer.received.push_back({id, datagram.size() > 58 ? datagram.substr(58) : std::string()});  // the record
    ++peer.expectedNumber;
  }
  SendControl(peer, eRUDP_SC_DataAck, Number(seq, 8));
}

// The client reports missing packets: see RUDP_SC_DataNAck.
void BattleServer::ResendMissing(Peer& peer, const std::string& datagram) {
  for (std::size_t i = 0; i < ReadNumber(datagram, 16, 2); ++i) {
    const auto lost = peer.unacknowledged.find(ReadNumber(datagram, 8, 8) + ReadNumber(datagram, 18 + 2 * i, 2));
    if (lost == peer.unacknowledged.end()) continue;
    lost->second.time = Clock::Get().MonotonicNs();
    SendRaw(peer, lost->second.datagram);
  }
}
