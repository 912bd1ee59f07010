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
  // The arc begins at the height 0 and goes through both points. x is the way on the ground, y the height.
  void ComputerAB(TSVector2 point1, TSVector2 point2);
  FP ComputerY(FP x) const { return m_A * x * x + m_B * x; }

 private:
  void Land();
  TSVector2 m_StartPos, m_TargetPos;
  TSVector m_Dir;
  FP m_A, m_B;              // of the arc: see ComputerY()
  bool m_AllowMove = true;  // false: it has landed
  FP m_StopY = 0.2_fp;      // its height after that
  FP m_LiveTime;            // when it ends, in world time
};
using Bullet11002001 = LobbedBullet;  // its name in the game
