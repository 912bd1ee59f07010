// A wall that walks, and takes the heroes near it along, as long as the room has space for them.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class WalkingWall : public BulletBaseEntity {
 public:
  WalkingWall() { PassesShields = true; }
  void OnInitialize() override;
  void FrameTick() override;
  void OnMove() override {}

 protected:
  void OnBindPhysics(int id) override;

 private:
  FP m_Distance = 2;       // it takes heroes from this distance
  TSVector offset;         // from the wall to the first hero when it met him. All heroes are put there
  bool startPush = false;  // it has met a hero
};
using Bullet11002201 = WalkingWall;  // its name in the game
