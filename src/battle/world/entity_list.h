// What WorldMgr::GetEntities() returns: the entities of one class, in the order in which they were added.
//
// It is a snapshot, and costs nothing to take. It stays the same while entities are added and removed. To see such
// changes in a loop, call GetEntities() again.
#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "battle/forward.h"

using EntityVector = std::vector<Ref<BaseEntity>>;
template <class T>
class EntityList {
 public:
  explicit EntityList(std::shared_ptr<const EntityVector> entities) : entities(std::move(entities)) {}
  std::size_t size() const { return entities ? entities->size() : 0; }
  bool empty() const { return size() == 0; }
  T* operator[](std::size_t index) const { return static_cast<T*>((*entities)[index].Get()); }  // all are exactly T

  struct Iterator {
    using value_type = T*;
    using difference_type = std::ptrdiff_t;
    const EntityList* list = nullptr;
    std::size_t index = 0;
    T* operator*() const { return (*list)[index]; }
    Iterator& operator++() { return ++index, *this; }
    Iterator operator++(int) { return {list, index++}; }
    bool operator==(const Iterator&) const = default;
  };
  Iterator begin() const { return {this, 0}; }
  Iterator end() const { return {this, size()}; }

 private:
  std::shared_ptr<const EntityVector> entities;  // null: there has never been an entity of this class
};
