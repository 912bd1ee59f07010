/*
 * Binding stores the entity's address and takes over its transform.
 */
#include "battle/entity/component.h"

#include "battle/entity/base_entity.h"

void BaseComponent::BindEntity(BaseEntity& ent) {
  mEntity = &ent;
  transform = ent.transform;
}
