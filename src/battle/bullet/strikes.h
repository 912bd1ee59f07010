// Bombs that strike where they are made, and not only where they end.
#pragma once

#include "battle/bullet/bombs.h"

class Bullet12000301 : public BulletRangeBomb {  // strikes all around it at its start, not at its end
 public:
  FP Radius() const override;
  void CallStart() override;
  void TrigEffect() override {}
  void OnTick() override;
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void TrigEffectInStart();

 private:
  bool bTriggered = false;
};

class Bullet11000201 : public BulletRangeBomb {  // strikes its owner's target at its start, if that is near
 public:
  FP Radius() const override;
  void CallStart() override;
};

class Bullet15000302 : public Bullet11000201 {  // and nobody else
 public:
  void TrigEffect() override {}
};

// Strikes all heroes around it in its first frame, and has no body. Monsters are struck where it ends.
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
