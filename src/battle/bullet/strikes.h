// Bombs that explode where they are made.
#pragma once

#include "battle/bullet/bombs.h"

// Strikes at its start, and doesn't explode at its end. Of the heroes around it, it only hurts its owner's target. It
// also hurts monsters on the other side, and boxes.
class Bullet12000301 : public BulletRangeBomb {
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

class Bullet11000201 : public BulletRangeBomb {  // at its start, hurts its owner's target if that is near; then a bomb
 public:
  FP Radius() const override;
  void CallStart() override;
};

class Bullet15000302 : public Bullet11000201 {  // hurts only this target: it has no explosion
 public:
  void TrigEffect() override {}
};

// Hurts all heroes around it in its first frame. It touches nothing. At its end it explodes like any bomb.
class Bullet12000101 : public BulletRangeBomb {
 public:
  FP Radius() const override;
  void CallStart() override;
  void OnTick() override;

 protected:
  void OnBindPhysics(int) override {}

 private:
  bool isTrig = false;
};
