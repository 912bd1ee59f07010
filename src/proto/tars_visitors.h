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
enum class Wire { Int8, Int16, Int32, Int64, Float, Double, String1, String4, Map, List, Begin, End, Zero, SimpleList };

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
  static constexpr std::size_t largestPiece = 10;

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
    if (list.empty() && !emptyLists.value_or(list.Present())) return;
    Head(tag, Wire::List);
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
    Head(tag, Wire::Begin);
    record.T::Visit(*this);
    Head(0, Wire::End);
  }
  [[noreturn]] static void ThrowNoRecord();

  void Flush();
  void MoveTo(char* next) {  // behind the bytes that were written to the buffer
    at = next;
    if (std::size_t(std::end(gathered) - at) < largestPiece) Flush();
  }
  char* PutHead(int tag, Wire type) {  // returns the place behind the head
    char* next = at;
    if (tag < 15) {
      *next++ = char(tag << 4 | int(type));
    } else {
      *next++ = char(0xF0 | int(type));
      *next++ = char(tag);
    }
    return next;
  }
  void Head(int tag, Wire type) { MoveTo(PutHead(tag, type)); }
  void Piece(int tag, Wire type, uint64_t value, int size);  // a head, and a number of `size` bytes

  std::string& bytes;
  const std::optional<bool> emptyLists;
  char gathered[500];   // the buffer
  char* at = gathered;  // its end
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
      if (type == Wire::SimpleList) return GetRawBytes(list);
    }
    std::size_t count = ListCount();
    list.reserve(std::min<std::size_t>(count, 16));  // a damaged message may have a huge count
    for (; count > 0; --count) {
      ReadElementHead();
      GetElement(list);
    }
  }

 private:
  // Get() reads the value of the field whose head was read last.
  void Get(bool& value) { value = Number(Wire::Int8) != 0; }
  void Get(uint8_t& value) { value = uint8_t(Number(Wire::Int8)); }
  void Get(int16_t& value) { value = int16_t(Number(Wire::Int16)); }
  void Get(int32_t& value) { value = int32_t(Number(Wire::Int32)); }
  void Get(int64_t& value) { value = Number(Wire::Int64); }
  void Get(float& value);
  void Get(std::string& value) { value = Text(); }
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
    if (at == end || tag >= 15) return Search(tag, rule);
    const int nextTag = uint8_t(*at) >> 4;  // nearly always the wanted one or a later one
    const Wire nextType = Wire(*at & 15);
    if (nextTag == tag && nextType != Wire::End) {
      type = nextType;
      ++at;
      return true;
    }
    const bool absent = nextType == Wire::End || nextTag > tag;
    return absent && rule != FieldRule::Required ? false : Search(tag, rule);
  }
  bool Search(int tag, FieldRule rule);  // the rest of Find, for the rare cases

  std::size_t Left() const { return std::size_t(end - at); }
  const char* Take(std::size_t size);
  template <class T>
  T TakeNumber();
  void ReadHead();
  void ReadElementHead();         // of an element of a list, whose tag is 0
  int64_t Number(Wire largest) {  // throws if the message has a larger type
    if (type == Wire::Zero) return 0;
    return type == Wire::Int8 && at != end ? int8_t(*at++) : LongNumber(largest);
  }
  int64_t LongNumber(Wire largest);  // the rest of Number(), for the rarer types
  std::size_t Count();               // reads the number of elements, which has a head of its own
  std::size_t ListCount();           // the same, but throws if the field is no list
  std::string_view Text();
  std::string_view RawBytes();
  void CountPart();  // counts a record or an element. Throws if the message has too many
  void BeginRecord();
  void EndRecord() {
    at != end&& Wire(*at) == Wire::End ? void(++at) : SkipToEnd(0);
    --depth;
  }
  void Skip(int level);       // the field whose head was read last
  void SkipToEnd(int level);  // of the record

  const char* at;
  const char* const end;
  Wire type = Wire::Zero;
  int headTag = 0;  // of the field whose head was read last, like type
  int depth = 0;    // records around this field
  int parts = 0;    // records and elements of lists in the message
};

// Writes fields as text, for the log.
class TarsPrinter {
 public:
  explicit TarsPrinter(std::string& text) : text(text) {}

  template <class T>
  void Field(int, const char* name, const T& value, FieldRule rule) {
    Line(name, rule == FieldRule::Secret ? "***" : Shown(value));
  }
  template <class T>
  void Field(int, const char* name, const Ref<T>& record, FieldRule) {
    Name(name);
    Record(record.Get());
  }
  template <class T>
  void Field(int, const char* name, const List<T>& list, FieldRule rule) {
    if (rule == FieldRule::Secret) return Line(name, "***");
    if (!BeginList(name, list.Present(), list.size())) return;
    for (const T& element : list) Element(element);
    EndList();
  }

 private:
  static std::string Shown(bool value) { return value ? "T" : "F"; }
  static std::string Shown(int64_t value) { return std::to_string(value); }
  static std::string Shown(uint8_t value) { return std::to_string(value); }
  static std::string Shown(int16_t value) { return std::to_string(value); }
  static std::string Shown(int32_t value) { return std::to_string(value); }
  static std::string Shown(float value);
  static std::string Shown(const std::string& value) { return value; }
  template <class T>
  void Element(const T& value) {
    Tabs() += Shown(value) + "\n";
  }
  template <class T>
  void Element(const Ref<T>& record) {
    Tabs();
    Record(record.Get());
  }

  std::string& Tabs() { return text.append(level, '\t'); }
  void Name(const char* name);
  void Line(const char* name, const std::string& value);
  void Record(const TarsStruct* record);
  bool BeginList(const char* name, bool present, std::size_t count);
  void EndList();

  std::string& text;
  int level = 1;  // of the indentation
};
