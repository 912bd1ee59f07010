#pragma once

#include "battle/bullet/bullet_base_entity.h"

// It hurts heroes only, or the enemies of a hero who has thrown it back, and ends at every enemy. Walls stop it,
// whatever its row says.
class BulletAgainstHeroes : public BulletBaseEntity {
 public:
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
};
