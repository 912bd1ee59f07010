// A bullet that is meant for heroes. Several bosses fire such ones, and a hero may throw one back.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

// Hurts heroes only, or a hero's enemies, and ends at every enemy. Walls stop it, whatever its row says.
class HeroBullet : public BulletBaseEntity {
 public:
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
};
