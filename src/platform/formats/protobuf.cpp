#include "platform/formats/protobuf.h"

#include "platform/failure.h"

void Protobuf::ThrowDamaged(const char* what) { throw Failure(std::string("damaged data: ") + what); }

std::string_view Protobuf::Reader::Skip(uint64_t key) {
  const char* const start = at;
  // Of groups, which may be inside of each other. They are only counted: with a recursion, damaged data could use up
  // the stack.
  int depth = 0;
  for (;;) {
    if (key >> 3 == 0) ThrowDamaged("a field without a number");
    switch (key & 7) {
      case varint: ReadVarint(); break;
      case fixed64: ReadBytes(8); break;
      case lengthDelimited: ReadBytes(ReadVarint()); break;
      case startGroup: ++depth; break;
      case endGroup:
        if (--depth < 0) ThrowDamaged("the end of a group that never began");
        break;
      case fixed32: ReadBytes(4); break;
      default: ThrowDamaged("a field of no known kind");
    }
    if (depth == 0) return {start, at};
    key = ReadVarint();
  }
}

void Protobuf::AppendVarint(std::string& bytes, uint64_t number) {
  for (; number >= 0x80; number >>= 7) bytes += char(number | 0x80);
  bytes += char(number);
}

void Protobuf::AppendField(std::string& bytes, uint64_t field, std::string_view value) {
  AppendVarint(bytes, field << 3 | lengthDelimited);
  AppendVarint(bytes, value.size());
  bytes += value;
}
