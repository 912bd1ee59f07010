// A bullet that flies in a high arc to its owner's target. Where it lands, it leaves a bullet that hurts by touch.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class LobbedBullet : public BulletBaseEntity {
 public:
  virtual FP m_ParabolaVertex() const { return 5; }  // the height of the arc
  void FrameTick() override;                         // the row's life time begins when the bullet has landed

 protected:
  void OnBindPhysics(int id) override;
  void Aim();
  virtual void OnLanded();

 private:
  void FlyAlongArc();
  void Land();
  TSVector2 start;     // on the ground
  TSVector direction;  // over the ground; zero: no target, or it is where the bullet started
  FP a, b;             // the height is a * x * x + b * x, and x is the distance from the start
  bool hasLanded = false;
  FP endsAt;  // after its landing, in world time
};
using Bullet11002001 = LobbedBullet;  // old name
