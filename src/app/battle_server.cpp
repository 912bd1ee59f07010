#include "app/battle_server.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <random>

#include "net/rudp_packets.h"
#include "platform/clock.h"
#include "platform/failure.h"
#include "proto/enums.h"

static constexpr int64_t resendDelayNs = 300'000'000;

// --- the link

SimulatedLink::SimulatedLink(uint32_t seed, int percentEach)
    : SimulatedLink([random = std::mt19937(seed), percentEach](bool, std::string_view) mutable {
        const int draw = int(random() % 100);
        if (draw < percentEach) return Drop;
        if (draw < 2 * percentEach) return Duplicate;
        if (draw < 3 * percentEach) return Delay;
        return Pass;
      }) {}

std::vector<std::string> SimulatedLink::Deliver(int port, bool toServer, const std::string& datagram) {
  std::vector<std::string> arriving;
  const Fate fate = script(toServer, datagram);
  if (fate == Pass || fate == Duplicate) arriving.push_back(datagram);
  if (fate == Duplicate) arriving.push_back(datagram);
  auto& delayed = delayedDatagrams[{port, toServer}];
  for (DelayedDatagram& one : delayed) --one.overtakers;
  while (!delayed.empty() && delayed.front().overtakers <= 0) {
    arriving.push_back(delayed.front().bytes);
    delayed.pop_front();
  }
  if (fate == Delay) delayed.push_back({.bytes = datagram, .overtakers = 3});
  return arriving;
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
  constexpr bool toServer = true;
  char bytes[9000];  // more than any datagram has
  sockaddr_in from{};
  socklen_t fromSize = sizeof from;
  for (ssize_t size; (size = recvfrom(socket, bytes, sizeof bytes, MSG_DONTWAIT, reinterpret_cast<sockaddr*>(&from),
                                      &fromSize)) >= 0;) {
    for (const auto& datagram : link.Deliver(from.sin_port, toServer, {bytes, std::size_t(size)}))
      Handle(from, datagram);
  }
  // Repeat what has no answer yet.
  const int64_t nowNs = Clock::Get().MonotonicNs();
  for (auto& [port, peer] : peers) {
    if (peer.isClosed) continue;
    if (!peer.isConnected && nowNs - peer.lastSyn2Ns >= resendDelayNs) SendSyn2(peer);
    if (!resendsOnTimeout) continue;
    for (auto& [number, packet] : peer.unacknowledged) {
      if (nowNs - packet.lastSentNs < resendDelayNs) continue;
      packet.lastSentNs = nowNs;
      SendRaw(peer, packet.datagram);
    }
  }
}

// --- packets to clients. They are written without the client's own code, so that tests notice mistakes in it. Only the
// numbers of the kinds of packets come from there

std::string BattleServer::Number(uint64_t value, int size) {
  std::string bytes(std::size_t(size), '\0');
  for (int i = size; i-- > 0; value >>= 8) bytes[std::size_t(i)] = char(value);
  return bytes;
}

static std::string UInt8(uint64_t value) { return BattleServer::Number(value, 1); }
static std::string UInt16(uint64_t value) { return BattleServer::Number(value, 2); }
static std::string UInt32(uint64_t value) { return BattleServer::Number(value, 4); }
static std::string UInt64(uint64_t value) { return BattleServer::Number(value, 8); }

static std::string Packet(const BattleServer::Peer& peer, int kind, const std::string& body) {
  constexpr int title = 0;
  return UInt8(title) + UInt8(uint64_t(kind)) + UInt16(peer.sessionToken) + UInt32(uint64_t(peer.id)) + body;
}

void BattleServer::SendRaw(Peer& peer, const std::string& datagram) {
  constexpr bool toServer = false;
  for (const auto& arriving : link.Deliver(peer.address.sin_port, toServer, datagram)) {
    sendto(socket, arriving.data(), arriving.size(), 0, reinterpret_cast<sockaddr*>(&peer.address),
           sizeof peer.address);
  }
}
void BattleServer::SendControl(Peer& peer, int kind, const std::string& body) {
  SendRaw(peer, Packet(peer, kind, body));
}

void BattleServer::SendSyn2(Peer& peer) {  // a RUDP_SC_Syn2Packet
  constexpr int version = 1, result = 0, maxSegmentSize = 1024, ownId = 77;
  constexpr int localTime = 0, remoteTime = 0;  // the client doesn't use them
  const uint64_t firstDataNumber = peer.lastSentNumber + 1;
  peer.lastSyn2Ns = Clock::Get().MonotonicNs();
  SendControl(peer, eRUDP_SC_SYN2,
              UInt8(version) + UInt8(result) + UInt16(maxSegmentSize) + UInt32(ownId) + UInt64(firstDataNumber) +
                  UInt64(localTime) + UInt64(remoteTime));
}

void BattleServer::Send(Peer& peer, E_MSG_ID id, const std::string& record) {  // a RUDP_SC_Data
  constexpr int uin = 0;  // the client ignores it, and the type of the message
  // The message begins with two lengths. Each counts all bytes behind it.
  const std::string message =
      UInt32(uint64_t(id)) + UInt8(E_MSG_TYPE_NOTIFY) + UInt32(uin) + UInt32(record.size()) + record;
  const std::string lengths = UInt32(4 + message.size()) + UInt32(message.size());
  const uint64_t lastReceivedNumber = peer.expectedNumber - 1, number = ++peer.lastSentNumber;
  // Despite its name, eRUDP_CS_DATA is also the kind of data from the server.
  const std::string datagram =
      Packet(peer, eRUDP_CS_DATA, UInt64(lastReceivedNumber) + UInt64(number) + lengths + message);
  peer.unacknowledged[number] = {.datagram = datagram, .lastSentNs = Clock::Get().MonotonicNs()};
  SendRaw(peer, datagram);
}
void BattleServer::SendToAll(E_MSG_ID id, const std::string& record) {
  for (auto& [port, peer] : peers) {
    // A client without data may still wait for its SYN2. If that is repeated, it names peer.lastSentNumber + 1 as the
    // first number, so no data may be sent before.
    if (peer.uin != 0 && !peer.isClosed) Send(peer, id, record);
  }
}

// --- packets from clients

uint64_t BattleServer::ReadNumber(std::string_view bytes, std::size_t offset, std::size_t size) {
  if (offset + size > bytes.size()) throw Failure("the packet ends within a field");
  uint64_t value = 0;
  for (const char byte : bytes.substr(offset, size)) value = value << 8 | uint8_t(byte);
  return value;
}

// Where a field of a packet begins, and how many bytes it has.
struct PacketField {
  std::size_t offset, size;
  uint64_t Read(std::string_view datagram) const { return BattleServer::ReadNumber(datagram, offset, size); }
};
// of each packet
static constexpr PacketField packetKind{1, 1}, sessionToken{2, 2};
// of RUDP_CS_SynPacket: local_rudp_id, start_seq, local_ts
static constexpr PacketField synId{11, 4}, synFirstNumber{15, 8}, synTimeMs{23, 8};
// of RUDP_CS_Data and its CSRudpCorePacket: ack_seq_id, cur_seq_id, tars_msg_id, uin, and the record up to the end
static constexpr PacketField dataAcknowledged{8, 8}, dataNumber{16, 8}, dataMessageId{37, 4}, dataUin{42, 4};
static constexpr std::size_t dataRecordOffset = 58;
// of RUDP_SC_DataAck, which the client sends, too
static constexpr PacketField ackNumber{8, 8};
// of RUDP_SC_DataNAck: base_seq, the count of loss_ids, and the first of them
static constexpr PacketField missingBase{8, 8}, missingCount{16, 2}, firstMissing{18, 2};

void BattleServer::Handle(const sockaddr_in& from, const std::string& datagram) try {
  const int kind = int(packetKind.Read(datagram));
  if (kind == eRUDP_CS_SYN) return Connect(from, datagram);
  const auto found = peers.find(from.sin_port);
  if (found == peers.end() || found->second.sessionToken != sessionToken.Read(datagram)) return;
  Peer& peer = found->second;
  peer.address = from;  // a phone that changes its network has another address, but the same port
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
    case eRUDP_SC_DataAck: peer.unacknowledged.erase(ackNumber.Read(datagram)); break;
    case eRUDP_DataNAck: return ResendMissing(peer, datagram);
  }
} catch (const Failure&) {}  // ignores a datagram that is too short

void BattleServer::Connect(const sockaddr_in& from, const std::string& datagram) {
  ++synCount;
  const auto id = int32_t(synId.Read(datagram));
  const uint64_t timeMs = synTimeMs.Read(datagram);
  const auto known = peers.find(from.sin_port);
  if (known != peers.end() && timeMs < known->second.synTimeMs) return;  // a delayed SYN of an earlier connection
  if (known == peers.end() || known->second.id != id) {
    peers[from.sin_port] = {.address = from,
                            .id = id,
                            .sessionToken = uint16_t(sessionToken.Read(datagram)),
                            .expectedNumber = synFirstNumber.Read(datagram),
                            .synTimeMs = timeMs,
                            .lastSentNumber = firstPacketNumber - 1,
                            .lastPacketNs = Clock::Get().MonotonicNs()};
  }
  SendSyn2(peers[from.sin_port]);
}

void BattleServer::Receive(Peer& peer, const std::string& datagram) {
  const uint64_t acknowledged = dataAcknowledged.Read(datagram);  // all packets up to this one have come
  peer.unacknowledged.erase(peer.unacknowledged.begin(), peer.unacknowledged.upper_bound(acknowledged));
  const uint64_t number = dataNumber.Read(datagram);
  if (number > peer.expectedNumber) return ReportMissing(peer, number);
  if (number == peer.expectedNumber) {
    const auto id = E_MSG_ID(dataMessageId.Read(datagram));
    const bool hasRecord = datagram.size() > dataRecordOffset;
    peer.uin = uint32_t(dataUin.Read(datagram));
    peer.received.push_back({id, hasRecord ? datagram.substr(dataRecordOffset) : std::string()});
    ++peer.expectedNumber;
  }
  SendControl(peer, eRUDP_SC_DataAck, UInt64(number));
}

// Reports all packets before this number as missing, with a RUDP_SC_DataNAck.
void BattleServer::ReportMissing(Peer& peer, uint64_t receivedNumber) {
  constexpr uint64_t maxCount = 400;  // in one packet
  const uint64_t base = peer.expectedNumber - 1;
  const uint64_t count = std::min(receivedNumber - peer.expectedNumber, maxCount);
  std::string missing;
  for (uint64_t i = 1; i <= count; ++i) missing += UInt16(i);  // stands for the number base + i
  SendControl(peer, eRUDP_DataNAck, UInt64(base) + UInt16(count) + missing);
}

// The client has sent a RUDP_SC_DataNAck.
void BattleServer::ResendMissing(Peer& peer, const std::string& datagram) {
  for (std::size_t i = 0; i < missingCount.Read(datagram); ++i) {
    const uint64_t offset = ReadNumber(datagram, firstMissing.offset + firstMissing.size * i, firstMissing.size);
    const auto packet = peer.unacknowledged.find(missingBase.Read(datagram) + offset);
    if (packet == peer.unacknowledged.end()) continue;
    packet->second.lastSentNs = Clock::Get().MonotonicNs();
    SendRaw(peer, packet->second.datagram);
  }
}
