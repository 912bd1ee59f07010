// Bullets that hop.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class CurveGroup;

class BulletJumpBase : public BulletBaseEntity {  // hops along its way, which no distance ends
 public:
  virtual int NUM_JUMP() const { return 2; }
  virtual FP MAX_Y() const { return 3; }  // by which the curve of a hop is multiplied
  virtual bool NeedReboundWall() const { return true; }
  void OverJump() { canJump = false; }
  void OnAwaked() override;
  void OnTick() override;
  void OnUpdateMove() override;
  void OverDis() override;
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;

 private:
  const CurveGroup* jumpCurve = nullptr;
  bool canJump = false;  // it is in the air
  int jumpCount = 0, reboundCount = 0;
  FP originY, jumpStartTime;
};

// The heading after bouncing off a wall. Walls are taken as facing along x: the test for the face that was hit casts
// against no layer at all, and every player's battle counts on that.
inline FP ExcuteReboundWall(FP angle) { return -angle; }
FP ExcuteReboundWallRedLine(const CustomTSTransform& transform);
