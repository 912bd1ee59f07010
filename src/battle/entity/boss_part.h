// A part of a boss that is an entity of its own, such as a shield. Its subclasses are in battle/creatures, next to the
// boss.
#pragma once

#include "battle/world/base_entity.h"

class EntityComp : public BaseEntity {
 public:
  EntityComp();
  ~EntityComp() override;

  Ref<Entity> entOwner;                  // the boss. null: not set yet
  virtual void SetOwner(Entity* owner);  // null: changes nothing
  void ReleaseRefs() override;
  bool StaysListed() const override { return true; }  // in the world, after DisposeAll()
};
