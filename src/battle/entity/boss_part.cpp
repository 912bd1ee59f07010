#include "battle/entity/boss_part.h"

#include "battle/entity/entity.h"

EntityComp::EntityComp() {
  TypeEntity = ETypeEntity::EntityComp;
  NeedRemoveEntity = false;  // the world has a list of its own for them
}
EntityComp::~EntityComp() = default;

void EntityComp::SetOwner(Entity* owner) {
  if (owner) entOwner = Ref<Entity>(owner);
}
void EntityComp::LetGo() {
  entOwner = nullptr;
  BaseEntity::LetGo();
}
