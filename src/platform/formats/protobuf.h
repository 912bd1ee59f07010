// Reads and writes the bytes of protocol buffers. A message is a list of fields, and each field is a key and a value.
// The key is the field's number, shifted by 3 bits, and the kind of its value.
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
  explicit Reader(std::string_view bytes) : at(bytes.data()), end(at + bytes.size()) {}
  bool AtEnd() const { return at == end; }
  const char* Position() const { return at; }

  uint64_t ReadVarint() {                                        // a key, a length, or a value of the kind varint
    if (at < end && uint8_t(*at) < 0x80) return uint8_t(*at++);  // most numbers have one byte
    uint64_t number = 0;
    for (int shift = 0; shift < 70; shift += 7) {
      if (at == end) ThrowDamaged("a number without an end");
      const auto byte = uint8_t(*at++);
      number |= uint64_t(byte & 0x7F) << shift;
      if (byte < 0x80) return number;
    }
    ThrowDamaged("a number that is too long");
  }
  std::string_view ReadBytes(uint64_t length) {  // the next so many bytes
    if (length > uint64_t(end - at)) ThrowDamaged("a length beyond its end");
    const std::string_view taken(at, std::size_t(length));
    at += length;
    return taken;
  }
  uint32_t ReadFixed32() {  // a value of the kind fixed32
    uint32_t word;
    std::memcpy(&word, ReadBytes(4).data(), 4);
    return word;
  }
  std::string_view Skip(uint64_t key);  // reads over the value behind this key, and returns its bytes

 private:
  const char *at, *end;
};

void AppendVarint(std::string& bytes, uint64_t number);                        // appends it
void AppendField(std::string& bytes, uint64_t field, std::string_view value);  // appends a whole field of that number

}  // namespace Protobuf
