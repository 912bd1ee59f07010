#include "proto/tars.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

#include "platform/failure.h"
#include "platform/text.h"
#include "proto/tars_visitors.h"

static constexpr int deepestNesting = 64;
// The most records and elements of lists in a message. A record of two bytes may need hundreds in memory, so a hostile
// message could take all of it.
static constexpr int mostParts = 100'000;

// Convert between a number and its bytes, the highest first. PutBigEndian always writes 8 bytes, which is faster.
static void PutBigEndian(char* bytes, uint64_t value, int size) {
  value = __builtin_bswap64(value << (64 - size * 8));
  std::memcpy(bytes, &value, sizeof value);
}
template <class T>
static T FromBigEndian(const char* bytes) {
  uint64_t value = 0;
  std::memcpy(&value, bytes, sizeof(T));
  return T(__builtin_bswap64(value) >> (64 - sizeof(T) * 8));
}

// --- writing

void TarsWriter::Flush() {
  bytes.append(gathered, at);
  at = gathered;
}

void TarsWriter::ThrowNoRecord() { throw Failure("a list of records holds none"); }

void TarsWriter::Piece(int tag, Wire type, uint64_t value, int size) {
  char* const next = PutHead(tag, type);
  PutBigEndian(next, value, size);
  MoveTo(next + size);
}

void TarsWriter::Put(int tag, int64_t value) {
  if (value == 0) return Head(tag, Wire::Zero);
  const Wire type = value == int8_t(value)    ? Wire::Int8
                    : value == int16_t(value) ? Wire::Int16
                    : value == int32_t(value) ? Wire::Int32
                                              : Wire::Int64;
  Piece(tag, type, uint64_t(value), 1 << int(type));
}

void TarsWriter::Put(int tag, float value) { Piece(tag, Wire::Float, std::bit_cast<uint32_t>(value), 4); }

void TarsWriter::Put(int tag, const std::string& value) {
  value.size() <= 255 ? Piece(tag, Wire::String1, value.size(), 1) : Piece(tag, Wire::String4, value.size(), 4);
  if (value.size() <= std::size_t(std::end(gathered) - at)) {
    MoveTo(std::copy(value.begin(), value.end(), at));
  } else {
    Flush();
    bytes += value;
  }
}

// --- reading

[[noreturn, gnu::noinline]] static void ThrowMismatch() { throw Failure("type mismatch."); }
[[noreturn, gnu::noinline]] static void ThrowTooLong(int32_t length) {
  throw Failure("string too long: " + std::to_string(length));
}
[[noreturn, gnu::noinline]] static void ThrowEnd() { throw Failure("the data ends within a field"); }

inline const char* TarsReader::Take(std::size_t size) {
  if (size > Left()) ThrowEnd();
  return std::exchange(at, at + size);
}

template <class T>
T TarsReader::TakeNumber() {
  return FromBigEndian<T>(Take(sizeof(T)));
}

inline void TarsReader::ReadHead() {
  const auto head = TakeNumber<uint8_t>();
  type = Wire(head & 15);
  headTag = head >> 4;
  if (headTag == 15) headTag = TakeNumber<uint8_t>();
}

void TarsReader::ReadElementHead() {
  ReadHead();
  if (headTag != 0) ThrowMismatch();
}

// Fields come in the order of their tags. Skips unknown fields before the wanted one; they are from a newer server.
bool TarsReader::Search(int tag, FieldRule rule) {
  while (at != end) {
    const char* const head = at;
    ReadHead();
    if (headTag == tag && type != Wire::End) return true;
    if (type == Wire::End || headTag > tag) {
      at = head;
      break;
    }
    Skip(0);
  }
  if (rule == FieldRule::Required) throw Failure("require field not exist.");
  return false;
}

int64_t TarsReader::LongNumber(Wire largest) {
  if (type > largest) ThrowMismatch();
  switch (type) {
    case Wire::Int8: return TakeNumber<int8_t>();  // throws: comes here only if no byte is left
    case Wire::Int16: return TakeNumber<int16_t>();
    case Wire::Int32: return TakeNumber<int32_t>();
    default: return TakeNumber<int64_t>();
  }
}

void TarsReader::Get(float& value) {
  if (type != Wire::Float && type != Wire::Zero) ThrowMismatch();
  value = type == Wire::Zero ? 0 : std::bit_cast<float>(TakeNumber<uint32_t>());
}

std::size_t TarsReader::Count() {  // throws if there are fewer bytes than elements
  ReadHead();
  const int64_t count = Number(Wire::Int32);
  if (count < 0 || uint64_t(count) > Left()) throw Failure("size invalid: " + std::to_string(count));
  return std::size_t(count);
}

std::size_t TarsReader::ListCount() {
  if (type != Wire::List) ThrowMismatch();
  return Count();
}

std::string_view TarsReader::Text() {
  if (type != Wire::String1 && type != Wire::String4) ThrowMismatch();
  const int32_t length = type == Wire::String1 ? TakeNumber<uint8_t>() : TakeNumber<int32_t>();
  if (length < 0 || length > 104857600) ThrowTooLong(length);  // 100 MiB
  return {Take(std::size_t(length)), std::size_t(length)};
}

std::string_view TarsReader::RawBytes() {  // of a simple list
  ReadHead();
  if (type == Wire::Zero) return {};
  if (type != Wire::Int8) ThrowMismatch();
  const std::size_t count = Count();
  return {Take(count), count};
}

void TarsReader::GetRawBytes(List<uint8_t>& list) {
  const std::string_view raw = RawBytes();
  list.assign(raw.begin(), raw.end());
}

void TarsReader::CountPart() {
  if (++parts > mostParts) throw Failure("too many parts in one message");
}

void TarsReader::BeginRecord() {
  if (type != Wire::Begin) ThrowMismatch();
  if (++depth > deepestNesting) throw Failure("records nested too deep");
  CountPart();
}

void TarsReader::Skip(int level) {
  if (level > deepestNesting) throw Failure("fields nested too deep");
  switch (type) {
    case Wire::Int8:
    case Wire::Int16:
    case Wire::Int32:
    case Wire::Int64: Take(std::size_t(1) << int(type)); break;
    case Wire::Float: Take(4); break;
    case Wire::Double: Take(8); break;
    case Wire::String1:
    case Wire::String4: Text(); break;
    case Wire::Map:
      for (std::size_t count = Count() * 2; count > 0; --count) ReadHead(), Skip(level + 1);
      break;
    case Wire::List:
      for (std::size_t count = Count(); count > 0; --count) ReadHead(), Skip(level + 1);
      break;
    case Wire::Begin: SkipToEnd(level + 1); break;
    case Wire::End:
    case Wire::Zero: break;
    case Wire::SimpleList: RawBytes(); break;
    default: ThrowMismatch();
  }
}

void TarsReader::SkipToEnd(int level) {
  for (;;) {
    ReadHead();
    if (type == Wire::End) return;
    Skip(level);
  }
}

// --- printing

std::string TarsPrinter::Shown(float value) { return Format("{0}", value); }

void TarsPrinter::Name(const char* name) { Tabs() += std::string(name) + ": "; }

void TarsPrinter::Line(const char* name, const std::string& value) {
  Name(name);
  text += value + "\n";
}

void TarsPrinter::Record(const TarsStruct* record) {
  if (!record) {
    text += "null\n";
    return;
  }
  text += "{\n";
  ++level;
  record->Visit(*this);
  --level;
  Tabs() += "}\n";
}

bool TarsPrinter::BeginList(const char* name, bool present, std::size_t count) {
  Name(name);
  text += !present ? "null\n" : std::to_string(count) + (count ? ", [\n" : ", []\n");
  if (count != 0) ++level;
  return count != 0;
}

void TarsPrinter::EndList() {
  --level;
  Tabs() += "]\n";
}

// --- a whole record

void TarsStruct::WriteTo(std::string& bytes) const {
  TarsWriter writer(bytes);
  Visit(writer);
}

void TarsStruct::ReadFrom(std::string_view bytes) {
  TarsReader reader(bytes);
  Visit(reader);
}

std::string TarsStruct::Encoded() const {
  std::string bytes;
  WriteTo(bytes);
  return bytes;
}

std::string TarsStruct::GetString() const {
  std::string text;
  TarsPrinter printer(text);
  Visit(printer);
  return text;
}
