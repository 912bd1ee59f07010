// Who writes, reads and prints the records, for the functions in which records name their fields. What is done for each
// kind of number is called straight away, and stands in tars.cpp: 421 records then build in seconds and travel fast.
#pragma once

#include <algorithm>
#include <iterator>
#include <optional>

#include "proto/tars.h"

enum class FieldRule { Plain, Required, Secret };
enum class Wire { Int8, Int16, Int32, Int64, Float, Double, String1, String4, Map, List, Begin, End, Zero, SimpleList };

// Gathers what it writes, so that the text grows seldom.
class TarsWriter {
 public:
  // Empty lists are all written, or all left out; none: as each of them knows.
  explicit TarsWriter(std::string& bytes, std::optional<bool> emptyLists = {}) : bytes(bytes), emptyLists(emptyLists) {}
  TarsWriter(const TarsWriter&) = delete;
  ~TarsWriter() { Flush(); }

  template <class T>
  void Field(int tag, const char*, const T& value, FieldRule) {
    Put(tag, value);
  }

 private:
  static constexpr std::size_t largestPiece = 10;  // a long head and eight bytes; there is always room for it

  void Put(int tag, int64_t value);  // as short as it goes
  void Put(int tag, bool value) { Put(tag, int64_t(value)); }
  void Put(int tag, uint8_t value) { Put(tag, int64_t(int8_t(value))); }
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
  void MoveTo(char* next) {
    at = next;
    if (std::size_t(std::end(gathered) - at) < largestPiece) Flush();
  }
  char* PutHead(int tag, Wire type) {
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
  void Piece(int tag, Wire type, uint64_t value, int size);

  std::string& bytes;
  const std::optional<bool> emptyLists;
  char gathered[500];
  char* at = gathered;
};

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
    list.reserve(std::min<std::size_t>(count, 16));  // a hostile message may promise more than it holds
    for (; count > 0; --count) {
      ReadElementHead();
      GetElement(list);
    }
  }

 private:
  // Of the head just read.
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

  [[gnu::always_inline]] bool Find(int tag, FieldRule rule) {
    if (at == end || tag >= 15) return Search(tag, rule);
    const int nextTag = uint8_t(*at) >> 4;  // it's nearly always the wanted one, or that is absent
    const Wire nextType = Wire(*at & 15);
    if (nextTag == tag && nextType != Wire::End) {
      type = nextType;
      ++at;
      return true;
    }
    const bool absent = nextType == Wire::End || nextTag > tag;
    return absent && rule != FieldRule::Required ? false : Search(tag, rule);
  }
  bool Search(int tag, FieldRule rule);

  std::size_t Left() const { return std::size_t(end - at); }
  const char* Take(std::size_t size);
  template <class T>
  T TakeNumber();
  void ReadHead();
  void ReadElementHead();
  int64_t Number(Wire largest) {
    if (type == Wire::Zero) return 0;
    return type == Wire::Int8 && at != end ? int8_t(*at++) : LongNumber(largest);
  }
  int64_t LongNumber(Wire largest);
  std::size_t Count();
  std::size_t ListCount();
  std::string_view Text();
  std::string_view RawBytes();
  void CountPart();
  void BeginRecord();
  void EndRecord() {
    at != end&& Wire(*at) == Wire::End ? void(++at) : SkipToEnd(0);
    --depth;
  }
  void Skip(int level);
  void SkipToEnd(int level);

  const char* at;
  const char* const end;
  Wire type = Wire::Zero;
  int headTag = 0, depth = 0, parts = 0;
};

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
  int level = 1;
};
