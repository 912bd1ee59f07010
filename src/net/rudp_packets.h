// The packets that the client and the battle server send each other. Each UDP datagram has one packet. The highest byte
// of a number comes first.
//
// Each side numbers its own data packets (`seq`), so that the other one can acknowledge them, and gives the connection
// an id of its own: in a packet, `local_rudp_id` is the sender's id, and `remote_rudp_id` that of the receiver.
#pragma once

#include <bit>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "platform/failure.h"
#include "platform/text.h"
#include "proto/messages.h"

enum RUDP_PACKET_Enum : uint8_t {  // CS: from the client, SC: from the server
  eRUDP_CS_SYN_ACK = 2,            // the end of the handshake: SYN, SYN2, SYN_ACK
  eRUDP_CS_SYN = 16,
  eRUDP_SC_SYN2 = 17,
  eRUDP_CS_FIN = 19,  // ends the connection; FIN2 confirms that
  eRUDP_SC_FIN2 = 20,
  eRUDP_SC_KEEPALIVE = 21,
  eRUDP_CS_KEEPALIVE_ACK = 22,
  eRUDP_CS_DATA = 32,     // RUDP_CS_Data from the client, RUDP_SC_Data from the server
  eRUDP_SC_DataAck = 35,  // from both sides: a data packet has come
  eRUDP_DataNAck = 36     // from both sides: data packets are missing
};

// The bytes of a packet. Write() and WriteBytes() append; Read() reads the next number, from the beginning on.
class RawPacket {
 public:
  RawPacket() = default;
  explicit RawPacket(std::string_view received) : buffer(received) {}

  template <class T>
  void Write(T value) {
    for (int shift = int(sizeof value) * 8 - 8; shift >= 0; shift -= 8) buffer += char(uint64_t(value) >> shift);
  }
  void WriteBytes(std::string_view bytes) { buffer += bytes; }
  template <class T>
  void Read(T& value) {
    if (buffer.size() - position < sizeof value) throw Failure("the packet ends within a field");
    uint64_t number = 0;
    for (std::size_t i = 0; i < sizeof value; ++i) number = number << 8 | uint8_t(buffer[position++]);
    value = T(number);
  }
  std::string_view Consumed() const { return std::string_view(buffer).substr(0, position); }
  std::string_view Remaining() const { return std::string_view(buffer).substr(position); }
  const std::string& Bytes() const { return buffer; }

 private:
  std::string buffer;
  std::size_t position = 0;  // of the next byte to read
};

class PacketBase : public Object {
 public:
  uint8_t title = 0;            // always 0 from the client, and ignored when it is read
  uint16_t check_sum = 0;       // no check sum: a random number that the client chose for this connection
  int32_t remote_rudp_id = -1;  // the receiver's id of the connection; -1: not known yet

  virtual uint8_t msg_id() const = 0;  // a RUDP_PACKET_Enum
  virtual void WritePacket(RawPacket& packet);
  virtual void ReadPacket(RawPacket& packet);  // without title and msg_id: PacketReader has read them
  virtual std::string Text() const;            // for the log
};

// The base of each kind of packet. The derived class, `Self`, lists its fields once, in the order of their bytes, in a
// function Fields(). Its text for the log is `logFormat`, with the fields in the same order.
template <class Self, uint8_t id>
class PacketOf : public PacketBase {
 public:
  uint8_t msg_id() const override { return id; }
  void WritePacket(RawPacket& packet) override {
    PacketBase::WritePacket(packet);
    std::apply([&](auto&... field) { (packet.Write(field), ...); }, static_cast<Self*>(this)->Fields());
  }
  void ReadPacket(RawPacket& packet) override {
    PacketBase::ReadPacket(packet);
    std::apply([&](auto&... field) { (packet.Read(field), ...); }, static_cast<Self*>(this)->Fields());
  }
  std::string Text() const override {
    // Fields() isn't const, because ReadPacket() writes to them.
    auto& self = const_cast<Self&>(static_cast<const Self&>(*this));
    return PacketBase::Text() +
           std::apply([](auto&... field) { return Format(Self::logFormat, field...); }, self.Fields());
  }
  auto Fields() { return std::tie(); }
  static constexpr const char* logFormat = "";
};

// --- from the client

struct RUDP_CS_SynPacket : PacketOf<RUDP_CS_SynPacket, eRUDP_CS_SYN> {
  uint8_t version = 1;
  uint16_t max_segment_size = 1024;
  int32_t local_rudp_id = 0;  // the client's id of the connection
  uint64_t start_seq = 0;     // the number that the client's first data packet will have
  uint64_t local_ts = 0;      // now, in Unix ms
  auto Fields() { return std::tie(version, max_segment_size, local_rudp_id, start_seq, local_ts); }
  static constexpr const char* logFormat =  // the log has it without the first bracket
      "version: {0}, max_segment_size: {1}, local_rudp_id: {2}, start_seq: {3}, local_ts: {4}]";
};
struct RUDP_CS_Syn2AckPacket : PacketOf<RUDP_CS_Syn2AckPacket, eRUDP_CS_SYN_ACK> {
  uint8_t result = 0;     // always 0
  int64_t remote_ts = 0;  // now, in Unix ms, on the client's clock
  auto Fields() { return std::tie(result, remote_ts); }
  static constexpr const char* logFormat = "[result: {0}, remote_ts: {1}]";
};
struct RUDP_CS_KEEPALIVE_ACK : PacketOf<RUDP_CS_KEEPALIVE_ACK, eRUDP_CS_KEEPALIVE_ACK> {
  int64_t timestamp = 0;  // now, in Unix ms
  auto Fields() { return std::tie(timestamp); }
  static constexpr const char* logFormat = "[timestamp: {0}]";
};
struct RUDP_CS_FIN : PacketOf<RUDP_CS_FIN, eRUDP_CS_FIN> {};

struct CSRudpCorePacket {             // a message of the game: the content of a data packet
  uint32_t tars_msg_id = 0, uin = 0;  // an E_MSG_ID, and the player's account
  Ref<TarsStruct> tarsStruct;         // the message's record
  void WritePacket(RawPacket& packet) const;
};
struct RUDP_CS_Data : PacketOf<RUDP_CS_Data, eRUDP_CS_DATA> {
  uint64_t ack_seq_id = 0;  // all data packets of the server up to this number have come
  uint64_t cur_seq_id = 0;  // this packet's own number
  CSRudpCorePacket RudpCorePacket;
  void WritePacket(RawPacket& packet) override;
  auto Fields() { return std::tie(ack_seq_id, cur_seq_id); }
  static constexpr const char* logFormat = "[ack_seq_id: {0}, cur_seq_id: {1}]";
};

// --- from the server

struct RUDP_SC_Syn2Packet : PacketOf<RUDP_SC_Syn2Packet, eRUDP_SC_SYN2> {
  uint8_t version = 0, syn2_result = 0;
  int16_t max_segment_size = 0;
  int32_t local_rudp_id = 0;             // the server's id of the connection
  uint64_t start_seq = 0;                // the number that the server's first data packet will have
  uint64_t local_ts = 0, remote_ts = 0;  // only logged, like the other fields without a comment
  auto Fields() {
    return std::tie(version, syn2_result, max_segment_size, local_rudp_id, start_seq, local_ts, remote_ts);
  }
  static constexpr const char* logFormat =
      "[version: {0}, syn2_result: {1}, max_segment_size: {2}, local_rudp_id: {3}, start_seq: {4}, local_ts: {5}, "
      "remote_ts: {6}";
};
struct RUDP_SC_FIN2 : PacketOf<RUDP_SC_FIN2, eRUDP_SC_FIN2> {};
struct RUDP_SC_KEEPALIVE : PacketOf<RUDP_SC_KEEPALIVE, eRUDP_SC_KEEPALIVE> {
  int64_t timestamp = 0;
  auto Fields() { return std::tie(timestamp); }
  static constexpr const char* logFormat = "[timestamp: {0}]";
};

struct SCRudpCorePacket {  // see CSRudpCorePacket
  uint32_t tars_msg_id = 0, uin = 0;
  uint8_t tars_msg_type = 0;
  RawPacket bytes;  // the whole packet, of which everything but the record has been read
  // Decodes the record. Call it only when the message is delivered: a record takes many times the memory of its bytes.
  // Null: the record can't be decoded.
  Ref<TarsStruct> DecodeRecord() const;
  void ReadPacket(RawPacket& packet);
};
struct RUDP_SC_Data : PacketOf<RUDP_SC_Data, eRUDP_CS_DATA> {
  uint64_t ack_seq_id = 0;  // only logged, since servers differ in what they write here
  uint64_t cur_seq_id = 0;  // this packet's own number
  SCRudpCorePacket RudpCorePacket;
  void ReadPacket(RawPacket& packet) override;
  auto Fields() { return std::tie(ack_seq_id, cur_seq_id); }
  static constexpr const char* logFormat = "[ack_seq_id: {0}, cur_seq_id: {1}]";
};

// --- both ways

struct RUDP_SC_DataAck : PacketOf<RUDP_SC_DataAck, eRUDP_SC_DataAck> {
  uint64_t ack_seq_id = 0;  // this data packet has come; earlier ones may still be missing
  auto Fields() { return std::tie(ack_seq_id); }
  static constexpr const char* logFormat = "[ack_seq_id: {0}]";
};
struct RUDP_SC_DataNAck : PacketOf<RUDP_SC_DataNAck, eRUDP_DataNAck> {
  uint64_t base_seq = 0;          // all data packets up to this number have come
  std::vector<int16_t> loss_ids;  // the missing packets, counted from base_seq: 2 is base_seq + 2
  void WritePacket(RawPacket& packet) override;
  void ReadPacket(RawPacket& packet) override;
  auto Fields() { return std::tie(base_seq); }
  static constexpr const char* logFormat = "[base_seq: {0}]";
};

struct PacketReader {
  static Ref<PacketBase> GetPacket(std::string_view datagram);  // throws if it is no packet that servers send
};
