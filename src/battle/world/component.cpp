/*
 * Ties a component to its entity and shares that entity's transform.
 */
#include "battle/world/component.h"

#include "battle/world/base_entity.h"

void BaseComponent::BindEntity(BaseEntity& ent) {
  mEntity = &ent;
  transform = ent.transform;
}
