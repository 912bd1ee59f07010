// The ids of all messages, and the record that belongs to each. message_list.inc has the list.
#pragma once

#include "proto/tars.h"

enum class E_MSG_ID : int32_t {
#define MSG(id, name, request, reply) name = id,
#include "proto/message_list.inc"
#undef MSG
};

const char* NameOf(E_MSG_ID id);  // "": no such message

struct ProtobufMsgID {
  // Decodes a message from the server. Null, and an error in the log: the message has no record. Throws if it is
  // damaged.
  static Ref<TarsStruct> BytesToTarsStruct(E_MSG_ID id, std::string_view body);
  static const std::type_info* ServerRecordType(E_MSG_ID id);  // that the server sends; null: none
  static const std::type_info* ClientRecordType(E_MSG_ID id);  // that the client sends; null: none
};
