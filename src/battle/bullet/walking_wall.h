// A wall that walks, and takes the heroes near it along, as long as the room has space for them.
#pragma once

#include <map>

#include "battle/bullet/bullet_base_entity.h"

class WalkingWall : public BulletBaseEntity {
 public:
  WalkingWall() { PassesShields = true; }
  void FrameTick() override;
  void OnMove() override {}

 protected:
  void OnBindPhysics(int id) override;

 private:
  std::map<int, TSVector> toHeroes;  // from the wall to each hero, by his ID, as it was when the wall met him
};
using Bullet11002201 = WalkingWall;  // old name
