/*
 * Wraps a record in an envelope and the envelope in a frame for sending, and undoes this in
 * separate steps for receiving. Incoming bytes gather until a frame is complete; its envelope then
 * waits in a locked queue, still encoded, until it is fetched. A bad frame length throws, since
 * the next frame's start is then unknown, while a bad envelope only costs its own message.
 */
#include "net/lobby_codec.h"

#include <utility>

#include "core/config/build.h"
#include "core/log/diagnostic.h"
#include "net/rudp_packets.h"
#include "net/session.h"
#include "platform/clock.h"
#include "proto/enums.h"
#include "proto/envelope.h"

std::string MsgEncoder::encodeRequest(const TarsStruct& body, E_MSG_ID id) {
  const auto envelope = Make<TCSPackage>();
  envelope->eOpenPlatType = E_OPEN_PLAT_TYPE_TRAVIK;
  envelope->uUin = Session::Uin;
  envelope->sOpenID = Session::OpenId;
  envelope->iZoneID = Session::ZoneId;
  envelope->iClientVer = Build::versionNumber();
  envelope->iMsgID = int32_t(id);
  envelope->eMsgType = E_MSG_TYPE_REQUEST;
  const std::string bytes = body.Encoded();
  envelope->vecMsgBody.assign(bytes.begin(), bytes.end());
  return envelope->Encoded();
}

std::string MsgEncoder::encodeNetMsg(std::string_view envelope) {
  RawPacket frame;
  constexpr std::size_t headerSize = 10;  // bytes: the length, "qv" and the constant number
  // The length counts the header too: an envelope of 100 bytes gives 110.
  frame.Write(uint32_t(headerSize + envelope.size()));
  frame.WriteBytes("qv");
  // The explicit size keeps the zero bytes, at the first of which a plain C string would end.
  frame.WriteBytes({"\1\0\0\0", 4});
  frame.WriteBytes(envelope);
  return frame.Bytes();
}

MsgDecoder::MsgDecoder() : lastMsgTime(Clock::Get().MonotonicNs()) {}

void MsgDecoder::DecoderFromByteArray(std::string_view chunk) {
  memroyStream += chunk;
  std::string_view remaining = memroyStream;
  while (decodePackages(remaining)) lastMsgTime = Clock::Get().MonotonicNs();
  // Erases the finished frames only now, because `remaining` points into memroyStream. With 30
  // bytes of whole frames and 10 of the next, 30 go. A throw skips this, so don't use the decoder
  // afterwards: it would queue the same frames again.
  memroyStream.erase(0, memroyStream.size() - remaining.size());
}

// Removes one frame from the beginning of `remaining`, and queues its envelope. False: the frame isn't complete yet.
bool MsgDecoder::decodePackages(std::string_view& remaining) {
  constexpr uint32_t lengthSize = 4, longestFrame = 16 << 20;
  if (remaining.size() < lengthSize) return false;
  uint32_t length;
  RawPacket(remaining.substr(0, lengthSize)).Read(length);
  // Such a length is negative as int32_t. It has to be tested before the limits below, which would
  // throw for it.
  const bool isErrorCode = length >> 31;
  if (isErrorCode) {  // comes in place of a frame, and counts as a message that can't be decoded
    Diagnostic::Error("[ERROR]decodePackages pkgSize:{0}", int32_t(length));
    AddToMsgQueue("");
    remaining.remove_prefix(lengthSize);
    return true;
  }
  // The length includes its own four bytes, so a smaller one would make the subtraction below wrap
  // around.
  if (length < lengthSize || length > longestFrame) throw Failure("a frame of " + std::to_string(length) + " bytes");
  if (remaining.size() < length) return false;
  AddToMsgQueue(std::string(remaining.substr(lengthSize, length - lengthSize)));
  remaining.remove_prefix(length);
  return true;
}

void MsgDecoder::AddToMsgQueue(std::string envelope) {
  const std::lock_guard hold(lock);
  // Tested before adding, so the last envelope may exceed the limit.
  if (msgQueueSize > maxQueueSize) throw Failure("more messages than anybody reads");
  // Has to come before the move, which may leave the envelope empty.
  msgQueueSize += MemorySize(envelope);
  msgQueue.push_back(std::move(envelope));
}

std::vector<std::string> MsgDecoder::FetchAllMsgQueue() {
  const std::lock_guard hold(lock);
  msgQueueSize = 0;
  return std::exchange(msgQueue, {});
}

E_MSG_ID MsgDecoder::IdOf(std::string_view envelope) {
  const auto package = Make<TSCPackage>();
  try {
    package->ReadFrom(envelope);
  } catch (const Failure&) {}  // DecodePackage() logs it when the message is delivered
  return E_MSG_ID(package->iMsgID);
}

MsgPackage MsgDecoder::DecodePackage(std::string_view envelope) {
  const auto package = Make<TSCPackage>();
  MsgPackage message;
  try {
    package->ReadFrom(envelope);
    // Set before the body is decoded, so a message whose body fails still has its id and type.
    message = {.eMsgID = E_MSG_ID(package->iMsgID), .eMsgType = package->eMsgType};
    const auto* const body = reinterpret_cast<const char*>(package->vecMsgBody.data());
    message.msgBody = ProtobufMsgID::BytesToTarsStruct(message.eMsgID, {body, package->vecMsgBody.size()});
    if (message.msgBody) return message;
    Diagnostic::Error("DecodePackage poackageRet.msgBody is null");
    Diagnostic::Error("MainThreadDecode MsgDecoder.decodePackage return error pkg size:{0}", envelope.size());
    if (package->iMsgID == 0) {
      Diagnostic::Error("MainThreadDecode MsgDecoder.decodePackage return[0] error pkg size:{0}", envelope.size());
    }
  } catch (const Failure& failure) { Diagnostic::Error("MainThreadDecode Exception condition={0}", failure.what()); }
  return message;
}
