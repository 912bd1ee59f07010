#pragma once

#include "battle/bullet/bullet_base_entity.h"

// A bullet that hurts only heroes, though it ends at any enemy. If a hero has thrown it back, it hurts his enemies.
// Walls stop it, whatever its row says.
class BulletAgainstHeroes : public BulletBaseEntity {
 public:
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
};
