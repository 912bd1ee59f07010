// Bullets that hop.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class CurveGroup;

// Hops at its start, and again when it has flown its range, which doesn't end it. Between two hops it flies straight
// on.
class HoppingBullet : public BulletBaseEntity {
 public:
  virtual FP HopHeight() const { return 3; }
  virtual bool BouncesOffWalls() const { return true; }  // false: a wall ends the hop
  void OnAwaked() override;
  void OnTick() override;
  void OnUpdateMove() override;
  void OnRangeFlown() override;
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;

 private:
  static constexpr int maxHops = 2;
  void StartHop();
  const CurveGroup* hopCurve = nullptr;  // the height in the course of a hop, from 0 to 1
  bool isHopping = false;
  int hops = 0, bounces = 0;  // so far
  FP ground, hopStart;        // the height and the time at which the hop began
};
using BulletJumpBase = HoppingBullet;  // old name

// The heading after a bounce off a wall. All walls count as facing along x, whichever face the bullet has hit. That is
// meant: another heading would change the battle, and all devices of a team have to compute the same.
inline FP ExcuteReboundWall(FP angle) { return -angle; }
FP ExcuteReboundWallRedLine(const CustomTSTransform& transform);  // the same, for the heading of an entity
