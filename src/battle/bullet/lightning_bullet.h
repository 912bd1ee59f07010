#pragma once

#include "battle/bullet/bullet_base_entity.h"

// Strikes the nearest enemies with lightning as it flies. Only some of the strikes hurt.
class LightningBullet : public BulletBaseEntity {
 public:
  bool HitWallDispose() const override { return false; }  // a wall or a target only stops it
  void OnTick() override;

 private:
  void Strike();
  FP timeSinceStrike;  // s
  int strikes = 0;
};
using BulletLinkThunder = LightningBullet;  // old name
