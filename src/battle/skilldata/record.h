// What the records of the skill editor have in common. Each names its fields once, in Fields; a reader, a writer and
// the sample content's text reader visit them.
//
// In the files a field is a key byte and its value. The keys look like those of protocol buffers, but three of the
// particle's do not describe their value: only the whole byte says which field it is.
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

// Bytes that are read in place. A skipped value may lead past their end.
struct ByteStream {
  std::string_view bytes;
  int64_t position = 0;
};

class FieldVisitor;

class Record : public Object {
 public:
  virtual void Fields(FieldVisitor& visitor) = 0;
  virtual void Preset() {}  // values other than 0 that a read begins with
};

// The records that a field holds: at most one, or a list.
class RecordSlot {
 public:
  explicit RecordSlot(bool isList) : isList(isList) {}
  const bool isList;
  virtual std::size_t Size() = 0;
  virtual Record& At(std::size_t index) = 0;
  virtual Record& Add() = 0;  // a single record that is there already is read into again

 protected:
  ~RecordSlot() = default;
};

using Text = std::optional<std::string>;  // an absent text is not written, an empty one is

enum class ZeroRule { Written, LeftOut };

class FieldVisitor {
 public:
  virtual void Visit(int key, const char* name, int32_t& value) = 0;
  virtual void Visit(int key, const char* name, bool& value) = 0;
  virtual void Visit(int key, const char* name, float& value) = 0;
  virtual void Visit(int key, const char* name, FP& value) = 0;  // stored in thousandths
  virtual void Visit(int key, const char* name, Text& value) = 0;
  virtual void Visit(int key, const char* name, std::vector<int32_t>& value) = 0;                 // a key for each
  virtual void Visit(int key, const char* name, std::optional<std::vector<int32_t>>& value) = 0;  // a count for all
  virtual void Visit(int key, const char* name, RecordSlot& records) = 0;
  virtual void VisitEnum(int key, const char* name, int32_t& value, ZeroRule zero) = 0;

  template <class E>
  requires std::is_enum_v<E>
  void Visit(int key, const char* name, E& value, ZeroRule zero = ZeroRule::Written) {
    int32_t number = int32_t(value);  // any number: newer editors may know more members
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

// Whatever is wrong with the data is a Failure; what was read until then stays in the record.
void ReadRecord(ByteStream& stream, Record& record);  // to the end of the stream
void ReadRecord(ByteStream& stream, int32_t length, Record& record);
void ReadLengthDelimited(ByteStream& stream, Record& record);
void WriteRecord(std::string& stream, const Record& record);
void WriteLengthDelimited(std::string& stream, const Record& record);
std::string_view Present(const std::optional<std::string_view>& bytes);  // a Failure when there are none

// The operations that every record class R offers, into a new record or one that is there. Reading into one keeps what
// the data does not set, and appends to its lists.
template <class R>
class RecordOf : public Record {
 public:
  static R& Deserialize(std::optional<std::string_view> bytes, R& instance) {
    ByteStream stream{Present(bytes)};
    return Deserialize(stream, instance);
  }
  static R& Deserialize(ByteStream& stream, R& instance) { return ReadRecord(stream, instance), instance; }
  static R& DeserializeLengthDelimited(ByteStream& stream, R& instance) {
    return ReadLengthDelimited(stream, instance), instance;
  }
  static R& DeserializeLength(ByteStream& stream, int32_t length, R& instance) {
    return ReadRecord(stream, length, instance), instance;
  }
  static Ref<R> Deserialize(std::optional<std::string_view> bytes) { return Ref<R>(&Deserialize(bytes, *Make<R>())); }
  static Ref<R> Deserialize(ByteStream& stream) { return Ref<R>(&Deserialize(stream, *Make<R>())); }
  static Ref<R> DeserializeLengthDelimited(ByteStream& stream) {
    return Ref<R>(&DeserializeLengthDelimited(stream, *Make<R>()));
  }
  static Ref<R> DeserializeLength(ByteStream& stream, int32_t length) {
    return Ref<R>(&DeserializeLength(stream, length, *Make<R>()));
  }

  static void Serialize(std::string& stream, const R& instance) { WriteRecord(stream, instance); }

  // --- nothing here calls these
  static void SerializeLengthDelimited(std::string& stream, const R& instance) {
    WriteLengthDelimited(stream, instance);
  }
  static std::string SerializeToBytes(const R& instance) {
    std::string bytes;
    WriteRecord(bytes, instance);
    return bytes;
  }
};

}  // namespace QVSkillEditor
