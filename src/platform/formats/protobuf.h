// Reads and writes the bytes of protocol buffers. A message is a list of fields, and each field is a key and a value.
// The lowest 3 bits of the key tell how the value is stored (WireType). The other bits are the field's number.
#pragma once

#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>

namespace Protobuf {

enum WireType { varint, fixed64, lengthDelimited, startGroup, endGroup, fixed32 };

[[noreturn]] void ThrowDamaged(const char* what);  // throws a Failure

class Reader {
 public:
  explicit Reader(std::string_view bytes) : position(bytes.data()), end(position + bytes.size()) {}
  bool AtEnd() const { return position == end; }
  const char* Position() const { return position; }

  // Reads a key, a length, or a value of the type varint. Each byte has 7 bits of the number, the lowest ones first.
  // All bytes but the last one also have the highest bit.
  uint64_t ReadVarint() {
    if (position < end && uint8_t(*position) < 0x80) return uint8_t(*position++);  // fast, for the many short ones
    uint64_t number = 0;
    for (int shift = 0; shift < 70; shift += 7) {
      if (position == end) ThrowDamaged("a number without an end");
      const auto byte = uint8_t(*position++);
      number |= uint64_t(byte & 0x7F) << shift;
      if (byte < 0x80) return number;
    }
    ThrowDamaged("a number that is too long");
  }
  std::string_view ReadBytes(uint64_t length) {
    if (length > uint64_t(end - position)) ThrowDamaged("a length beyond its end");
    const std::string_view bytes(position, std::size_t(length));
    position += length;
    return bytes;
  }
  uint32_t ReadFixed32() {  // a value of the type fixed32
    uint32_t value;
    std::memcpy(&value, ReadBytes(4).data(), 4);
    return value;
  }
  std::string_view Skip(uint64_t key);  // reads over the value behind this key, and returns its bytes

 private:
  const char *position, *end;  // the next byte to read; behind the last byte
};

void AppendVarint(std::string& bytes, uint64_t number);
void AppendField(std::string& bytes, uint64_t fieldNumber, std::string_view value);  // with its key and length

}  // namespace Protobuf
