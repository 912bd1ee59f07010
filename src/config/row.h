// A pointer to a row of the game's data; null: there is no such row. It is valid forever, since the data are never
// freed. If it is null, -> and * throw.
#pragma once

#include <type_traits>

#include "platform/object.h"

template <class T>
class Row {
 public:
  Row() = default;
  Row(std::nullptr_t) {}
  Row(const T* row) : row(row) {}

  const T* Get() const { return row; }
  const T* operator->() const {
    if (!row) ThrowMissing(typeid(const T*));
    return row;
  }
  const T& operator*() const { return *operator->(); }
  explicit operator bool() const { return row; }
  bool operator==(const Row&) const = default;

 private:
  const T* row = nullptr;
};
