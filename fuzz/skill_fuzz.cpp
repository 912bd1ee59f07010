// Skill files, and the packed messages of the battle. Damaged ones are refused; all others can be written again.
#include <cstdlib>

#include "battle/skilldata/map_records.h"
#include "battle/sync/compressor.h"
#include "battle/sync/network_mgr.h"
#include "platform/failure.h"

template <class R>
static void ReadAndWrite(std::string_view bytes) {
  try {
    const std::string written = R::SerializeToBytes(*R::Deserialize(bytes));
    // The input itself isn't compared, since other bytes may decode to the same record. Only the
    // written form must reproduce itself. An abort isn't an exception, so the catch below can't
    // hide it.
    if (R::SerializeToBytes(*R::Deserialize(written)) != written) std::abort();
  } catch (const Failure&) {}
}

static void ReadAndWriteMessage(std::string_view bytes) {
  try {
    const uint16_t id = Deserializer(bytes).ReadUInt16();
    // The first two bytes select the kind of message, and its body starts behind them.
    const Ref<BaseMsg> message = MessagePacker::DeserializeFrom(id, bytes.substr(2));
    if (!message) return;
    const std::string written = message->ToBytes();
    if (MessagePacker::DeserializeFrom(id, written)->ToBytes() != written) std::abort();
  } catch (const Failure&) {}
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, std::size_t size) {
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  ReadAndWrite<QVSkillEditor::Skill>(bytes);
  ReadAndWrite<QVSkillEditor::MapEventData>(bytes);
  ReadAndWriteMessage(bytes);
  try {
    // The reads share one position, so the decompressor gets only what the three before it leave.
    // A Failure in one skips the rest.
    Deserializer reader(bytes);
    reader.ReadString();
    reader.ReadArray<std::string>();
    reader.ReadBytes();
    Compressor::Decompress(reader.GetRemainingBytes());
  } catch (const Failure&) {}
  return 0;
}
