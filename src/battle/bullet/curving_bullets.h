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
  void Fly();
  BezierCurve curve;
  FP bornAt, curveSeconds;
  bool isOnCurve = true;
  TSVector lastDirection;     // behind the curve
  bool isThrownBack = false;  // then it flies like any other bullet
};
using Bullet11002101 = CurvingBullet;  // old name

class WeavingBullet : public BulletBaseEntity {  // weaves around its first heading
 public:
  // 1 and -1: the bullet turns to the right or to the left now. It changes sides once before the first frame if it is
  // set in OnAwaked(), and in the second frame if the creator sets it later. So 1 means first to the left. 0: straight
  // on.
  int rotPositive = 0;
  virtual FP offsetAngle() const { return 70; }  // degrees to each side
  virtual FP deltaAngle() const { return 3; }    // degrees in each frame
  void OnAwaked() override;
  void OnTick() override;
  void MoveReverse() override;

 private:
  void TurnToOtherSide();
  void Rotate(FP angle);
  FP firstHeading;
  FP aside, turningPoint;  // degrees from the first heading: now, and where the bullet turns to the other side
  bool isWeaving = true;   // false: it was thrown back, and flies straight on
};
using Bullet15000303 = WeavingBullet;  // old name
