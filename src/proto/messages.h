// The messages of both connections, by number.
#pragma once

#include "proto/tars.h"

enum class E_MSG_ID : int32_t {
#define MSG(id, name, request, reply) name = id,
#include "proto/message_list.inc"
#undef MSG
};

const char* NameOf(E_MSG_ID id);  // "" for a number that is no message

struct ProtobufMsgID {
  static Ref<TarsStruct> BytesToTarsStruct(E_MSG_ID id, std::string_view body);  // none without a record; may throw
  static const std::type_info* RecordOf(E_MSG_ID id);                            // of what comes from the server
  static const std::type_info* RequestOf(E_MSG_ID id);                           // of what the client sends
};
