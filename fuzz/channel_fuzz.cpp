// Datagrams of a hostile battle server, and the byte stream of a hostile lobby server, which arrives in two pieces.
#include "net/lobby_codec.h"
#include "net/rudp_packets.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, std::size_t size) {
  if (size < 1) return 0;
  const std::string_view bytes(reinterpret_cast<const char*>(data) + 1, size - 1);
  try {
    const Ref<PacketBase> packet = PacketReader::GetPacket(bytes);
    packet->Text();
  } catch (const Failure&) {}
  MsgDecoder stream;
  const std::size_t firstPiece = data[0] % size;  // its length
  try {
    stream.DecoderFromByteArray(bytes.substr(0, firstPiece));
    stream.DecoderFromByteArray(bytes.substr(firstPiece));
  } catch (const Failure&) {}
  for (const std::string& envelope : stream.FetchAllMsgQueue()) MsgDecoder::DecodePackage(envelope);
  return 0;
}
