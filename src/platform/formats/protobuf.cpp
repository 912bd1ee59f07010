#include "platform/formats/protobuf.h"

#include "platform/failure.h"

void Protobuf::Damaged(const char* what) { throw Failure(std::string("damaged data: ") + what); }

std::string_view Protobuf::Reader::Skip(uint64_t key) {
  const char* const start = at;
  // Of groups, which may be inside of each other. They are only counted: with a recursion, damaged data could use up
  // the stack.
  int depth = 0;
  for (;;) {
    if (key >> 3 == 0) Damaged("a field without a number");
    switch (key & 7) {
      case varint: Number(); break;
      case fixed64: Take(8); break;
      case sized: Take(Number()); break;
      case startGroup: ++depth; break;
      case endGroup:
        if (--depth < 0) Damaged("the end of a group that never began");
        break;
      case fixed32: Take(4); break;
      default: Damaged("a field of no known kind");
    }
    if (depth == 0) return {start, at};
    key = Number();
  }
}

void Protobuf::PutNumber(std::string& bytes, uint64_t number) {
  for (; number >= 0x80; number >>= 7) bytes += char(number | 0x80);
  bytes += char(number);
}

void Protobuf::PutSized(std::string& bytes, uint64_t field, std::string_view value) {
  PutNumber(bytes, field << 3 | sized);
  PutNumber(bytes, value.size());
  bytes += value;
}
