#pragma once

#include "battle/bullet/bullet_base_entity.h"

// Lightning to the nearest, which hurts them now and then.
class BulletLinkThunder : public BulletBaseEntity {
 public:
  virtual int LinkFxID() const { return 4000231; }
  virtual FP HitInterval() const { return 0.1_fpf; }  // s between two passes, and the life of a line
  virtual int RealHurtInterval() const { return 5; }  // passes
  virtual int MaxTargetNum() const { return 4; }
  bool HitWallDispose() const override { return false; }
  void OnAwaked() override;
  void OnTick() override;

 private:
  void CheckHurt();
  FP Radius, TimePast;
  int HurtIndex = 0;
};
