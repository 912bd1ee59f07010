#include "platform/formats/protobuf.h"

#include "platform/failure.h"

void Protobuf::ThrowDamaged(const char* what) { throw Failure(std::string("damaged data: ") + what); }

std::string_view Protobuf::Reader::Skip(uint64_t key) {
  const char* const start = position;
  // A group contains other fields, and also other groups. They are counted here instead of calling Skip() for each,
  // since damaged data with very many levels could use up the stack.
  int groupDepth = 0;
  for (;;) {
    const uint64_t fieldNumber = key >> 3;
    if (fieldNumber == 0) ThrowDamaged("a field without a number");
    switch (key & 7) {
      case varint: ReadVarint(); break;
      case fixed64: ReadBytes(8); break;
      case lengthDelimited: ReadBytes(ReadVarint()); break;
      case startGroup: ++groupDepth; break;
      case endGroup:
        if (--groupDepth < 0) ThrowDamaged("the end of a group that never began");
        break;
      case fixed32: ReadBytes(4); break;
      default: ThrowDamaged("a field of no known kind");
    }
    if (groupDepth == 0) return {start, position};
    key = ReadVarint();  // of the next field in the group
  }
}

void Protobuf::AppendVarint(std::string& bytes, uint64_t number) {
  for (; number >= 0x80; number >>= 7) bytes += char(number | 0x80);
  bytes += char(number);
}

void Protobuf::AppendField(std::string& bytes, uint64_t fieldNumber, std::string_view value) {
  AppendVarint(bytes, fieldNumber << 3 | lengthDelimited);
  AppendVarint(bytes, value.size());
  bytes += value;
}
