// Records that travel between the client and its servers, in the Tars encoding. Each record names its fields once, in a
// list file below records/; reader, writer and printer visit them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/object.h"

class TarsVisitor;

class TarsStruct : public Object {
 public:
  virtual const char* ClassName() const = 0;
  virtual void Fields(TarsVisitor& visitor) = 0;

  void WriteTo(std::string& bytes) const;
  void ReadFrom(std::string_view bytes);  // throws a Failure; what was read until then stays
  std::string Encoded() const;
  std::string GetString() const;  // for the log. Passwords and the like are not in it
};

// A list that knows whether it came at all: an absent one is not sent, an empty one is, once somebody has assigned it.
template <class T>
class List : public std::vector<T> {
 public:
  using std::vector<T>::vector;
  List& operator=(std::vector<T> values) {
    std::vector<T>::operator=(std::move(values));
    present = true;
    return *this;
  }
  List& operator=(std::initializer_list<T> values) { return *this = std::vector<T>(values); }
  template <class Iterator>
  void assign(Iterator first, Iterator last) {
    *this = std::vector<T>(first, last);
  }
  bool Present() const { return present || !this->empty(); }
  void SetPresent(bool value) {
    present = value;
    if (!value) this->clear();
  }

 private:
  bool present = false;
};
template <class T>
using Records = List<Ref<T>>;

enum class FieldRule { Plain, Required, Secret };

// What a visitor sees of a nested record and of a list of them.
class RecordSlot {
 public:
  virtual TarsStruct* Get() = 0;
  virtual TarsStruct& MakeNew() = 0;
  virtual void Drop() = 0;
};
class RecordListSlot {
 public:
  RecordListSlot(bool present, std::size_t size) : present(present), size(size) {}
  virtual TarsStruct* At(std::size_t index) = 0;
  virtual TarsStruct& Add() = 0;
  virtual void SetPresent(bool present) = 0;
  const bool present;  // as the list came
  const std::size_t size;
};

class TarsVisitor {
 public:
  virtual void Visit(int tag, const char* name, bool& value, FieldRule rule) = 0;
  virtual void Visit(int tag, const char* name, uint8_t& value, FieldRule rule) = 0;
  virtual void Visit(int tag, const char* name, int16_t& value, FieldRule rule) = 0;
  virtual void Visit(int tag, const char* name, int32_t& value, FieldRule rule) = 0;
  virtual void Visit(int tag, const char* name, int64_t& value, FieldRule rule) = 0;
  virtual void Visit(int tag, const char* name, float& value, FieldRule rule) = 0;
  virtual void Visit(int tag, const char* name, std::string& value, FieldRule rule) = 0;
  virtual void Visit(int tag, const char* name, List<uint8_t>& value, FieldRule rule) = 0;
  virtual void Visit(int tag, const char* name, List<int32_t>& value, FieldRule rule) = 0;
  virtual void Visit(int tag, const char* name, List<int64_t>& value, FieldRule rule) = 0;
  virtual void Visit(int tag, const char* name, List<std::string>& value, FieldRule rule) = 0;
  virtual void Visit(int tag, const char* name, RecordSlot& record) = 0;
  virtual void Visit(int tag, const char* name, RecordListSlot& records) = 0;

  template <class T>
  void Visit(int tag, const char* name, Ref<T>& value, FieldRule) {
    struct Slot : RecordSlot {
      explicit Slot(Ref<T>& ref) : ref(ref) {}
      TarsStruct* Get() override { return ref.Get(); }
      TarsStruct& MakeNew() override {
        ref = Make<T>();
        return *ref;
      }
      void Drop() override { ref = nullptr; }
      Ref<T>& ref;
    } slot(value);
    Visit(tag, name, static_cast<RecordSlot&>(slot));
  }
  template <class T>
  void Visit(int tag, const char* name, Records<T>& value, FieldRule) {
    struct Slot : RecordListSlot {
      explicit Slot(Records<T>& list) : RecordListSlot(list.Present(), list.size()), list(list) {}
      TarsStruct* At(std::size_t index) override { return list[index].Get(); }
      TarsStruct& Add() override {
        list.push_back(Make<T>());
        return *list.back();
      }
      void SetPresent(bool present) override { list.SetPresent(present); }
      Records<T>& list;
    } slot(value);
    Visit(tag, name, static_cast<RecordListSlot&>(slot));
  }

 protected:
  ~TarsVisitor() = default;
};
