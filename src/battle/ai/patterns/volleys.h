// Patterns that fire several bullets, one after the other or as a figure that flies together, and patterns for beams.
#pragma once

#include "battle/ai/engine/pattern.h"

// Makes its bullets one after the other, and then lets them fly together. The subclass says where each bullet begins.
class AIBehavior_move_MultipleBullets : public AIBehavior_routine {
 public:
  static constexpr int weaponInHand = 0;
  // weapon: an id, or weaponInHand. createinterval: s between two bullets; 0: one in each frame.
  AIBehavior_move_MultipleBullets(::Entity& entity, int totalBulCnt, int weapon, FP createinterval = 0)
      : AIBehavior_routine(entity), totalBulletCnt(totalBulCnt), createInterval(createinterval), weapon(weapon) {}

 protected:
  struct BulletOffset {
    TSVector offset;  // to the owner's right, up and ahead
    FP angle;         // degrees to the right of where the owner faces
  };
  Routine Run() override;
  virtual bool bLaunchAfterAllCreated() const { return true; }   // false: each bullet flies at once
  virtual bool bCreateBulletsPerFrame() const { return false; }  // true: all bullets are made in one frame
  virtual bool bVisibleDuringCreating() const { return true; }   // false: the bullets are hidden until all are made
  virtual void CreateBulletOne(int index);
  virtual BulletOffset GetBulletOffsetByIndex(int index) = 0;
  const int totalBulletCnt;

 private:
  const FP createInterval;
  const int weapon;
};

// Turns to its target, and then shoots several times at intervals.
class AIBehavior_MultiAttack : public AIBehavior_routine {
 public:
  static constexpr bool FollowTarget = true, TurnOnce = false;
  // atkInterval: s. followTarget: FollowTarget or TurnOnce. weapon 0: the one in its hand.
  AIBehavior_MultiAttack(::Entity& entity, int totalAtkCnt, FP atkInterval, bool followTarget, int weapon = 0)
      : AIBehavior_routine(entity),
        totalAttackCnt(totalAtkCnt),
        attackInterval(atkInterval),
        isFollowTarget(followTarget),
        weapon(weapon) {}

 protected:
  Routine Run() override;
  virtual void CreateBullet() { Shoot({0, 0, 0.5_fp}); }

  const int totalAttackCnt;
  int curAttackCnt = 0;  // shots before the current one
  const FP attackInterval;
  const bool isFollowTarget;

 private:
  const int weapon;
};

// Turns to where its target stands, and then shoots every 0.2 s.
class AIBehavior_move15000602 : public AIBehavior_routine {
 public:
  AIBehavior_move15000602(::Entity& entity, int weapon, int shots)
      : AIBehavior_routine(entity), weapon(weapon), shotCount(shots) {}

 protected:
  Routine Run() override;
  virtual void Fire() { Shoot({0, 0, 1}); }

 private:
  const int weapon, shotCount;
};

// Stands still for a moment as a warning, then fires a beam and turns slowly to the right with it. No monster uses it.
class AIBehavior_RoundLaser : public AIBehavior_routine {
 public:
  using AIBehavior_routine::AIBehavior_routine;

 private:
  Routine Run() override;
};

// --- figures

class AIBehavior_move12002601 : public AIBehavior_move_MultipleBullets {  // an arrowhead that flies ahead
 public:
  explicit AIBehavior_move12002601(::Entity& entity) : AIBehavior_move_MultipleBullets(entity, 7, 12002601) {}

 protected:
  BulletOffset GetBulletOffsetByIndex(int index) override {
    constexpr FP length = 4, step = length / 3;
    const int pair = (index + 1) / 2;  // 0: the tip. Of the pairs behind it, the left bullet comes first
    return {{step * (index % 2 != 0 ? -pair : pair), 0, length - step * pair}, 0};
  }
};

// Half a circle in front of the monster, of which each bullet flies outward.
class AIBehavior_move12002602 : public AIBehavior_move_MultipleBullets {
 public:
  explicit AIBehavior_move12002602(::Entity& entity) : AIBehavior_move_MultipleBullets(entity, 7, 12002601) {}

 protected:
  BulletOffset GetBulletOffsetByIndex(int index) override {
    constexpr FP radius = 4;
    const int angle = 30 * index - 90;
    return {{Sin(angle) * radius, 0, Cos(angle) * radius + 1.5_fp}, angle};
  }
};

// A line across the way, which begins at its left end.
class AIBehavior_move12002603 : public AIBehavior_move_MultipleBullets {
 public:
  AIBehavior_move12002603(::Entity& entity, FP length)
      : AIBehavior_move_MultipleBullets(entity, 5, 12002601), Length(length), DistanceInterval((length - 1) / 5) {}

 protected:
  BulletOffset GetBulletOffsetByIndex(int index) override {
    return {{DistanceInterval * index - Length / 2, 0, 1.5_fp}, 0};
  }

 private:
  const FP Length, DistanceInterval;
};

// Turns to its target, fires once, and runs for as long as the bullet lives.
class AIBehavior_move15000202 : public AIBehavior_routine {
 public:
  AIBehavior_move15000202(::Entity& entity, int weapon);

 protected:
  Routine Run() override;
  FP maxRotateTime() const override { return 1; }
  virtual void OnTurned();  // shows a clip, a frame before the shot
  virtual void Attack();    // fires, and sets startAtkTime
  FP startAtkTime;          // s, of the world

 private:
  const int weapon;
  const FP attackTime;  // s that the bullet lives
};

// --- helpers

// s that a bullet lives, by its row. Without a row: 0, and an error in the log.
FP BulletLifetime(int bulletID);

// The direction across another one, of length 1. Of the two possible directions, the one towards +x.
TSVector GetVerticalDir(TSVector vec);
