// Messages of a hostile server, with the records of both connections: each is read, logged, and written again.
#include <cstdlib>

#include "platform/failure.h"
#include "proto/messages.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, std::size_t size) {
  if (size < 2) return 0;
  const auto id = E_MSG_ID(data[0] << 8 | data[1]);
  const std::string_view body(reinterpret_cast<const char*>(data) + 2, size - 2);
  try {
    const Ref<TarsStruct> record = ProtobufMsgID::BytesToTarsStruct(id, body);
    if (!record) return 0;
    record->GetString();
    const std::string bytes = record->Encoded();
    if (ProtobufMsgID::BytesToTarsStruct(id, bytes)->Encoded() != bytes)
      std::abort();  // the client reads what it has written
  } catch (const Failure&) {}
  return 0;
}
