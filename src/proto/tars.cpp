#include "proto/tars.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

#include "platform/failure.h"
#include "platform/text.h"

namespace {

enum Wire { Int8, Int16, Int32, Int64, Float, Double, String1, String4, Map, ListOf, Begin, End, Zero, SimpleList };
constexpr int deepestNesting = 64;
constexpr int mostRecords = 100'000;  // two bytes of a hostile message can stand for a whole record

// Between a number and its bytes, the highest first. Both work on eight at once, which is a single step.
void PutBigEndian(char* bytes, uint64_t value, int size) {
  value = __builtin_bswap64(value << (64 - size * 8));
  std::memcpy(bytes, &value, sizeof value);
}
template <class T>
T FromBigEndian(const char* bytes) {
  uint64_t value = 0;
  std::memcpy(&value, bytes, sizeof(T));
  return T(__builtin_bswap64(value) >> (64 - sizeof(T) * 8));
}

// Gathers what it writes, so that the text grows seldom.
class Writer : public TarsVisitor {
 public:
  explicit Writer(std::string& bytes) : bytes(bytes) {}
  ~Writer() { Flush(); }

  void Visit(int tag, const char*, bool& value, FieldRule) override { Number(tag, value); }
  void Visit(int tag, const char*, uint8_t& value, FieldRule) override { Byte(tag, value); }
  void Visit(int tag, const char*, int16_t& value, FieldRule) override { Number(tag, value); }
  void Visit(int tag, const char*, int32_t& value, FieldRule) override { Number(tag, value); }
  void Visit(int tag, const char*, int64_t& value, FieldRule) override { Number(tag, value); }
  void Visit(int tag, const char*, float& value, FieldRule) override {
    Field(tag, Float, std::bit_cast<uint32_t>(value), 4);
  }
  void Visit(int tag, const char*, std::string& value, FieldRule) override { Text(tag, value); }
  void Visit(int tag, const char*, List<uint8_t>& value, FieldRule) override {
    Elements(tag, value, [this](uint8_t element) { Byte(0, element); });
  }
  void Visit(int tag, const char*, List<int32_t>& value, FieldRule) override {
    Elements(tag, value, [this](int32_t element) { Number(0, element); });
  }
  void Visit(int tag, const char*, List<int64_t>& value, FieldRule) override {
    Elements(tag, value, [this](int64_t element) { Number(0, element); });
  }
  void Visit(int tag, const char*, List<std::string>& value, FieldRule) override {
    Elements(tag, value, [this](const std::string& element) { Text(0, element); });
  }
  void Visit(int tag, const char*, RecordSlot& record) override {
    if (record.Get()) Record(tag, *record.Get());
  }
  void Visit(int tag, const char*, RecordListSlot& records) override {
    if (!records.present) return;
    Head(tag, ListOf);
    Number(0, int32_t(records.size));
    for (std::size_t i = 0; i < records.size; ++i) {
      TarsStruct* const record = records.At(i);
      if (!record) throw Failure("a list of records holds none");
      Record(0, *record);
    }
  }

 private:
  static constexpr std::size_t largestPiece = 10;  // a long head and eight bytes; there is always room for it
  [[gnu::noinline]] void Flush() {
    bytes.append(gathered, at);
    at = gathered;
  }
  void MoveTo(char* next) {
    at = next;
    if (std::size_t(std::end(gathered) - at) < largestPiece) Flush();
  }
  char* PutHead(int tag, Wire type) {
    char* next = at;
    if (tag < 15) {
      *next++ = char(tag << 4 | type);
    } else {
      *next++ = char(0xF0 | type);
      *next++ = char(tag);
    }
    return next;
  }
  void Head(int tag, Wire type) { MoveTo(PutHead(tag, type)); }
  void Field(int tag, Wire type, uint64_t value, int size) {
    char* const next = PutHead(tag, type);
    PutBigEndian(next, value, size);
    MoveTo(next + size);
  }
  void Number(int tag, int64_t value) {  // as short as it goes
    if (value == 0) return Head(tag, Zero);
    const Wire type = value == int8_t(value)    ? Int8
                      : value == int16_t(value) ? Int16
                      : value == int32_t(value) ? Int32
                                                : Int64;
    Field(tag, type, uint64_t(value), 1 << type);
  }
  void Byte(int tag, uint8_t value) { Number(tag, int8_t(value)); }
  void Text(int tag, const std::string& value) {
    value.size() <= 255 ? Field(tag, String1, value.size(), 1) : Field(tag, String4, value.size(), 4);
    if (value.size() <= std::size_t(std::end(gathered) - at)) {
      MoveTo(std::copy(value.begin(), value.end(), at));
    } else {
      Flush();
      bytes += value;
    }
  }
  void Record(int tag, TarsStruct& record) {
    Head(tag, Begin);
    record.Fields(*this);
    Head(0, End);
  }
  template <class T, class Write>
  void Elements(int tag, const List<T>& list, Write write) {
    if (!list.Present()) return;
    Head(tag, ListOf);
    Number(0, int32_t(list.size()));
    for (const T& element : list) write(element);
  }

  std::string& bytes;
  char gathered[500];
  char* at = gathered;
};

class Reader : public TarsVisitor {
 public:
  explicit Reader(std::string_view bytes) : at(bytes.data()), end(at + bytes.size()) {}

  void Visit(int tag, const char*, bool& value, FieldRule rule) override {
    if (Find(tag, rule)) value = Number(Int8) != 0;
  }
  void Visit(int tag, const char*, uint8_t& value, FieldRule rule) override {
    if (Find(tag, rule)) value = uint8_t(Number(Int8));
  }
  void Visit(int tag, const char*, int16_t& value, FieldRule rule) override {
    if (Find(tag, rule)) value = int16_t(Number(Int16));
  }
  void Visit(int tag, const char*, int32_t& value, FieldRule rule) override {
    if (Find(tag, rule)) value = int32_t(Number(Int32));
  }
  void Visit(int tag, const char*, int64_t& value, FieldRule rule) override {
    if (Find(tag, rule)) value = Number(Int64);
  }
  void Visit(int tag, const char*, float& value, FieldRule rule) override {
    if (!Find(tag, rule)) return;
    if (type != Float && type != Zero) ThrowMismatch();
    value = type == Zero ? 0 : std::bit_cast<float>(Get<uint32_t>());
  }
  void Visit(int tag, const char*, std::string& value, FieldRule rule) override {
    if (Find(tag, rule)) value = Text();
  }
  void Visit(int tag, const char*, List<uint8_t>& value, FieldRule rule) override {
    value.SetPresent(false);
    if (!Find(tag, rule)) return;
    value.SetPresent(true);
    if (type == SimpleList) {
      const std::string_view raw = RawBytes();
      value.assign(raw.begin(), raw.end());
    } else {
      Elements(value, [this] { return uint8_t(Number(Int8)); });
    }
  }
  void Visit(int tag, const char*, List<int32_t>& value, FieldRule rule) override {
    Find(tag, rule, value, [this] { return int32_t(Number(Int32)); });
  }
  void Visit(int tag, const char*, List<int64_t>& value, FieldRule rule) override {
    Find(tag, rule, value, [this] { return Number(Int64); });
  }
  void Visit(int tag, const char*, List<std::string>& value, FieldRule rule) override {
    Find(tag, rule, value, [this] { return std::string(Text()); });
  }
  void Visit(int tag, const char*, RecordSlot& record) override {
    record.Drop();
    if (Find(tag, FieldRule::Plain)) Record(record.MakeNew());
  }
  void Visit(int tag, const char*, RecordListSlot& records) override {
    if (records.present) records.SetPresent(false);
    if (!Find(tag, FieldRule::Plain)) return;
    if (type != ListOf) ThrowMismatch();
    records.SetPresent(true);
    for (std::size_t count = Count(); count > 0; --count) {
      ReadElementHead();
      Record(records.Add());
    }
  }

 private:
  [[noreturn, gnu::noinline]] static void ThrowMismatch() { throw Failure("type mismatch."); }
  [[noreturn, gnu::noinline]] static void ThrowTooLong(int32_t length) {
    throw Failure("string too long: " + std::to_string(length));
  }
  [[noreturn, gnu::noinline]] static void ThrowEnd() { throw Failure("the data ends within a field"); }

  std::size_t Left() const { return std::size_t(end - at); }
  const char* Take(std::size_t size) {
    if (size > Left()) ThrowEnd();
    return std::exchange(at, at + size);
  }
  template <class T>
  T Get() {
    return FromBigEndian<T>(Take(sizeof(T)));
  }
  void ReadHead() {
    const auto head = Get<uint8_t>();
    type = Wire(head & 15);
    headTag = head >> 4;
    if (headTag == 15) headTag = Get<uint8_t>();
  }
  void ReadElementHead() {
    ReadHead();
    if (headTag != 0) ThrowMismatch();
  }

  bool Find(int tag, FieldRule rule) {
    const char* const next = at;
    if (next == end || tag >= 15 || uint8_t(*next) >> 4 != tag || (*next & 15) == End) return Search(tag, rule);
    type = Wire(*next & 15);  // it's nearly always the next one
    at = next + 1;
    return true;
  }
  // Fields come in the order of their tags. What lies before the wanted one is of a newer peer, and skipped.
  [[gnu::noinline]] bool Search(int tag, FieldRule rule) {
    while (at != end) {
      const char* const head = at;
      ReadHead();
      if (headTag == tag && type != End) return true;
      if (type == End || headTag > tag) {
        at = head;
        break;
      }
      Skip(0);
    }
    if (rule == FieldRule::Required) throw Failure("require field not exist.");
    return false;
  }
  template <class T, class Read>
  void Find(int tag, FieldRule rule, List<T>& list, Read read) {
    list.SetPresent(false);
    if (!Find(tag, rule)) return;
    list.SetPresent(true);
    Elements(list, read);
  }
  template <class T, class Read>
  void Elements(List<T>& list, Read read) {
    if (type != ListOf) ThrowMismatch();
    for (std::size_t count = Count(); count > 0; --count) {
      ReadElementHead();
      list.push_back(read());
    }
  }

  int64_t Number(Wire largest) {  // of the head just read
    if (type == Zero) return 0;
    if (type > largest) ThrowMismatch();
    switch (type) {
      case Int8: return Get<int8_t>();
      case Int16: return Get<int16_t>();
      case Int32: return Get<int32_t>();
      default: return Get<int64_t>();
    }
  }
  std::size_t Count() {  // each element takes a byte at least
    ReadHead();
    const int64_t count = Number(Int32);
    if (count < 0 || uint64_t(count) > Left()) throw Failure("size invalid: " + std::to_string(count));
    return std::size_t(count);
  }
  std::string_view Text() {
    if (type != String1 && type != String4) ThrowMismatch();
    const int32_t length = type == String1 ? Get<uint8_t>() : Get<int32_t>();
    if (length < 0 || length > 104857600) ThrowTooLong(length);
    return {Take(std::size_t(length)), std::size_t(length)};
  }
  std::string_view RawBytes() {  // of a simple list
    ReadHead();
    if (type == Zero) return {};
    if (type != Int8) ThrowMismatch();
    const std::size_t count = Count();
    return {Take(count), count};
  }
  void Record(TarsStruct& record) {
    if (type != Begin) ThrowMismatch();
    if (++depth > deepestNesting) throw Failure("records nested too deep");
    if (++records > mostRecords) throw Failure("too many records in one message");
    record.Fields(*this);
    SkipToEnd(0);
    --depth;
  }

  void Skip(int level) {  // the field whose head was read
    if (level > deepestNesting) throw Failure("fields nested too deep");
    switch (type) {
      case Int8:
      case Int16:
      case Int32:
      case Int64: Take(std::size_t(1) << type); break;
      case Float: Take(4); break;
      case Double: Take(8); break;
      case String1:
      case String4: Text(); break;
      case Map:
        for (std::size_t count = Count() * 2; count > 0; --count) ReadHead(), Skip(level + 1);
        break;
      case ListOf:
        for (std::size_t count = Count(); count > 0; --count) ReadHead(), Skip(level + 1);
        break;
      case Begin: SkipToEnd(level + 1); break;
      case End:
      case Zero: break;
      case SimpleList: RawBytes(); break;
      default: ThrowMismatch();
    }
  }
  void SkipToEnd(int level) {
    for (;;) {
      ReadHead();
      if (type == End) return;
      Skip(level);
    }
  }

  const char* at;
  const char* const end;
  Wire type = Zero;
  int headTag = 0, depth = 0, records = 0;
};

class Printer : public TarsVisitor {
 public:
  explicit Printer(std::string& text) : text(text) {}

  void Visit(int, const char* name, bool& value, FieldRule rule) override { Line(name, value ? "T" : "F", rule); }
  void Visit(int, const char* name, uint8_t& value, FieldRule rule) override {
    Line(name, std::to_string(value), rule);
  }
  void Visit(int, const char* name, int16_t& value, FieldRule rule) override {
    Line(name, std::to_string(value), rule);
  }
  void Visit(int, const char* name, int32_t& value, FieldRule rule) override {
    Line(name, std::to_string(value), rule);
  }
  void Visit(int, const char* name, int64_t& value, FieldRule rule) override {
    Line(name, std::to_string(value), rule);
  }
  void Visit(int, const char* name, float& value, FieldRule rule) override { Line(name, Format("{0}", value), rule); }
  void Visit(int, const char* name, std::string& value, FieldRule rule) override { Line(name, value, rule); }
  void Visit(int, const char* name, List<uint8_t>& value, FieldRule rule) override {
    rule == FieldRule::Secret ? Line(name, "", rule) : Numbers(name, value);
  }
  void Visit(int, const char* name, List<int32_t>& value, FieldRule) override { Numbers(name, value); }
  void Visit(int, const char* name, List<int64_t>& value, FieldRule) override { Numbers(name, value); }
  void Visit(int, const char* name, List<std::string>& value, FieldRule) override {
    Elements(name, value.Present(), value.size(), [&](std::size_t i) { Tabs() += value[i] + "\n"; });
  }
  void Visit(int, const char* name, RecordSlot& record) override {
    Tabs() += std::string(name) + ": ";
    Record(record.Get());
  }
  void Visit(int, const char* name, RecordListSlot& records) override {
    Elements(name, records.present, records.size, [&](std::size_t i) { Tabs(), Record(records.At(i)); });
  }

 private:
  std::string& Tabs() { return text.append(level, '\t'); }
  void Line(const char* name, const std::string& value, FieldRule rule) {
    Tabs() += std::string(name) + ": " + (rule == FieldRule::Secret ? "***" : value) + "\n";
  }
  void Record(TarsStruct* record) {
    if (!record) {
      text += "null\n";
      return;
    }
    text += "{\n";
    ++level;
    record->Fields(*this);
    --level;
    Tabs() += "}\n";
  }
  template <class T>
  void Numbers(const char* name, const List<T>& list) {
    Elements(name, list.Present(), list.size(), [&](std::size_t i) { Tabs() += std::to_string(list[i]) + "\n"; });
  }
  template <class Print>
  void Elements(const char* name, bool present, std::size_t count, Print print) {
    Tabs() += std::string(name) + ": ";
    if (!present) {
      text += "null\n";
      return;
    }
    text += std::to_string(count) + (count ? ", [\n" : ", []\n");
    if (count == 0) return;
    ++level;
    for (std::size_t i = 0; i < count; ++i) print(i);
    --level;
    Tabs() += "]\n";
  }

  std::string& text;
  int level = 1;
};

}  // namespace

void TarsStruct::WriteTo(std::string& bytes) const {
  Writer writer(bytes);
  const_cast<TarsStruct*>(this)->Fields(writer);  // which only reads them
}

void TarsStruct::ReadFrom(std::string_view bytes) {
  Reader reader(bytes);
  Fields(reader);
}

std::string TarsStruct::Encoded() const {
  std::string bytes;
  WriteTo(bytes);
  return bytes;
}

std::string TarsStruct::GetString() const {
  std::string text;
  Printer printer(text);
  const_cast<TarsStruct*>(this)->Fields(printer);
  return text;
}
