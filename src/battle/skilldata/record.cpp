#include "battle/skilldata/record.h"

#include <bit>

#include "platform/failure.h"
#include "platform/text.h"

namespace QVSkillEditor {

namespace {

constexpr int maxNesting = 64;

// An empty record takes two bytes in a file and a hundred in memory. So a damaged file could fill the memory with them,
// if it weren't for this limit.
std::size_t MaxRecordCount(const ByteStream& stream) { return 16384 + stream.bytes.size() / 16; }

// Visits all fields of the record for each key in the file. The field with this key reads the value.
class Reader final : public FieldVisitor {
 public:
  explicit Reader(ByteStream& stream) : stream(stream), recordsLeft(MaxRecordCount(stream)) {}

  void ReadToEnd(Record& record) {
    ResetFields(record);
    while (!AtEnd()) ReadField(record);
  }
  void ReadUpTo(int64_t end, Record& record) {
    ResetFields(record);
    while (stream.position < end) {
      if (AtEnd()) ThrowUnexpectedEnd();
      ReadField(record);
    }
    if (stream.position > end) throw Failure("Read past max limit");
  }
  // Numbers have seven bits in each byte, the lowest first. The highest bit is set if another byte follows.
  uint32_t ReadLength() {
    uint32_t value = 0;
    for (int shift = 0; shift < 35; shift += 7) {
      const uint8_t byte = ReadByte();
      if (shift == 28 && byte > 15) break;  // more than 32 bits
      value |= uint32_t(byte & 127) << shift;
      if (byte < 128) return value;
    }
    throw Failure("Got larger VarInt than 32bit unsigned");
  }

  void Visit(int key, const char*, int32_t& value) override {
    if (ConsumeKey(key)) value = ReadNumber();
  }
  void Visit(int key, const char*, bool& value) override {
    if (!ConsumeKey(key)) return;
    const uint8_t byte = ReadByte();
    if (byte > 1) throw Failure("Invalid boolean value");
    value = byte;
  }
  void Visit(int key, const char*, float& value) override {
    if (ConsumeKey(key)) value = std::bit_cast<float>(ReadFourBytes());
  }
  void Visit(int key, const char*, FP& value) override {
    if (ConsumeKey(key)) value = FP(int32_t(ReadFourBytes())) / 1000;
  }
  void Visit(int key, const char*, Text& value) override {
    if (!ConsumeKey(key)) return;
    const uint32_t length = ReadLength();
    const std::string_view rest = Rest();
    if (length > rest.size()) throw Failure(Format("Expected {0} got {1}", length - rest.size(), rest.size()));
    stream.position += length;
    value = ToUtf8(ToUtf16(rest.substr(0, length)));  // replaces invalid UTF-8
  }
  void Visit(int key, const char*, std::vector<int32_t>& value) override {
    if (ConsumeKey(key)) value.push_back(ReadNumber());
  }
  void Visit(int key, const char*, std::optional<std::vector<int32_t>>& value) override {
    if (!ConsumeKey(key)) return;
    value.emplace();
    for (int32_t count = ReadNumber(); count > 0; --count) value->push_back(ReadNumber());
  }
  void Visit(int key, const char*, RecordSlot& records) override {
    if (!ConsumeKey(key)) return;
    const uint32_t length = ReadLength();
    if (depth == maxNesting) throw Failure("records nested too deep");
    if (recordsLeft-- == 0) throw Failure("more records than the data can mean");
    ++depth;
    ReadUpTo(stream.position + length, records.Add());
    --depth;
    pendingKey = none;  // an unknown key of the inner record mustn't match a field of this one
  }
  void VisitEnum(int key, const char*, int32_t& value, ZeroRule) override {
    if (resetsEnums) value = 0;
    Visit(key, nullptr, value);
  }

 private:
  [[noreturn]] static void ThrowUnexpectedEnd() { throw Failure("the data ends before its record"); }

  // The record may have been read before. Its enumerations begin at 0 again. Other fields keep their value, unless
  // SetDefaults() sets them.
  void ResetFields(Record& record) {
    resetsEnums = true;
    record.VisitFields(*this);
    resetsEnums = false;
    record.SetDefaults();
  }
  void ReadField(Record& record) {
    pendingKey = ReadByte();
    record.VisitFields(*this);
    if (pendingKey != none) SkipValue(uint8_t(pendingKey));
  }
  bool ConsumeKey(int key) {  // true: the field with this key has to read the value now
    if (resetsEnums || key != pendingKey) return false;
    pendingKey = none;
    return true;
  }
  // Skips a field that the record doesn't have. The lowest three bits of its key are the type of the value, and the
  // others are the field's number.
  void SkipValue(uint8_t key) {
    const bool hasMoreBytes = key >= 128;  // for the higher bits of the field's number
    const uint32_t field = hasMoreBytes ? key / 8 % 16 | ReadLength() << 4 : key / 8;
    if (field == 0) throw Failure("Invalid field id: 0, something went wrong in the stream");
    enum Type { VarInt, EightBytes, LengthAndBytes, FourBytes = 5 };
    switch (key % 8) {
      case VarInt:
        while (ReadByte() >= 128) {}
        break;
      case EightBytes: stream.position += 8; break;
      case LengthAndBytes: {
        const uint32_t length = ReadLength();
        stream.position += length;
        break;
      }
      case FourBytes: stream.position += 4; break;
      default: throw Failure(Format("Unknown wire type: {0}", key % 8));
    }
  }

  bool AtEnd() const { return stream.position >= int64_t(stream.bytes.size()); }
  std::string_view Rest() const {
    return AtEnd() ? std::string_view() : stream.bytes.substr(std::size_t(stream.position));
  }
  uint8_t ReadByte() {
    if (AtEnd()) throw Failure("Stream ended too early");
    return uint8_t(stream.bytes[std::size_t(stream.position++)]);
  }
  uint32_t ReadFourBytes() {
    const std::string_view rest = Rest();
    if (rest.size() < 4) ThrowUnexpectedEnd();
    stream.position += 4;
    uint32_t value = 0;
    for (int i = 0; i < 4; ++i) value |= uint32_t(uint8_t(rest[std::size_t(i)])) << (8 * i);
    return value;
  }
  int32_t ReadNumber() {  // the file has 64 bits, but only the lower half counts
    uint64_t value = 0;
    for (int shift = 0; shift < 70; shift += 7) {
      const uint8_t byte = ReadByte();
      if (shift == 63 && byte > 1) break;  // more than 64 bits
      value |= uint64_t(byte & 127) << shift;
      if (byte < 128) return int32_t(value);
    }
    throw Failure("Got larger VarInt than 64 bit unsigned");
  }

  static constexpr int none = -1;
  ByteStream& stream;
  std::size_t recordsLeft;
  int pendingKey = none;     // its value is still to be read
  int depth = 0;             // records around the current one
  bool resetsEnums = false;  // true only in ResetFields(): VisitFields() reads nothing then
};

class Writer final : public FieldVisitor {
 public:
  explicit Writer(std::string& stream) : stream(stream) {}

  void Visit(int key, const char*, int32_t& value) override { WriteKey(key), WriteVarInt(uint64_t(int64_t(value))); }
  void Visit(int key, const char*, bool& value) override { WriteKey(key), stream += char(value); }
  void Visit(int key, const char*, float& value) override {
    WriteKey(key), WriteFourBytes(std::bit_cast<uint32_t>(value));
  }
  void Visit(int key, const char*, FP& value) override {
    constexpr FP largest = FP(INT32_MAX) / 1000, smallest = FP(INT32_MIN) / 1000;
    WriteKey(key), WriteFourBytes(uint32_t((Clamp(value, smallest, largest) * 1000).Round()));
  }
  void Visit(int key, const char*, Text& value) override {
    if (value) WriteKey(key), WriteDelimited(*value);
  }
  void Visit(int key, const char* name, std::vector<int32_t>& value) override {
    for (int32_t& element : value) Visit(key, name, element);
  }
  void Visit(int key, const char*, std::optional<std::vector<int32_t>>& value) override {
    WriteKey(key), WriteVarInt(value ? value->size() : 0);
    if (!value) return;
    for (const int32_t element : *value) WriteVarInt(uint64_t(int64_t(element)));
  }
  void Visit(int key, const char*, RecordSlot& records) override {
    for (std::size_t i = 0; i < records.Size(); ++i) WriteKey(key), WriteLengthDelimited(stream, records.At(i));
  }
  void VisitEnum(int key, const char* name, int32_t& value, ZeroRule zero) override {
    if (value != 0 || zero == ZeroRule::Written) Visit(key, name, value);
  }

  void WriteDelimited(std::string_view bytes) {
    if (bytes.size() > UINT32_MAX) throw Failure("a field is too long to be written");
    WriteVarInt(bytes.size());
    stream += bytes;
  }

 private:
  void WriteKey(int key) { stream += char(key); }
  void WriteVarInt(uint64_t value) {
    for (; value >= 128; value >>= 7) stream += char(value | 128);
    stream += char(value);
  }
  void WriteFourBytes(uint32_t value) {
    for (int i = 0; i < 4; ++i) stream += char(value >> (8 * i));
  }

  std::string& stream;
};

}  // namespace

void ReadRecord(ByteStream& stream, Record& record) { Reader(stream).ReadToEnd(record); }

void ReadRecord(ByteStream& stream, int32_t length, Record& record) {
  Reader(stream).ReadUpTo(stream.position + length, record);
}

void ReadLengthDelimited(ByteStream& stream, Record& record) {
  Reader reader(stream);
  const uint32_t length = reader.ReadLength();
  reader.ReadUpTo(stream.position + length, record);
}

void WriteRecord(std::string& stream, const Record& record) {
  Writer writer(stream);
  const_cast<Record&>(record).VisitFields(writer);  // a Writer changes no field
}

void WriteLengthDelimited(std::string& stream, const Record& record) {
  std::string bytes;
  WriteRecord(bytes, record);
  Writer(stream).WriteDelimited(bytes);
}

std::string_view RequireBytes(const std::optional<std::string_view>& bytes) {
  if (!bytes) throw Failure("there are no bytes to read a record from");
  return *bytes;
}

}  // namespace QVSkillEditor
