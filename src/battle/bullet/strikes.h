// Bombs that explode where they are made.
#pragma once

#include "battle/bullet/bombs.h"

// Strikes at its start, and doesn't explode at its end. Of the heroes around it, it only hurts its owner's target. It
// also hurts monsters on the other side, and boxes.
class InstantExplosion : public ExplodingBullet {
 public:
  FP Radius() const override;
  void CallStart() override;
  void TrigEffect() override {}
  void OnTick() override;
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void TrigEffectInStart();

 private:
  bool bTriggered = false;  // it has hit something, and ends in its next tick
};
using Bullet12000301 = InstantExplosion;  // its name in the game

class StrikingBomb : public ExplodingBullet {  // at its start, hurts its owner's target if that is near; then a bomb
 public:
  FP Radius() const override;
  void CallStart() override;
};
using Bullet11000201 = StrikingBomb;  // its name in the game

class SlamStrike : public StrikingBomb {  // hurts only this target: it has no explosion
 public:
  void TrigEffect() override {}
};
using Bullet15000302 = SlamStrike;  // its name in the game

// Hurts all heroes around it in its first frame. It touches nothing. At its end it explodes like any bomb.
class LandingShock : public ExplodingBullet {
 public:
  FP Radius() const override;
  void CallStart() override;
  void OnTick() override;

 protected:
  void OnBindPhysics(int) override {}

 private:
  bool isTrig = false;
};
using Bullet12000101 = LandingShock;  // its name in the game
