#pragma once

#include "battle/bullet/bullet_base_entity.h"

// Strikes the nearest enemies with lightning as it flies. Only some of the strikes hurt.
class LightningBullet : public BulletBaseEntity {
 public:
  virtual int LinkFxID() const { return 4000231; }    // the effect of a flash
  virtual FP HitInterval() const { return 0.1_fpf; }  // s between two strikes; each is visible for as long
  virtual int RealHurtInterval() const { return 5; }  // each fifth strike hurts, beginning with the first
  virtual int MaxTargetNum() const { return 4; }
  bool HitWallDispose() const override { return false; }
  void OnAwaked() override;
  void OnTick() override;

 private:
  void CheckHurt();
  FP Radius;          // it strikes enemies within this distance
  FP TimePast;        // s since the last strike
  int HurtIndex = 0;  // strikes so far
};
using BulletLinkThunder = LightningBullet;  // its name in the game
