// What events carry whose kinds of arguments are told by a name.
#pragma once

#include <string>
#include <typeinfo>
#include <variant>
#include <vector>

#include "platform/fixed.h"
#include "platform/object.h"

// One argument of an event. Reading it as another kind than it is throws, and the bus logs that and goes on.
class EventArg {
 public:
  EventArg() = default;
  EventArg(bool value) : value(value) {}
  EventArg(int value) : value(value) {}
  EventArg(int64_t value) : value(value) {}
  EventArg(float value) : value(value) {}  // among sights only
  EventArg(FP value) : value(value) {}
  EventArg(TSVector value) : value(value) {}
  EventArg(Rotation value) : value(value) {}
  EventArg(std::string value) : value(std::move(value)) {}
  EventArg(const char* value) : value(std::string(value)) {}
  EventArg(Object* object) : value(Ref<Object>(object)) {}  // null stands for "none"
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
  T* Entity() const {  // none when it is no T
    const auto* object = std::get_if<Ref<Object>>(&value);
    return object ? dynamic_cast<T*>(object->Get()) : nullptr;
  }

 private:
  [[noreturn]] static void ThrowWrongKind(const std::type_info& wanted);
  std::variant<std::monostate, bool, int, int64_t, float, FP, TSVector, Rotation, std::string, Ref<Object>> value;
};
using EventArgs = std::vector<EventArg>;
