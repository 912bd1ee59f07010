// Reads and writes messages in protocol buffers whose fields are only known by their numbers. Older servers send some.
// Nothing here calls this, because today's servers don't.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/formats/protobuf.h"

struct PbcField {
  uint64_t number;
  Protobuf::WireType kind;
  uint64_t value = 0;  // only of a varint
  std::string bytes;   // of all other kinds. A group has its end mark here, too
};
using PbcMessage = std::vector<PbcField>;

struct protobuf_pbc {
  static PbcMessage decode(std::string_view buffer, int length);  // of the first `length` bytes. Throws if damaged
  static std::string encode(const PbcMessage& message);
};
