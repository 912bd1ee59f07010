// A bullet that is meant for heroes. Several bosses fire such ones.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

// Hurts heroes only, and ends at every enemy. Walls stop it, whatever its row says.
class HeroBullet : public BulletBaseEntity {
 public:
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
};
