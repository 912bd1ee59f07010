/*
 * Builds a constant table from the message list and looks up in it, by id, a message's name and
 * the records that the server and the client send. To decode a message, its row makes an empty
 * record, which then fills itself from the body.
 */
#include "proto/messages.h"

#include <algorithm>

#include "core/log/diagnostic.h"
#include "proto/record_headers.inc"

namespace {

struct Message {
  E_MSG_ID id;
  const char* name;
  Ref<TarsStruct> (*make)();
  const std::type_info *serverRecord, *clientRecord;  // that the server and the client send
};
struct NoRecord {};

template <class T>
Ref<TarsStruct> MakeRecord() {
  // A message without a record still gets a function to call, one that returns null.
  if constexpr (std::is_same_v<T, NoRecord>)
    return nullptr;
  else
    return Make<T>();
}

constexpr Message messages[] = {
#define MSG(id, name, request, reply) {E_MSG_ID::name, #name, MakeRecord<reply>, &typeid(reply), &typeid(request)},
#include "proto/message_list.inc"
#undef MSG
};
// Find() searches by halves, which needs strictly rising ids: 5, 7, 7 stops the build.
static_assert(std::ranges::adjacent_find(messages, std::ranges::greater_equal{}, &Message::id) == std::end(messages),
              "message_list.inc has each number once, in their order");

const Message* Find(E_MSG_ID id) {
  const auto found = std::ranges::lower_bound(messages, id, {}, &Message::id);
  return found != std::end(messages) && found->id == id ? found : nullptr;
}

}  // namespace

const char* NameOf(E_MSG_ID id) {
  const Message* const message = Find(id);
  return message ? message->name : "";
}

const std::type_info* ProtobufMsgID::ServerRecordType(E_MSG_ID id) {
  const Message* const message = Find(id);
  // Null stands for an unknown id as well as for a message listed with NoRecord.
  return message && *message->serverRecord != typeid(NoRecord) ? message->serverRecord : nullptr;
}

const std::type_info* ProtobufMsgID::ClientRecordType(E_MSG_ID id) {
  const Message* const message = Find(id);
  return message && *message->clientRecord != typeid(NoRecord) ? message->clientRecord : nullptr;
}

Ref<TarsStruct> ProtobufMsgID::BytesToTarsStruct(E_MSG_ID id, std::string_view body) {
  const Message* const message = Find(id);
  Ref<TarsStruct> record = message ? message->make() : nullptr;
  if (record) {
    record->ReadFrom(body);
  } else {
    // An unknown id has no name, so its number is logged.
    Diagnostic::Error("BytesToTarsStruct error 找不到对应的结构！！id:{0}",
                      message ? message->name : std::to_string(int(id)));
  }
  return record;
}
