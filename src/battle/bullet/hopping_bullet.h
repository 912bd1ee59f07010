// Bullets that hop.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class CurveGroup;

// Hops along its way: at its start, and again when it has flown its range, which doesn't end it.
class HoppingBullet : public BulletBaseEntity {
 public:
  virtual int NUM_JUMP() const { return 2; }             // hops
  virtual FP MAX_Y() const { return 3; }                 // the height of a hop: its curve is multiplied by it
  virtual bool NeedReboundWall() const { return true; }  // true: it bounces off walls; false: they end its hop
  void OverJump() { canJump = false; }                   // ends the hop
  void OnAwaked() override;
  void OnTick() override;
  void OnUpdateMove() override;
  void OverDis() override;
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;

 private:
  const CurveGroup* jumpCurve = nullptr;
  bool canJump = false;  // it hops now
  int jumpCount = 0, reboundCount = 0;
  FP originY, jumpStartTime;  // of the hop
};
using BulletJumpBase = HoppingBullet;  // its name in the game

// The heading after a bounce off a wall. All walls count as facing along x, whichever face the bullet has hit. That is
// meant: another heading would change the battle, and all devices of a team have to compute the same.
inline FP ExcuteReboundWall(FP angle) { return -angle; }
FP ExcuteReboundWallRedLine(const CustomTSTransform& transform);  // the same, for the heading of an entity
