// Messages in protocol buffers without a record of their own, such as older servers send: only the numbers of their
// fields are known. Nothing here calls it, since the servers of today send none: it is for who connects to an older
// one.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/formats/protobuf.h"

struct PbcField {
  uint64_t number;
  Protobuf::Kind kind;
  uint64_t value = 0;  // of a varint
  std::string bytes;   // of all others: a text or message as it is, a group to its end
};
using PbcMessage = std::vector<PbcField>;

struct protobuf_pbc {
  static PbcMessage decode(std::string_view buffer, int length);  // may throw
  static std::string encode(const PbcMessage& message);
};
