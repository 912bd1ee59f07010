// TarsWriter, TarsReader and TarsPrinter. Visit() of a record calls their Field() for each field. None of their
// functions is virtual, which makes them fast. Most are defined in tars.cpp, so that the 421 records compile in
// seconds.
#pragma once

#include <algorithm>
#include <iterator>
#include <optional>

#include "proto/tars.h"

enum class FieldRule { Plain, Required, Secret };  // F, REQUIRED and SECRET in the .records files
// How the value of a field is encoded. Numbers have their highest byte first.
enum class WireType {
  Int8,
  Int16,
  Int32,
  Int64,
  Float,
  Double,
  String1,  // begins with its length in 1 byte
  String4,  // begins with its length in 4 bytes
  Map,
  List,
  Begin,      // of a record, whose fields follow
  End,        // of a record
  Zero,       // the number 0, without any bytes
  SimpleList  // of bytes
};

// Before its value, each field has a head of one byte: the field's tag in the upper 4 bits, and the type in the
// lower 4. If the tag is too large for that, these 4 bits are longTag, and a second byte has the tag.
constexpr int longTag = 15;
constexpr char MakeHead(int tag, WireType type) { return char(tag << 4 | int(type)); }
constexpr int TagOf(char head) { return uint8_t(head) >> 4; }
constexpr WireType TypeOf(char head) { return WireType(head & 15); }

// Encodes fields. Collects them in a buffer, and appends that to `bytes` when it is full, and at the end.
class TarsWriter {
 public:
  // writesEmptyLists: all of them, or none; nullopt: those that are present (see List).
  explicit TarsWriter(std::string& bytes, std::optional<bool> writesEmptyLists = {})
      : bytes(bytes), writesEmptyLists(writesEmptyLists) {}
  TarsWriter(const TarsWriter&) = delete;
  ~TarsWriter() { Flush(); }

  template <class T>
  void Field(int tag, const char*, const T& value, FieldRule) {
    Put(tag, value);
  }

 private:
  // Bytes: a head of two, and a number of eight. The buffer always has room for this.
  static constexpr std::size_t maxNumberSize = 10;

  void Put(int tag, int64_t value);  // in the smallest type that fits
  void Put(int tag, bool value) { Put(tag, int64_t(value)); }
  void Put(int tag, uint8_t value) { Put(tag, int64_t(int8_t(value))); }  // signed in the encoding
  void Put(int tag, int16_t value) { Put(tag, int64_t(value)); }
  void Put(int tag, int32_t value) { Put(tag, int64_t(value)); }
  void Put(int tag, float value);
  void Put(int tag, const std::string& value);
  template <class T>
  void Put(int tag, const Ref<T>& record) {
    if (record) PutRecord(tag, *record);
  }
  template <class T>
  void Put(int tag, const List<T>& list) {
    if (list.empty() && !writesEmptyLists.value_or(list.IsPresent())) return;
    AppendHead(tag, WireType::List);
    Put(0, int64_t(list.size()));
    for (const T& element : list) PutElement(element);
  }
  template <class T>
  void PutElement(const T& element) {
    Put(0, element);
  }
  template <class T>
  void PutElement(const Ref<T>& record) {
    if (!record) ThrowNoRecord();
    PutRecord(0, *record);
  }
  template <class T>
  void PutRecord(int tag, const T& record) {
    AppendHead(tag, WireType::Begin);
    record.T::Visit(*this);
    AppendHead(0, WireType::End);
  }
  [[noreturn]] static void ThrowNoRecord();

  void Flush();
  void AdvanceTo(char* next) {  // call it after writing to the buffer up to `next`
    writePosition = next;
    if (std::size_t(std::end(buffer) - writePosition) < maxNumberSize) Flush();
  }
  char* WriteHead(int tag, WireType type) {  // returns the place behind the head
    char* next = writePosition;
    *next++ = MakeHead(std::min(tag, longTag), type);
    if (tag >= longTag) *next++ = char(tag);
    return next;
  }
  void AppendHead(int tag, WireType type) { AdvanceTo(WriteHead(tag, type)); }
  void PutNumber(int tag, WireType type, uint64_t value, int size);  // a head, and a number of `size` bytes

  std::string& bytes;
  const std::optional<bool> writesEmptyLists;
  char buffer[500];
  char* writePosition = buffer;  // behind the last byte that was written to the buffer
};

// Decodes fields. If a field is absent, numbers and texts keep their value, records become null, and lists absent.
// Throws a Failure if the bytes are damaged.
class TarsReader {
 public:
  explicit TarsReader(std::string_view bytes) : position(bytes.data()), end(position + bytes.size()) {}

  template <class T>
  void Field(int tag, const char*, T& value, FieldRule rule) {
    if (Find(tag, rule)) Get(value);
  }
  template <class T>
  void Field(int tag, const char*, Ref<T>& record, FieldRule rule) {
    if (record) record = nullptr;
    if (!Find(tag, rule)) return;
    record = Make<T>();
    GetRecord(*record);
  }
  template <class T>
  void Field(int tag, const char*, List<T>& list, FieldRule rule) {
    list.SetPresent(false);
    if (!Find(tag, rule)) return;
    list.SetPresent(true);
    if constexpr (std::is_same_v<T, uint8_t>) {
      if (fieldType == WireType::SimpleList) return GetRawBytes(list);
    }
    std::size_t count = BeginList();
    list.reserve(std::min<std::size_t>(count, 16));  // a damaged message may have a huge count
    for (; count > 0; --count) {
      ReadElementHead();
      GetElement(list);
    }
  }

 private:
  // Get() reads the value of the field whose head was read last.
  void Get(bool& value) { value = ReadNumber(WireType::Int8) != 0; }
  void Get(uint8_t& value) { value = uint8_t(ReadNumber(WireType::Int8)); }
  void Get(int16_t& value) { value = int16_t(ReadNumber(WireType::Int16)); }
  void Get(int32_t& value) { value = int32_t(ReadNumber(WireType::Int32)); }
  void Get(int64_t& value) { value = ReadNumber(WireType::Int64); }
  void Get(float& value);
  void Get(std::string& value) { value = ReadText(); }
  template <class T>
  void GetElement(List<T>& list) {
    if constexpr (sizeof(T) > 1) LimitParts();
    T value{};
    Get(value);
    list.push_back(std::move(value));
  }
  template <class T>
  void GetElement(List<Ref<T>>& list) {
    list.push_back(Make<T>());
    GetRecord(*list.back());
  }
  template <class T>
  void GetRecord(T& record) {
    BeginRecord();
    record.T::Visit(*this);
    EndRecord();
  }
  void GetRawBytes(List<uint8_t>& list);

  // Reads the head of the field with this tag. False: the field is absent; throws if it is required.
  [[gnu::always_inline]] bool Find(int tag, FieldRule rule) {
    if (position == end || tag >= longTag) return FindSlow(tag, rule);
    const int nextTag = TagOf(*position);  // nearly always the wanted one or a later one
    const WireType nextType = TypeOf(*position);
    if (nextTag == tag && nextType != WireType::End) {
      fieldType = nextType;
      ++position;
      return true;
    }
    const bool absent = nextType == WireType::End || nextTag > tag;
    return absent && rule != FieldRule::Required ? false : FindSlow(tag, rule);
  }
  bool FindSlow(int tag, FieldRule rule);  // the rest of Find, for the rare cases

  std::size_t BytesLeft() const { return std::size_t(end - position); }
  const char* Take(std::size_t size);
  template <class T>
  T TakeBigEndian();
  void ReadHead();
  void ReadElementHead();                 // of an element of a list, whose tag is 0
  int64_t ReadNumber(WireType largest) {  // throws if the message has a larger type
    if (fieldType == WireType::Zero) return 0;
    return fieldType == WireType::Int8 && position != end ? int8_t(*position++) : ReadNumberSlow(largest);
  }
  int64_t ReadNumberSlow(WireType largest);  // the rest of ReadNumber(), for the rarer cases
  std::size_t ReadCount();                   // of elements. It has a head of its own
  std::size_t BeginList();                   // returns the number of elements. Throws if the field is no list
  std::string_view ReadText();
  std::string_view ReadRawBytes();
  void LimitParts();   // call it for each record and element. Throws if the message has too many
  void BeginRecord();  // throws if the field is no record
  void EndRecord() {
    const bool isAtEnd = position != end && *position == MakeHead(0, WireType::End);
    if (isAtEnd)
      ++position;
    else
      SkipToEnd(0);  // unknown fields of a newer server follow
    --depth;
  }
  // `level` counts the lists, maps and records around, within the field that is skipped.
  void Skip(int level);       // the field whose head was read last
  void SkipToEnd(int level);  // of the record

  const char* position;
  const char* const end;
  WireType fieldType = WireType::Zero;  // of the field whose head was read last
  int fieldTag = 0;                     // the same. Find() doesn't set it
  int depth = 0;                        // records around this field
  int partCount = 0;                    // records and elements of lists so far
};

// Writes fields as text, for the log.
class TarsPrinter {
 public:
  explicit TarsPrinter(std::string& text) : text(text) {}

  template <class T>
  void Field(int, const char* name, const T& value, FieldRule rule) {
    PrintLine(name, rule == FieldRule::Secret ? "***" : ToText(value));
  }
  template <class T>
  void Field(int, const char* name, const Ref<T>& record, FieldRule) {
    PrintName(name);
    PrintRecord(record.Get());
  }
  template <class T>
  void Field(int, const char* name, const List<T>& list, FieldRule rule) {
    if (rule == FieldRule::Secret) return PrintLine(name, "***");
    if (!BeginList(name, list.IsPresent(), list.size())) return;
    for (const T& element : list) PrintElement(element);
    EndList();
  }

 private:
  static std::string ToText(bool value) { return value ? "T" : "F"; }
  static std::string ToText(int64_t value) { return std::to_string(value); }
  static std::string ToText(uint8_t value) { return std::to_string(value); }
  static std::string ToText(int16_t value) { return std::to_string(value); }
  static std::string ToText(int32_t value) { return std::to_string(value); }
  static std::string ToText(float value);
  static std::string ToText(const std::string& value) { return value; }
  template <class T>
  void PrintElement(const T& value) {
    Indent() += ToText(value) + "\n";
  }
  template <class T>
  void PrintElement(const Ref<T>& record) {
    Indent();
    PrintRecord(record.Get());
  }

  std::string& Indent() { return text.append(level, '\t'); }
  void PrintName(const char* name);
  void PrintLine(const char* name, const std::string& value);
  void PrintRecord(const TarsStruct* record);
  bool BeginList(const char* name, bool present, std::size_t count);
  void EndList();

  std::string& text;
  int level = 1;  // of the indentation
};
