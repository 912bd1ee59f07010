// Messages as bytes of the lobby connection. A frame is a length, and then an envelope with the message's id and its
// encoded record. In the client's frames, "qv" and a constant number stand between them.
#pragma once

#include <atomic>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "proto/messages.h"

struct MsgPackage {
  E_MSG_ID eMsgID{};
  int32_t eMsgType = 0;     // an E_MSG_TYPE, such as a reply or a notification
  Ref<TarsStruct> msgBody;  // null: couldn't be decoded
};

struct MsgEncoder {
  static std::string encodeRequest(const TarsStruct& body, E_MSG_ID id);  // an envelope; main thread
  static std::string encodeNetMsg(std::string_view envelope);             // a frame
};

// Cuts the byte stream of one connection into the server's envelopes. The receiving thread does that; the main thread
// fetches the envelopes and decodes them.
class MsgDecoder {
 public:
  MsgDecoder();
  void DecoderFromByteArray(std::string_view chunk);   // the next bytes. Throws if the stream is damaged
  void AddToMsgQueue(std::string envelope);            // throws if too many wait to be fetched
  std::vector<std::string> FetchAllMsgQueue();         // the envelopes that have come since the last call
  int64_t LastMsgTime() const { return lastMsgTime; }  // monotonic, ns, of the last complete frame

  static MsgPackage DecodePackage(std::string_view envelope);  // logs a message that can't be decoded
  static E_MSG_ID IdOf(std::string_view envelope);             // of its message, without decoding that
  static constexpr std::size_t maxQueueSize = 16 << 20;        // bytes of waiting envelopes; the same in QVNetwork
  // The memory that an envelope counts for. Even an empty one takes some.
  static std::size_t MemorySize(const std::string& envelope) { return envelope.size() + 64; }

 private:
  bool decodePackages(std::string_view& remaining);

  std::string memroyStream;  // the next frame, as far as it has come
  std::atomic<int64_t> lastMsgTime;
  std::mutex lock;  // for msgQueue and msgQueueSize
  std::vector<std::string> msgQueue;
  std::size_t msgQueueSize = 0;  // bytes
};
