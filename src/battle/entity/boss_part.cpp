// A part of a boss that is an entity of its own, such as a shield.
#include "battle/entity/boss_part.h"

#include "battle/entity/entity.h"

EntityComp::EntityComp() { TypeEntity = ETypeEntity::EntityComp; }
EntityComp::~EntityComp() = default;

void EntityComp::SetOwner(Entity* owner) {
  if (owner) entOwner = Ref<Entity>(owner);
}
void EntityComp::ReleaseRefs() {
  entOwner = nullptr;
  BaseEntity::ReleaseRefs();
}
