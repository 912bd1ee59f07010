// Patterns that fire several bullets, one after the other or as a figure that flies together.
#pragma once

#include "battle/ai/engine/pattern.h"

inline constexpr int weaponInHand = 0;  // in place of a weapon's id

struct BulletVolley {
  int bullets;
  int weapon = weaponInHand;
  FP secondsApart = 0;  // 0: one bullet in each frame
};
// Makes its bullets one after the other, and then lets them fly together. The subclass says where each bullet begins.
class FireVolley : public MonsterRoutine {
 public:
  FireVolley(::Entity& entity, BulletVolley volley) : MonsterRoutine(entity), volley(volley) {}

 protected:
  struct BulletOffset {
    TSVector offset;  // to the monster's right, up and ahead
    FP angle;         // degrees to the right of where the monster faces
  };
  Routine Run() override;
  virtual BulletOffset GetBulletOffsetByIndex(int index) = 0;
  const BulletVolley volley;
};
using AIBehavior_move_MultipleBullets = FireVolley;  // old name

struct ShotSeries {
  int shots;
  FP secondsApart;
  int weapon = weaponInHand;
  bool followTarget = false;  // the monster also turns to its target between the shots
};
// Turns to its target, and then shoots several times.
class ShootSeveralTimes : public MonsterRoutine {
 public:
  ShootSeveralTimes(::Entity& entity, ShotSeries series) : MonsterRoutine(entity), series(series) {}

 protected:
  Routine Run() override;
  virtual void CreateBullet() { Shoot({0, 0, 0.5_fp}); }

 private:
  const ShotSeries series;
};
using AIBehavior_MultiAttack = ShootSeveralTimes;  // old name

struct QuickShots {
  int weapon;
  int shots;
};
// Turns to where its target stands, and then shoots every 0.2 s.
class ShootQuickly : public MonsterRoutine {
 public:
  ShootQuickly(::Entity& entity, QuickShots burst) : MonsterRoutine(entity), burst(burst) {}

 protected:
  Routine Run() override;
  virtual void Fire() { Shoot({0, 0, 1}); }

 private:
  const QuickShots burst;
};
using AIBehavior_move15000602 = ShootQuickly;  // old name

// --- figures

class FireArrowhead : public FireVolley {  // an arrowhead that flies ahead
 public:
  explicit FireArrowhead(::Entity& entity) : FireVolley(entity, {.bullets = 7, .weapon = 12002601}) {}

 protected:
  BulletOffset GetBulletOffsetByIndex(int index) override {
    constexpr FP length = 4, step = length / 3;
    const int pair = (index + 1) / 2;  // 0: the tip. Each pair behind it has a left and a right bullet
    const bool isLeft = index % 2 != 0;
    return {{step * (isLeft ? -pair : pair), 0, length - step * pair}, 0};
  }
};
using AIBehavior_move12002601 = FireArrowhead;  // old name

// Half a circle in front of the monster. Each bullet flies outward.
class FireHalfCircle : public FireVolley {
 public:
  explicit FireHalfCircle(::Entity& entity) : FireVolley(entity, {.bullets = 7, .weapon = 12002601}) {}

 protected:
  BulletOffset GetBulletOffsetByIndex(int index) override {
    constexpr FP radius = 4;
    const int angle = 30 * index - 90;
    return {{Sin(angle) * radius, 0, Cos(angle) * radius + 1.5_fp}, angle};
  }
};
using AIBehavior_move12002602 = FireHalfCircle;  // old name

// A line across the monster's way. Its bullets are made from left to right, and fly ahead together.
class FireLineAcross : public FireVolley {
 public:
  FireLineAcross(::Entity& entity, FP length)
      : FireVolley(entity, {.bullets = 5, .weapon = 12002601}), length(length) {}

 protected:
  BulletOffset GetBulletOffsetByIndex(int index) override {
    const FP gap = (length - 1) / volley.bullets;  // the right end of the line stays empty
    return {{gap * index - length / 2, 0, 1.5_fp}, 0};
  }

 private:
  const FP length;
};
using AIBehavior_move12002603 = FireLineAcross;  // old name

// Turns to its target, fires once, and runs for as long as the bullet lives.
class FireAndWaitForBullet : public MonsterRoutine {
 public:
  FireAndWaitForBullet(::Entity& entity, int weapon);

 private:
  Routine Run() override;
  FP MaxTurnSeconds() const override { return 1; }
  const int weapon;
  const FP bulletSeconds;  // that the bullet lives
};
using AIBehavior_move15000202 = FireAndWaitForBullet;  // old name

// --- helpers

// s that a bullet lives. If it has no row: 0, and an error in the log.
FP BulletLifetime(int bulletID);

// The direction at a right angle to a way along the ground, of length 1. Of the two directions, the one towards +x. Old
// name: GetVerticalDir.
TSVector DirectionAcross(TSVector way);
