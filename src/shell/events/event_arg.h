// A value of any type, for events whose other fields tell which type it has.
#pragma once

#include <string>
#include <typeinfo>
#include <variant>
#include <vector>

#include "platform/fixed.h"
#include "platform/object.h"

// If a listener reads it as the wrong type, As() throws. The dispatcher logs that, and goes on with the next listener.
class EventArg {
 public:
  EventArg() = default;
  EventArg(bool value) : value(value) {}
  EventArg(int value) : value(value) {}
  EventArg(int64_t value) : value(value) {}
  EventArg(float value) : value(value) {}  // never for the battle's logic: it has only fixed-point numbers
  EventArg(FP value) : value(value) {}
  EventArg(TSVector value) : value(value) {}
  EventArg(Rotation value) : value(value) {}
  EventArg(std::string value) : value(std::move(value)) {}
  EventArg(const char* value) : value(std::string(value)) {}
  EventArg(Object* object) : value(Ref<Object>(object)) {}  // may be null
  template <class T>
  EventArg(const Ref<T>& object) : value(Ref<Object>(object)) {}

  template <class T>
  bool Is() const {
    return std::holds_alternative<T>(value);
  }
  template <class T>
  const T& As() const {
    if (const T* found = std::get_if<T>(&value)) return *found;
    ThrowWrongKind(typeid(T));
  }
  template <class T>
  T* Entity() const {  // an object of any class. Null: it is no T
    const auto* object = std::get_if<Ref<Object>>(&value);
    return object ? dynamic_cast<T*>(object->Get()) : nullptr;
  }

 private:
  [[noreturn]] static void ThrowWrongKind(const std::type_info& wanted);
  std::variant<std::monostate, bool, int, int64_t, float, FP, TSVector, Rotation, std::string, Ref<Object>> value;
};
using EventArgs = std::vector<EventArg>;
