// Bullets that fly along a curve, or weave.
#pragma once

#include <array>

#include "battle/bullet/bullet_base_entity.h"

// A quadratic Bézier curve over the ground. Bullets fly along it at the height 1.
struct BezierCurve {
  std::array<TSVector2, 3> m_Points;
  BezierCurve() = default;
  // "aside" is the distance of the middle point from the straight line. If start and end are the same, "forward" stands
  // in for the line's direction.
  BezierCurve(TSVector2 start, TSVector2 end, FP aside, TSVector forward);
  FP Length() const;  // of the two lines between its three points: longer than the curve
  TSVector GetPointFromBezierCurve(FP t) const;
};

// Flies along a curve to the place where its owner's target was, and straight on from there.
class CurvingBullet : public BulletBaseEntity {
 public:
  void OnInitialize() override;
  void FrameTick() override;
  void OnMove() override;
  void MoveReverse() override;

 private:
  BezierCurve curve;
  FP m_CurRang = 10;           // the control point is up to so far aside; the curve, half as far
  FP m_Timer;                  // when it was fired, in world time
  FP m_MaxMoveTime;            // s on the curve; 0: the bullet has left it
  TSVector m_MoveDir;          // after the curve
  bool m_MoveReverse = false;  // it was thrown back, and flies like any bullet
};
using Bullet11002101 = CurvingBullet;  // its name in the game

class WeavingBullet : public BulletBaseEntity {  // weaves around its first heading
 public:
  int rotPositive = 0;  // the creator sets it. 1: first to the left; -1: first to the right; 0: straight on
  virtual FP offsetAngle() const { return 70; }  // degrees to each side
  virtual FP deltaAngle() const { return 3; }    // degrees in each frame
  void OnAwaked() override;
  void OnTick() override;
  void MoveReverse() override;

 private:
  void Rotate(FP angle);
  FP actualAngle;            // the first heading
  FP curAngle, targetAngle;  // degrees from it: now, and where the bullet turns to the other side
  bool MoveCurve = true;     // false: it was thrown back, and flies straight on
};
using Bullet15000303 = WeavingBullet;  // its name in the game
