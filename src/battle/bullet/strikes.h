// Bombs that hurt where they are made.
//
// InstantExplosion, and StrikingBomb at its start, hurt only the hero at whom their monster aims, and not the friends
// beside him. The fights are made with this rule: without it, the Diver would take a third more HP from a team of four.
// It also holds for explosions of the Doublet, the Lamplighter and the Gazer. But a StrikingBomb hurts every hero whom
// its body touches, and what lies on the ground, such as a fire or a mine, hurts all heroes in it.
#pragma once

#include "battle/bullet/bombs.h"

// Hurts all in its reach once, at its start: monsters on the other side, boxes, and its owner's target. It spares other
// heroes. If it has hurt nothing, it stays until its time is up.
class InstantExplosion : public ExplodingBullet {
 public:
  FP Radius() const override { return AoeRadius(); }
  void CallStart() override;
  void TrigEffect() override {}  // it doesn't explode again at its end
  void OnTick() override;
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}

 private:
  bool hasHurt = false;
};
using Bullet12000301 = InstantExplosion;  // old name

// At its start, hurts its owner's target if that is near, unless its body has touched somebody already. Then it flies,
// and explodes at its end.
class StrikingBomb : public ExplodingBullet {
 public:
  FP Radius() const override { return AoeRadius(); }
  void CallStart() override;
};
using Bullet11000201 = StrikingBomb;  // old name

class SlamStrike : public StrikingBomb {
 public:
  void TrigEffect() override {}  // no explosion
};
using Bullet15000302 = SlamStrike;  // old name

// Hurts all heroes around it in its first frame. It touches nothing. At its end it explodes like any bomb.
class LandingShock : public ExplodingBullet {
 public:
  FP Radius() const override { return AoeRadius(); }
  void OnTick() override;

 protected:
  void OnBindPhysics(int) override {}

 private:
  bool hasStruck = false;
};
using Bullet12000101 = LandingShock;  // old name
