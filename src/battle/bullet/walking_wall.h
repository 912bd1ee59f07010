// A wall that walks, and takes the heroes near it along, as long as the room has space for them.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class WalkingWall : public BulletBaseEntity {
 public:
  WalkingWall() { PassesShields = true; }
  void FrameTick() override;
  void OnMove() override {}

 protected:
  void OnBindPhysics(int id) override;

 private:
  // From the wall to the first hero whom it has met, when it met him. None: it hasn't met any. All heroes near the wall
  // are put there.
  std::optional<TSVector> toHeroes;
};
using Bullet11002201 = WalkingWall;  // old name
