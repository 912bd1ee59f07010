// TarsWriter, TarsReader and TarsPrinter. Visit() of a record calls their Field() for each field. None of their
// functions is virtual, which makes them fast. Most are defined in tars.cpp, so that the 421 records compile in
// seconds.
#pragma once

#include <algorithm>
#include <iterator>
#include <optional>

#include "proto/tars.h"

enum class FieldRule { Plain, Required, Secret };  // F, REQUIRED and SECRET in the .records files
// The encoding of a field. Its head has the tag in the upper 4 bits and this in the lower ones; from tag 15 on, the tag
// has a byte of its own. String1 and String4 have a length of 1 or 4 bytes. Begin and End surround a record. Zero is
// the number 0, and SimpleList a list of bytes.
enum class WireType {
  Int8,
  Int16,
  Int32,
  Int64,
  Float,
  Double,
  String1,
  String4,
  Map,
  List,
  Begin,
  End,
  Zero,
  SimpleList
};

// Encodes fields. Collects them in a buffer, and appends that to `bytes` when it is full, and at the end.
class TarsWriter {
 public:
  // emptyLists: writes all empty lists, or none of them; nullopt: those that are present.
  explicit TarsWriter(std::string& bytes, std::optional<bool> emptyLists = {}) : bytes(bytes), emptyLists(emptyLists) {}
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
    if (list.empty() && !emptyLists.value_or(list.IsPresent())) return;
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
  void AdvanceTo(char* next) {  // behind the bytes that were written to the buffer
    writePosition = next;
    if (std::size_t(std::end(buffer) - writePosition) < maxNumberSize) Flush();
  }
  char* EncodeHead(int tag, WireType type) {  // returns the place behind the head
    char* next = writePosition;
    if (tag < 15) {
      *next++ = char(tag << 4 | int(type));
    } else {
      *next++ = char(0xF0 | int(type));
      *next++ = char(tag);
    }
    return next;
  }
  void AppendHead(int tag, WireType type) { AdvanceTo(EncodeHead(tag, type)); }
  void PutNumber(int tag, WireType type, uint64_t value, int size);  // a head, and a number of `size` bytes

  std::string& bytes;
  const std::optional<bool> emptyLists;
  char buffer[500];              // the buffer
  char* writePosition = buffer;  // its end
};

// Decodes fields. If a field is absent, numbers and texts keep their value, records become null, and lists absent.
// Throws a Failure if the bytes are damaged.
class TarsReader {
 public:
  explicit TarsReader(std::string_view bytes) : at(bytes.data()), end(at + bytes.size()) {}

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
      if (type == WireType::SimpleList) return GetRawBytes(list);
    }
    std::size_t count = ReadListCount();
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
    if constexpr (sizeof(T) > 1) CountPart();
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
    if (at == end || tag >= 15) return FindSlow(tag, rule);
    const int nextTag = uint8_t(*at) >> 4;  // nearly always the wanted one or a later one
    const WireType nextType = WireType(*at & 15);
    if (nextTag == tag && nextType != WireType::End) {
      type = nextType;
      ++at;
      return true;
    }
    const bool absent = nextType == WireType::End || nextTag > tag;
    return absent && rule != FieldRule::Required ? false : FindSlow(tag, rule);
  }
  bool FindSlow(int tag, FieldRule rule);  // the rest of Find, for the rare cases

  std::size_t BytesLeft() const { return std::size_t(end - at); }
  const char* Take(std::size_t size);
  template <class T>
  T TakeBigEndian();
  void ReadHead();
  void ReadElementHead();                 // of an element of a list, whose tag is 0
  int64_t ReadNumber(WireType largest) {  // throws if the message has a larger type
    if (type == WireType::Zero) return 0;
    return type == WireType::Int8 && at != end ? int8_t(*at++) : ReadLongNumber(largest);
  }
  int64_t ReadLongNumber(WireType largest);  // the rest of ReadNumber(), for the rarer types
  std::size_t ReadCount();                   // reads the number of elements, which has a head of its own
  std::size_t ReadListCount();               // the same, but throws if the field is no list
  std::string_view ReadText();
  std::string_view ReadRawBytes();
  void CountPart();  // counts a record or an element. Throws if the message has too many
  void BeginRecord();
  void EndRecord() {
    at != end&& WireType(*at) == WireType::End ? void(++at) : SkipToEnd(0);
    --depth;
  }
  void Skip(int level);       // the field whose head was read last
  void SkipToEnd(int level);  // of the record

  const char* at;
  const char* const end;
  WireType type = WireType::Zero;
  int headTag = 0;    // of the field whose head was read last, like type
  int depth = 0;      // records around this field
  int partCount = 0;  // records and elements of lists in the message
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
