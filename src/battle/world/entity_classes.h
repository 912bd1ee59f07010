// Which C++ class an entity gets, by its config id. Each folder lists its own classes in one of these functions.
#pragma once

#include "battle/world/base_entity.h"
#include "platform/classes.h"

class EntityClasses : public Classes<BaseEntity> {
 public:
  // For classes that are never ticked, see BaseEntity::StandsStill. The range includes both ids.
  template <class T>
  void AddStill(int first, int last) {
    Add(first, last, []() -> Object* {
      BaseEntity* const entity = new T;
      entity->StandsStill = true;
      return entity;
    });
  }
  template <class T>
  void AddStill(int id) {
    AddStill<T>(id, id);
  }
};

void ListRoomObjects(EntityClasses& classes);  // battle/objects
void ListPickups(EntityClasses& classes);      // battle/objects
void ListBullets(EntityClasses& classes);      // battle/bullet. Other bullets are plain BulletBaseEntity
void ListBossParts(EntityClasses& classes);    // battle/creatures
