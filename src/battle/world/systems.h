#pragma once

#include <memory>
#include <vector>

#include "battle/world/base_entity.h"
#include "battle/world/life_cycle.h"

void TickEntity(BaseEntity& entity);  // what fails in it is logged, and the others go on

// Ticks the entities that it takes: one kind after the other, and those of a kind in the order in which they came. Who
// comes during the tick has his first one in the next frame. Kinds of which nobody is there cost nothing.
class EntitySystem : public ISystem {
 public:
  void FrameTick() override;
  bool Take(BaseEntity& entity) override;
  void Leave(BaseEntity& entity) override;

 protected:
  static constexpr int notMine = -1;
  virtual int PlaceOf(const BaseEntity& entity) const = 0;  // of its kind among those of this system

 private:
  struct Entry {
    int place;
    Ref<BaseEntity> entity;
  };
  std::vector<Entry>& Changeable();
  std::shared_ptr<std::vector<Entry>> entries = std::make_shared<std::vector<Entry>>();
};

// Of these classes, and of what derives from them.
template <class... Kinds>
class KindSystem : public EntitySystem {
  int PlaceOf(const BaseEntity& entity) const override {
    int place = 0;
    const bool isMine = ((dynamic_cast<const Kinds*>(&entity) || (++place, false)) || ...);
    return isMine ? place : notMine;
  }
};
