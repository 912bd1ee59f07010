// The classes of entities that the game's data asks for by config id. Each list stands beside its classes.
#pragma once

#include "battle/world/base_entity.h"
#include "platform/classes.h"

class EntityClasses : public Classes<BaseEntity> {
 public:
  template <class T>
  void AddStill(int first, int last) {  // no system ticks them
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
void ListBullets(EntityClasses& classes);      // battle/bullet: those that differ from the plain one
void ListBossParts(EntityClasses& classes);    // battle/creatures
