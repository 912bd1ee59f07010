// Which C++ class an entity gets, by its config id. Each folder lists its own classes in one of these functions.
#pragma once

#include "battle/world/base_entity.h"
#include "platform/classes.h"

class EntityClasses : public Classes<BaseEntity> {
 public:
  // For classes that are never ticked, see BaseEntity::IsStatic. The range includes both ids.
  template <class T>
  void AddStatic(int first, int last) {
    Add(first, last, []() -> Object* {
      BaseEntity* const entity = new T;
      entity->IsStatic = true;
      return entity;
    });
  }
  template <class T>
  void AddStatic(int id) {
    AddStatic<T>(id, id);
  }
};

void RegisterRoomObjects(EntityClasses& classes);  // battle/objects
void RegisterPickups(EntityClasses& classes);      // battle/objects
void RegisterBullets(EntityClasses& classes);      // battle/bullet. Other bullets are plain BulletBaseEntity
void RegisterBossParts(EntityClasses& classes);    // battle/creatures
