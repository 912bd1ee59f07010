// How messages stand in the byte stream of the lobby connection. Both directions begin with a length, and each message
// lies in an envelope; only the client's frames have a mark and a serial number in between.
#pragma once

#include <atomic>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "proto/messages.h"

struct MsgPackage {
  E_MSG_ID eMsgID{};
  int32_t eMsgType = 0;     // an E_MSG_TYPE: whether somebody has asked for it
  Ref<TarsStruct> msgBody;  // none when it could not be decoded
};

struct MsgEncoder {
  static std::string encodeRequest(const TarsStruct& body, E_MSG_ID id);  // main thread: it names the account
  static std::string encodeNetMsg(std::string_view envelope);
};

// Cuts the server's frames out of the stream of one connection. The receiver's thread fills it, the main thread empties
// it and does the decoding.
class MsgDecoder {
 public:
  MsgDecoder();
  void DecoderFromByteArray(std::string_view chunk);   // fails when no frame can follow any more
  void AddToMsgQueue(std::string envelope);            // fails when nobody reads them
  std::vector<std::string> FetchAllMsgQueue();         // envelopes
  int64_t LastMsgTime() const { return lastMsgTime; }  // monotonic, of the last whole frame

  static MsgPackage DecodePackage(std::string_view envelope);
  static E_MSG_ID IdOf(std::string_view envelope);
  static constexpr std::size_t mostUnread = 16 << 20;  // bytes that may wait here, and with who fetches them
  static std::size_t RoomOf(const std::string& envelope) {
    return envelope.size() + 64;
  }  // also an empty one takes some

 private:
  bool decodePackages(std::string_view& unread);

  std::string memroyStream;
  std::atomic<int64_t> lastMsgTime;
  std::mutex lock;
  std::vector<std::string> msgQueue;
  std::size_t msgQueueSize = 0;  // bytes
};
