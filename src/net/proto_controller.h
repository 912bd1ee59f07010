// The lobby connection's messages, each with its record.
#pragma once

#include "net/message_router.h"

class ProtoController : public MessageRouter<ProtoController> {
 public:
  // Any thread; the sender leaves the record alone from here on. Connects again when there is no connection, and the
  // message waits for it.
  static void sendMsg(E_MSG_ID id, Ref<TarsStruct> record);
  static inline void (*onSend)(const TarsStruct& record) = nullptr;  // for who wants to look, also without a server
};

// What the player is told when a server refuses.
struct ProtoErrorTip {
  static std::string GetErrorText(int code);
  static void ShowTips(int code);
};
