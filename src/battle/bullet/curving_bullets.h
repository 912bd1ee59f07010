// Bullets that take a curve to their target, or weave on their way.
#pragma once

#include <array>

#include "battle/bullet/bullet_base_entity.h"

// A quadratic curve over the ground, which is flown at height 1.
struct BezierCurve {
  std::array<TSVector2, 3> m_Points;
  BezierCurve() = default;
  // The middle lies aside of the way by as much. Who has no way to go bends off his own.
  BezierCurve(TSVector2 start, TSVector2 end, FP aside, TSVector forward);
  FP Length() const;  // of its two straight legs
  TSVector GetPointFromBezierCurve(FP t) const;
};

// Curves to its owner's target, and flies straight on from there.
class Bullet11002101 : public BulletBaseEntity {
 public:
  void OnInitialize() override;
  void FrameTick() override;
  void OnMove() override;
  void MoveReverse() override;

 private:
  BezierCurve curve;
  FP m_CurRang = 10, m_Timer, m_MaxMoveTime;
  TSVector m_MoveDir;
  bool m_MoveReverse = false;
};

class Bullet15000303 : public BulletBaseEntity {  // weaves around the heading that it was made with
 public:
  int rotPositive = 0;                           // 1, -1, or 0: it does not weave. Whoever makes it sets this
  virtual FP offsetAngle() const { return 70; }  // to either side
  virtual FP deltaAngle() const { return 3; }    // a frame
  void OnAwaked() override;
  void OnTick() override;
  void MoveReverse() override;

 private:
  void Rotate(FP angle);
  FP curAngle, targetAngle, midAngle, actualAngle;
  bool MoveCurve = true;
};
