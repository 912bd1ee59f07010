// The systems that tick a world's entities in each logic frame. systems.cpp has their order.
#pragma once

#include <algorithm>
#include <iterator>
#include <memory>
#include <vector>

#include "battle/world/base_entity.h"
#include "battle/world/life_cycle.h"

void TickEntity(BaseEntity& entity);  // logs an exception, so that the other entities are still ticked

// Ticks entities of several kinds: all of the first kind, then all of the second, and so on. Within a kind, the entity
// that was added first comes first. An entity that is added during the tick is ticked from the next frame on.
class EntitySystem : public ISystem {
 public:
  void FrameTick() override;
  bool TryAddEntity(BaseEntity& entity) override;
  void RemoveEntity(BaseEntity& entity) override;

 protected:
  static constexpr int notHandled = -1;
  virtual int GetTickOrder(const BaseEntity& entity) const = 0;  // the order of the entity's kind, or notHandled

 private:
  struct Entry {
    int tickOrder;
    Ref<BaseEntity> entity;
  };
  std::vector<Entry>& EditableEntries();
  std::shared_ptr<std::vector<Entry>> entries = std::make_shared<std::vector<Entry>>();  // sorted by tickOrder
};

// Ticks entities of these classes, and of classes that derive from them, in the order of the classes.
template <class... Kinds>
class KindSystem : public EntitySystem {
  int GetTickOrder(const BaseEntity& entity) const override {
    const bool isOfKind[] = {bool(dynamic_cast<const Kinds*>(&entity))...};
    const auto first = std::ranges::find(isOfKind, true);
    return first != std::end(isOfKind) ? int(first - isOfKind) : notHandled;
  }
};
