// The wire format of protocol buffers: each field is a key, which tells its number and the kind of its value, and the
// value.
#pragma once

#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>

namespace Protobuf {

enum Kind { varint, fixed64, sized, startGroup, endGroup, fixed32 };  // the last three bits of a key

[[noreturn]] void Damaged(const char* what);

class Reader {
 public:
  explicit Reader(std::string_view bytes) : at(bytes.data()), end(at + bytes.size()) {}
  bool AtEnd() const { return at == end; }
  const char* Position() const { return at; }

  uint64_t Number() {
    if (at < end && uint8_t(*at) < 0x80) return uint8_t(*at++);
    uint64_t number = 0;
    for (int shift = 0; shift < 70; shift += 7) {
      if (at == end) Damaged("a number without an end");
      const auto byte = uint8_t(*at++);
      number |= uint64_t(byte & 0x7F) << shift;
      if (byte < 0x80) return number;
    }
    Damaged("a number that is too long");
  }
  std::string_view Take(uint64_t length) {
    if (length > uint64_t(end - at)) Damaged("a length beyond its end");
    const std::string_view taken(at, std::size_t(length));
    at += length;
    return taken;
  }
  uint32_t Word() {
    uint32_t word;
    std::memcpy(&word, Take(4).data(), 4);
    return word;
  }
  std::string_view Skip(uint64_t key);  // the value that follows its key, with all that belongs to it

 private:
  const char *at, *end;
};

void PutNumber(std::string& bytes, uint64_t number);
void PutSized(std::string& bytes, uint64_t field, std::string_view value);

}  // namespace Protobuf
