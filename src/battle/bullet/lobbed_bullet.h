// A bullet that is lobbed at its owner's target. It leaves a contact area where it lands.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class Bullet11002001 : public BulletBaseEntity {
 public:
  virtual FP m_ParabolaVertex() const { return 5; }  // m
  void FrameTick() override;                         // its row's life and distance begin to count when it has landed

 protected:
  void OnBindPhysics(int id) override;
  void Aim();
  virtual void OnLanded();
  void ComputerAB(TSVector2 point1, TSVector2 point2);
  FP ComputerY(FP x) const { return m_A * x * x + m_B * x; }

 private:
  void Land();
  TSVector2 m_StartPos, m_TargetPos;
  TSVector m_Dir;
  FP m_A, m_B;  // of the height over the way flown
  bool m_AllowMove = true;
  FP m_StopY = 0.2_fp, m_LiveTime;
};
