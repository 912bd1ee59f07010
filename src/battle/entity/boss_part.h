// A part of a boss that can be hit on its own. Each stands with its boss in battle/creatures.
#pragma once

#include "battle/world/base_entity.h"

class EntityComp : public BaseEntity {
 public:
  EntityComp();
  ~EntityComp() override;

  Ref<Entity> entOwner;
  virtual void SetOwner(Entity* owner);
  void LetGo() override;
  bool StaysListed() const override { return true; }  // the world has a list of its own for them
};
