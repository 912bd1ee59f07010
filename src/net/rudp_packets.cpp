/*
 * Turns packets into the bytes of a datagram and back. A derived packet first lets its base read
 * or write, so the common header comes first, then the listed fields, then what only that class
 * has, such as a message or a list of losses. For a received datagram, PacketReader::GetPacket()
 * reads two bytes, makes the object for the id, and lets it read the rest. The record of a message
 * stays undecoded until DecodeRecord() is called.
 */
#include "net/rudp_packets.h"

#include "core/log/diagnostic.h"
#include "proto/enums.h"

void PacketBase::WritePacket(RawPacket& packet) {
  packet.Write(title);
  packet.Write(msg_id());
  packet.Write(check_sum);
  packet.Write(remote_rudp_id);
}

void PacketBase::ReadPacket(RawPacket& packet) {
  packet.Read(check_sum);
  packet.Read(remote_rudp_id);
}

std::string PacketBase::Text() const {
  return Format("[{0}, msg_id: {1}, check_sum: {2}, remote_rudp_id: {3}]", ClassName(typeid(*this)), msg_id(),
                check_sum, remote_rudp_id);
}

// --- the messages in data packets

void CSRudpCorePacket::WritePacket(RawPacket& packet) const {
  // The type of each constant decides how many bytes Write() appends, so another type would change
  // the layout. From server_id to zone_id that is 4 + 1 + 4 + 1 + 4 + 4 + 4 = 22.
  constexpr uint32_t server_id = 0, open_plat_type = 5, zone_id = 1;
  constexpr uint8_t server_type = 0, tars_msg_type = E_MSG_TYPE_REQUEST;
  const std::string record = tarsStruct ? tarsStruct->Encoded() : "";
  const auto recordSize = uint32_t(record.size());
  // Two lengths come first, and each counts the bytes after it. Without a record, they leave out recordSize.
  constexpr uint32_t lengthSize = 4, fieldsSize = 22;  // bytes; the fields are those from server_id to zone_id
  // A record of 10 bytes gives 22 + 4 + 10 = 36 here, and the length written before it is 40.
  const uint32_t length = fieldsSize + (tarsStruct ? lengthSize + recordSize : 0);
  packet.Write(lengthSize + length);
  packet.Write(length);
  packet.Write(server_id);
  packet.Write(server_type);
  packet.Write(tars_msg_id);
  packet.Write(tars_msg_type);
  packet.Write(uin);
  packet.Write(open_plat_type);
  packet.Write(zone_id);
  packet.Write(recordSize);
  packet.WriteBytes(record);
}

void RUDP_CS_Data::WritePacket(RawPacket& packet) {
  PacketOf::WritePacket(packet);
  RudpCorePacket.WritePacket(packet);
}

// For the log: "00-1F-A0".
static std::string HexDump(std::string_view bytes) {
  std::string text;
  for (const char byte : bytes) {
    constexpr const char* digits = "0123456789ABCDEF";
    if (!text.empty()) text += '-';
    text += digits[uint8_t(byte) >> 4];
    text += digits[byte & 15];
  }
  return text;
}

// Three lengths are read and ignored, since the record ends with the datagram.
void SCRudpCorePacket::ReadPacket(RawPacket& packet) {
  uint32_t ignoredLength;
  packet.Read(ignoredLength);
  packet.Read(ignoredLength);
  packet.Read(tars_msg_id);
  packet.Read(tars_msg_type);
  packet.Read(uin);
  packet.Read(ignoredLength);
  // The copy includes the read position, so bytes.Remaining() is the record later, and
  // bytes.Consumed() is what came before it.
  bytes = packet;
}

Ref<TarsStruct> SCRudpCorePacket::DecodeRecord() const {
  std::string problem;
  try {
    if (auto record = ProtobufMsgID::BytesToTarsStruct(E_MSG_ID(tars_msg_id), bytes.Remaining())) return record;
  } catch (const Failure& failure) { problem = std::string(" ") + failure.what(); }
  // A null record leads here as well as a Failure, but only the latter fills `problem`. The dump
  // ends where the record begins.
  Diagnostic::Error("SCRudpCorePacket ReadPacket error:{0}{1}", HexDump(bytes.Consumed()), problem);
  return nullptr;
}

void RUDP_SC_Data::ReadPacket(RawPacket& packet) {
  PacketOf::ReadPacket(packet);
  RudpCorePacket.ReadPacket(packet);
}

void RUDP_SC_DataNAck::WritePacket(RawPacket& packet) {
  PacketOf::WritePacket(packet);
  packet.Write(uint16_t(loss_ids.size()));
  for (const int16_t offset : loss_ids) packet.Write(offset);
}

void RUDP_SC_DataNAck::ReadPacket(RawPacket& packet) {
  PacketOf::ReadPacket(packet);
  uint16_t count;
  packet.Read(count);
  // Checked before the resize: a count of 3 with only 5 bytes left fails before the list grows.
  if (packet.Remaining().size() < count * sizeof(int16_t)) throw Failure("the packet ends within a field");
  loss_ids.resize(count);
  for (int16_t& offset : loss_ids) packet.Read(offset);
}

// --- reading any packet

template <class Packet>
static Ref<PacketBase> MakePacket() {
  return Make<Packet>();
}

Ref<PacketBase> PacketReader::GetPacket(std::string_view datagram) {
  // Ids that only the client sends are left out, so they end in the Failure below. eRUDP_CS_DATA
  // goes both ways, but a received one has the server's layout.
  static constexpr struct {
    uint8_t id;
    Ref<PacketBase> (*make)();
  } kinds[] = {{eRUDP_SC_SYN2, MakePacket<RUDP_SC_Syn2Packet>},     {eRUDP_SC_FIN2, MakePacket<RUDP_SC_FIN2>},
               {eRUDP_SC_KEEPALIVE, MakePacket<RUDP_SC_KEEPALIVE>}, {eRUDP_CS_DATA, MakePacket<RUDP_SC_Data>},
               {eRUDP_SC_DataAck, MakePacket<RUDP_SC_DataAck>},     {eRUDP_DataNAck, MakePacket<RUDP_SC_DataNAck>}};
  RawPacket bytes(datagram);
  uint8_t title, id;
  bytes.Read(title);
  bytes.Read(id);
  for (const auto& kind : kinds) {
    if (kind.id != id) continue;
    const Ref<PacketBase> packet = kind.make();
    packet->ReadPacket(bytes);
    return packet;
  }
  throw Failure(Format("PacketReader GetPacket error :{0} Invalid packet id {0}", id));
}
