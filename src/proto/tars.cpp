/*
 * Encodes records as tagged binary fields, decodes them, and prints them as text. WriteTo(),
 * ReadFrom() and GetString() each hand a visitor to the record's Visit(), which passes it the
 * fields. A field is a head with type and tag, then its value, with numbers in big-endian order.
 * The reader keeps the last head in fieldType and fieldTag, so each value must be read before the
 * next head. Data that doesn't fit throws a Failure.
 */
#include "proto/tars.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

#include "platform/failure.h"
#include "platform/text.h"
#include "proto/tars_visitors.h"

static constexpr int maxNesting = 64;
// Of records and elements of lists in a message. A record of two bytes may need hundreds of bytes in memory, so a
// hostile message could use it all up.
static constexpr int maxParts = 100'000;

// Writes the lowest `size` bytes of a number, the highest first. It always writes 8 bytes, which is faster; those
// behind the number have no meaning.
static void PutBigEndian(char* bytes, uint64_t value, int size) {
  // The shift moves the number's first byte to the top, and the swap makes it the first in memory:
  // 0x0102 with size 2 gives 01 02 and six zero bytes. `bytes` needs room for all eight.
  value = __builtin_bswap64(value << (64 - size * 8));
  std::memcpy(bytes, &value, sizeof value);
}
template <class T>
static T FromBigEndian(const char* bytes) {
  // Reads no more than sizeof(T) bytes, so it can't pass the end of the data. The conversion to T
  // restores the sign: FF is 255, and -1 as an int8_t.
  uint64_t value = 0;
  std::memcpy(&value, bytes, sizeof(T));
  return T(__builtin_bswap64(value) >> (64 - sizeof(T) * 8));
}

// --- writing

void TarsWriter::Flush() {
  bytes.append(buffer, writePosition);
  writePosition = buffer;
}

void TarsWriter::ThrowNoRecord() { throw Failure("a list of records holds none"); }

void TarsWriter::PutNumber(int tag, WireType type, uint64_t value, int size) {
  char* const next = WriteHead(tag, type);
  PutBigEndian(next, value, size);
  AdvanceTo(next + size);
}

void TarsWriter::Put(int tag, int64_t value) {
  if (value == 0) return AppendHead(tag, WireType::Zero);
  // Takes the narrowest type that keeps the value: 300 would be 44 as an int8_t, but fits int16_t.
  // Int16 is 1, so its size is 1 << 1 = 2 bytes.
  const WireType type = value == int8_t(value)    ? WireType::Int8
                        : value == int16_t(value) ? WireType::Int16
                        : value == int32_t(value) ? WireType::Int32
                                                  : WireType::Int64;
  PutNumber(tag, type, uint64_t(value), 1 << int(type));
}

void TarsWriter::Put(int tag, float value) { PutNumber(tag, WireType::Float, std::bit_cast<uint32_t>(value), 4); }

void TarsWriter::Put(int tag, const std::string& value) {
  value.size() <= 255 ? PutNumber(tag, WireType::String1, value.size(), 1)
                      : PutNumber(tag, WireType::String4, value.size(), 4);
  if (value.size() <= std::size_t(std::end(buffer) - writePosition)) {
    AdvanceTo(std::copy(value.begin(), value.end(), writePosition));
  } else {
    // What is buffered must go out first, or the text would come before its own head.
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
  if (size > BytesLeft()) ThrowEnd();
  return std::exchange(position, position + size);
}

template <class T>
T TarsReader::TakeBigEndian() {
  return FromBigEndian<T>(Take(sizeof(T)));
}

inline void TarsReader::ReadHead() {
  const char head = *Take(1);
  fieldType = TypeOf(head);
  fieldTag = TagOf(head);
  if (fieldTag == longTag) fieldTag = TakeBigEndian<uint8_t>();
}

void TarsReader::ReadElementHead() {
  ReadHead();
  if (fieldTag != 0) ThrowMismatch();
}

// Fields come in the order of their tags. Skips unknown fields before the wanted one; they are from a newer server.
bool TarsReader::FindSlow(int tag, FieldRule rule) {
  // If 3 is wanted and the data has 1, 2 and 5, this skips 1 and 2 and puts the head of 5 back for
  // a later call. An End is put back too, since it closes the record being read.
  while (position != end) {
    const char* const head = position;
    ReadHead();
    if (fieldTag == tag && fieldType != WireType::End) return true;
    if (fieldType == WireType::End || fieldTag > tag) {
      position = head;
      break;
    }
    Skip(0);
  }
  if (rule == FieldRule::Required) throw Failure("require field not exist.");
  return false;
}

int64_t TarsReader::ReadNumberSlow(WireType largest) {
  // The integer types are ordered by size, so a narrower number is accepted, and a wider one
  // throws instead of being cut.
  if (fieldType > largest) ThrowMismatch();
  switch (fieldType) {
    case WireType::Int8: return TakeBigEndian<int8_t>();  // throws, since no byte is left: see ReadNumber()
    case WireType::Int16: return TakeBigEndian<int16_t>();
    case WireType::Int32: return TakeBigEndian<int32_t>();
    default: return TakeBigEndian<int64_t>();
  }
}

void TarsReader::Get(float& value) {
  if (fieldType != WireType::Float && fieldType != WireType::Zero) ThrowMismatch();
  value = fieldType == WireType::Zero ? 0 : std::bit_cast<float>(TakeBigEndian<uint32_t>());
}

std::size_t TarsReader::ReadCount() {  // throws if there are fewer bytes than elements
  // This replaces the list's own type in fieldType, so callers check that before. Each element
  // takes at least one byte, so a count above the bytes left can't be true.
  ReadHead();
  const int64_t count = ReadNumber(WireType::Int32);
  if (count < 0 || uint64_t(count) > BytesLeft()) throw Failure("size invalid: " + std::to_string(count));
  return std::size_t(count);
}

std::size_t TarsReader::BeginList() {
  if (fieldType != WireType::List) ThrowMismatch();
  return ReadCount();
}

std::string_view TarsReader::ReadText() {
  if (fieldType != WireType::String1 && fieldType != WireType::String4) ThrowMismatch();
  // A length of four bytes is signed, so one above 2^31 - 1 arrives negative and is refused. The
  // result points into the message and must not outlive it.
  const int32_t length = fieldType == WireType::String1 ? TakeBigEndian<uint8_t>() : TakeBigEndian<int32_t>();
  constexpr int32_t maxLength = 100 << 20;  // 100 MiB
  if (length < 0 || length > maxLength) ThrowTooLong(length);
  return {Take(std::size_t(length)), std::size_t(length)};
}

std::string_view TarsReader::ReadRawBytes() {  // of a simple list
  ReadHead();
  // This head only names the type of the elements; the count follows it directly. Zero is taken as
  // an empty list, without a count.
  if (fieldType == WireType::Zero) return {};
  if (fieldType != WireType::Int8) ThrowMismatch();
  const std::size_t count = ReadCount();
  return {Take(count), count};
}

void TarsReader::GetRawBytes(List<uint8_t>& list) {
  const std::string_view raw = ReadRawBytes();
  list.assign(raw.begin(), raw.end());
}

void TarsReader::LimitParts() {
  if (++partCount > maxParts) throw Failure("too many parts in one message");
}

void TarsReader::BeginRecord() {
  if (fieldType != WireType::Begin) ThrowMismatch();
  if (++depth > maxNesting) throw Failure("records nested too deep");
  LimitParts();
}

void TarsReader::Skip(int level) {
  // Lists, maps and records recurse, so the limit protects the stack. Skipped values don't count
  // as parts, since nothing is stored for them.
  if (level > maxNesting) throw Failure("fields nested too deep");
  switch (fieldType) {
    case WireType::Int8:
    case WireType::Int16:
    case WireType::Int32:
    case WireType::Int64: Take(std::size_t(1) << int(fieldType)); break;  // 1, 2, 4 or 8 bytes
    case WireType::Float: Take(4); break;
    case WireType::Double: Take(8); break;
    case WireType::String1:
    case WireType::String4: ReadText(); break;
    case WireType::Map:
      for (std::size_t count = ReadCount() * 2; count > 0; --count) ReadHead(), Skip(level + 1);  // keys, values
      break;
    case WireType::List:
      for (std::size_t count = ReadCount(); count > 0; --count) ReadHead(), Skip(level + 1);
      break;
    case WireType::Begin: SkipToEnd(level + 1); break;
    case WireType::End:
    case WireType::Zero: break;
    case WireType::SimpleList: ReadRawBytes(); break;
    default: ThrowMismatch();
  }
}

void TarsReader::SkipToEnd(int level) {
  for (;;) {
    // Skip() consumes inner records whole, so the first End seen here is this record's own. If it
    // is missing, ReadHead() throws where the data ends.
    ReadHead();
    if (fieldType == WireType::End) return;
    Skip(level);
  }
}

// --- printing

std::string TarsPrinter::ToText(float value) { return Format("{0}", value); }

void TarsPrinter::PrintName(const char* name) { Indent() += std::string(name) + ": "; }

void TarsPrinter::PrintLine(const char* name, const std::string& value) {
  PrintName(name);
  text += value + "\n";
}

void TarsPrinter::PrintRecord(const TarsStruct* record) {
  if (!record) {
    text += "null\n";
    return;
  }
  text += "{\n";
  ++level;
  record->Visit(*this);
  --level;
  Indent() += "}\n";
}

bool TarsPrinter::BeginList(const char* name, bool present, std::size_t count) {
  PrintName(name);
  text += !present ? "null\n" : std::to_string(count) + (count ? ", [\n" : ", []\n");
  // The level rises only if elements follow, so EndList() may be called only after true. An absent
  // list must come with a count of 0.
  if (count != 0) ++level;
  return count != 0;
}

void TarsPrinter::EndList() {
  --level;
  Indent() += "]\n";
}

// --- a whole record

void TarsStruct::WriteTo(std::string& bytes) const {
  TarsWriter writer(bytes);
  Visit(writer);
}

void TarsStruct::ReadFrom(std::string_view bytes) {
  TarsReader reader(bytes);
  // The outermost record has no Begin or End around it. Fields behind its last known one stay
  // unread, and if reading throws, the record may be partly filled.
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
