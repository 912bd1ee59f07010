// The base of the skill editor's records. A record lists its fields once, in VisitFields(). Three visitors use this
// list: they read a record from a file, write it, and read it from JSON (record_json.h).
//
// In a file, each field is a key byte and a value. The keys look like those of protocol buffers, where the lowest three
// bits tell the type of the value. Some fields of SkillParticle break that rule. So a reader has to compare the whole
// byte, and tools for protocol buffers can't read these files.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "platform/fixed.h"
#include "platform/object.h"

namespace QVSkillEditor {

struct ByteStream {
  std::string_view bytes;
  int64_t position = 0;  // of the next byte to read. A damaged file may set it behind the end
};

class FieldVisitor;

class Record : public Object {
 public:
  virtual void VisitFields(FieldVisitor& visitor) = 0;
  // Sets the fields that have a default other than 0. Each read begins with this call, also if the record has been read
  // before.
  virtual void SetDefaults() {}
};

// A field that holds a record or a list of records, whatever their class.
class RecordSlot {
 public:
  explicit RecordSlot(bool isList) : isList(isList) {}
  const bool isList;
  virtual std::size_t Size() = 0;
  virtual Record& At(std::size_t index) = 0;
  virtual Record& Add() = 0;  // returns the record to read into: a new one, unless a single record exists already

 protected:
  ~RecordSlot() = default;
};

using Text = std::optional<std::string>;  // none: the file doesn't have the field

enum class ZeroRule { Written, LeftOut };  // what a file does with an enumeration that is 0

// Gets each field of a record, with its key in files and its name in JSON.
class FieldVisitor {
 public:
  virtual void Visit(int key, const char* name, int32_t& value) = 0;
  virtual void Visit(int key, const char* name, bool& value) = 0;
  virtual void Visit(int key, const char* name, float& value) = 0;
  virtual void Visit(int key, const char* name, FP& value) = 0;  // stored in thousandths
  virtual void Visit(int key, const char* name, Text& value) = 0;
  // Two kinds of lists. In a file, the first kind has the key before each number. The second kind has the key once, and
  // then a count.
  virtual void Visit(int key, const char* name, std::vector<int32_t>& value) = 0;
  virtual void Visit(int key, const char* name, std::optional<std::vector<int32_t>>& value) = 0;
  virtual void Visit(int key, const char* name, RecordSlot& records) = 0;
  virtual void VisitEnum(int key, const char* name, int32_t& value, ZeroRule zero) = 0;

  template <class E>
  requires std::is_enum_v<E>
  void Visit(int key, const char* name, E& value, ZeroRule zero = ZeroRule::Written) {
    int32_t number = int32_t(value);  // a newer editor may write numbers that E doesn't have
    VisitEnum(key, name, number, zero);
    value = E(number);
  }
  template <class R>
  void Visit(int key, const char* name, Ref<R>& value) {
    struct Slot final : RecordSlot {
      explicit Slot(Ref<R>& record) : RecordSlot(false), record(record) {}
      std::size_t Size() override { return record ? 1 : 0; }
      Record& At(std::size_t) override { return *record; }
      Record& Add() override { return record ? *record : *(record = Make<R>()); }
      Ref<R>& record;
    } slot(value);
    Visit(key, name, static_cast<RecordSlot&>(slot));
  }
  template <class R>
  void Visit(int key, const char* name, std::vector<Ref<R>>& value) {
    struct Slot final : RecordSlot {
      explicit Slot(std::vector<Ref<R>>& list) : RecordSlot(true), list(list) {}
      std::size_t Size() override { return list.size(); }
      Record& At(std::size_t index) override { return *list[index]; }
      Record& Add() override { return *list.emplace_back(Make<R>()); }
      std::vector<Ref<R>>& list;
    } slot(value);
    Visit(key, name, static_cast<RecordSlot&>(slot));
  }

 protected:
  ~FieldVisitor() = default;
};

// These throw a Failure if the data is damaged. The record keeps the fields that were read before.
void ReadRecord(ByteStream& stream, Record& record);  // to the end of the stream
void ReadRecord(ByteStream& stream, int32_t length, Record& record);
void ReadLengthDelimited(ByteStream& stream, Record& record);  // the length comes first
void WriteRecord(std::string& stream, const Record& record);
void WriteLengthDelimited(std::string& stream, const Record& record);
std::string_view RequireBytes(const std::optional<std::string_view>& bytes);  // throws a Failure if there are none

// The functions of each record class R. A read without an instance makes a new record. A read into an instance appends
// to its lists, but replaces lists with a count. Other fields that aren't in the data keep their value, except for
// enumerations and the fields of SetDefaults().
template <class R>
class RecordOf : public Record {
 public:
  static Ref<R> Deserialize(std::optional<std::string_view> bytes) { return Ref<R>(&Deserialize(bytes, *Make<R>())); }
  static R& Deserialize(std::optional<std::string_view> bytes, R& instance) {
    ByteStream stream{RequireBytes(bytes)};
    return Deserialize(stream, instance);
  }
  static R& Deserialize(ByteStream& stream, R& instance) { return ReadRecord(stream, instance), instance; }

  // --- for the tool that writes the sample content
  static std::string SerializeToBytes(const R& instance) {
    std::string bytes;
    WriteRecord(bytes, instance);
    return bytes;
  }

  // --- nothing here calls these
  static Ref<R> Deserialize(ByteStream& stream) { return Ref<R>(&Deserialize(stream, *Make<R>())); }
  static Ref<R> DeserializeLengthDelimited(ByteStream& stream) {
    return Ref<R>(&DeserializeLengthDelimited(stream, *Make<R>()));
  }
  static R& DeserializeLengthDelimited(ByteStream& stream, R& instance) {
    return ReadLengthDelimited(stream, instance), instance;
  }
  static Ref<R> DeserializeLength(ByteStream& stream, int32_t length) {
    return Ref<R>(&DeserializeLength(stream, length, *Make<R>()));
  }
  static R& DeserializeLength(ByteStream& stream, int32_t length, R& instance) {
    return ReadRecord(stream, length, instance), instance;
  }
  static void Serialize(std::string& stream, const R& instance) { WriteRecord(stream, instance); }
  static void SerializeLengthDelimited(std::string& stream, const R& instance) {
    WriteLengthDelimited(stream, instance);
  }
};

}  // namespace QVSkillEditor
