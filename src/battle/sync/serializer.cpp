/*
 * Writes values into a growing buffer and reads them back from a view of bytes that the reader
 * doesn't own. Both keep a position that moves with each value. A text is stored as a 4-byte
 * length and its bytes, a list count in 2 bytes. Peek methods leave the position alone, and reads
 * past the end throw a Failure from At().
 */
#include "battle/sync/serializer.h"

#include <algorithm>

#include "platform/text.h"

static constexpr int lengthSize = 4;  // bytes of the length before a text

Serializer Serializer::FromBytes(std::string bytes, bool append) {
  Serializer writer(0);
  writer._data = std::move(bytes);
  // Without append the position isn't moved to the end, so writing replaces the given bytes.
  if (append) writer._position = writer.Capacity();
  return writer;
}

Serializer Serializer::FromString(std::string_view value) {
  Serializer writer;
  writer.Write(value);
  return writer;
}

void Serializer::Write(std::string_view value) {
  if (value.size() > INT32_MAX) throw Failure("a text is too long to be written");
  Write(int32_t(value.size()));
  Append(value);
}

void Serializer::WriteCount(std::size_t count) {
  if (count > UINT16_MAX) throw Failure(Format("a list of {0} is too long to be written", count));
  Write(uint16_t(count));
}

void Serializer::WriteBytes_255(const ByteArray& bytes) {
  // Null and empty both become a count of 0, and ReadBytes() returns null for it.
  const std::size_t count = bytes ? bytes->size() : 0;
  if (count > 255) throw Failure("Input Cmd len should less then 255");
  Write(uint8_t(count));
  if (count > 0) Append({reinterpret_cast<const char*>(bytes->data()), count});
}

void Serializer::ResizeIfNeed(int newSize) {
  std::size_t size = _data.size();
  if (newSize <= int(size)) return;
  // Doubles until it fits: 16 bytes grow to 64 when 50 are needed. Starts from at least 1, as
  // doubling 0 would never end.
  for (size = std::max<std::size_t>(size, 1); size < std::size_t(newSize);) size *= 2;
  _data.resize(size);
}

void Serializer::Append(std::string_view bytes) {
  // Compared in 64 bits before adding, so the int position can't overflow.
  if (int64_t(bytes.size()) > INT32_MAX - int64_t(_position)) throw Failure("too much is written at once");
  ResizeIfNeed(_position + int(bytes.size()));
  std::copy(bytes.begin(), bytes.end(), _data.begin() + _position);
  _position += int(bytes.size());
}

void Deserializer::SetSource(std::string_view source, int offset, int end) {
  _data = source;
  _position = _offset = offset;
  _dataSize = end;
}

std::string_view Deserializer::At(int ahead, int64_t size) const {
  // In 64 bits, so a huge length can't wrap around and pass the check.
  const int64_t from = int64_t(_position) + ahead;
  if (from < 0 || size < 0 || from + size > int64_t(_data.size())) throw Failure("the data ends within a value");
  return _data.substr(std::size_t(from), std::size_t(size));
}

TSVector2 Deserializer::ReadTSVector2() {
  // Braces fix the order of evaluation: x is read before y.
  return AllOrNothing([this] { return TSVector2{ReadFP(), ReadFP()}; });
}

TSVector Deserializer::ReadTSVector3() {
  return AllOrNothing([this] { return TSVector{ReadFP(), ReadFP(), ReadFP()}; });
}

std::string Deserializer::PeekString() const {
  const int32_t length = Peek<int32_t>();
  return length <= 0 ? "" : ToUtf8(ToUtf16(At(lengthSize, length)));  // there and back: replaces invalid UTF-8
}

std::string Deserializer::ReadString() {
  std::string text = PeekString();
  // Uses the stored length, not text.size(), which changes when invalid UTF-8 is replaced. A
  // negative length counts as 0.
  _position += lengthSize + std::max(0, Peek<int32_t>());
  return text;
}

std::string Deserializer::PeekString(int maxLength) const {
  const int32_t length = Peek<int32_t>();     // in bytes
  constexpr int64_t maxBytesOfCharacter = 3;  // in UTF-8: Chinese ones have as many
  // A cheap limit before converting: with maxLength 10, more than 30 bytes can't fit. The exact
  // check below counts UTF-16 units, so an emoji of 4 bytes counts as two.
  if (length <= 0 || length > maxBytesOfCharacter * maxLength) return "";
  std::string text = PeekString();
  return int64_t(ToUtf16(text).size()) <= maxLength ? text : "";
}

std::string Deserializer::ReadString(int maxLength) {
  std::string text = PeekString(maxLength);  // empty if it is too long
  _position += lengthSize + (text.empty() ? 0 : Peek<int32_t>());
  return text;
}

bool Deserializer::TryReadString(std::optional<std::string>& value) {
  value.reset();
  // The length itself must be there before it can be peeked at. If either check fails, the
  // position hasn't moved.
  if (AvailableBytes() < lengthSize) return false;
  if (AvailableBytes() < lengthSize + int64_t(Peek<int32_t>())) return false;
  value = ReadString();
  return true;
}

bool Deserializer::TryReadStringArray(std::optional<std::vector<std::string>>& value) {
  value.reset();
  uint16_t count;
  if (!TryRead(count)) return false;
  std::vector<std::string> list;
  while (list.size() < count) {
    std::optional<std::string> text;
    if (!TryReadString(text)) return false;
    list.push_back(std::move(*text));
  }
  // Set only once all texts are read, so callers never get part of a list. After a false, the
  // position isn't put back.
  value = std::move(list);
  return true;
}

ByteArray Deserializer::ReadBytes(int countSize) {
  const int count = countSize == 1 ? Peek<uint8_t>() : Peek<uint16_t>();
  // Checks the range before the position moves, so a failure leaves the reader where it was.
  const std::string_view bytes = At(countSize, count);
  _position += countSize + count;
  if (count == 0) return {};
  return std::vector<uint8_t>(bytes.begin(), bytes.end());
}

std::string Deserializer::GetBytes(int count) {
  std::string bytes(At(0, count));
  _position += count;
  return bytes;
}

std::string Deserializer::GetRemainingBytes() {
  std::string bytes(At(0, AvailableBytes()));
  _position = int(_data.size());
  return bytes;
}

bool Deserializer::SkipLen(int64_t len) {
  // Negative steps go back, at most to 0: at position 10 of 50, -10 to 40 are allowed.
  if (len > int64_t(_dataSize) - _position || len < -int64_t(_position)) {
    throw Failure(
        Format("Skip len is out of range _dataSize:{0} _position:{1}  skipLen:{2}", _dataSize, _position, len));
  }
  _position += int(len);
  return true;
}
