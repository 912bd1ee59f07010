// Bombs that explode where they are made.
#pragma once

#include <set>
#include <vector>

#include "battle/bullet/bombs.h"

// Whom the explosion of a monster with this target may hurt: the target and, if that is a hero, his friends who live
// and can be seen. Null: nobody.
std::vector<Entity*> TargetAndFriends(Entity* target);

// Hurts all in its reach once, at its start: its owner's enemies, and boxes. If it has hurt nothing, it stays until its
// time is up.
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

// At its start, hurts the heroes who are near. Then it flies, and explodes at its end.
class StrikingBomb : public ExplodingBullet {
 public:
  FP Radius() const override { return AoeRadius(); }
  void CallStart() override;
  void TrigHurt(IAttackable& target, int extraHurt = 0) override;

 private:
  std::set<int> hurtHeroes;  // by ID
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
