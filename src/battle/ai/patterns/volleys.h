// Volleys: shots one after the other, figures of bullets that fly as one, and beams.
#pragma once

#include "battle/ai/engine/pattern.h"

// Makes its bullets one after the other and lets them go together. Where each comes from is the subclass's business.
class AIBehavior_move_MultipleBullets : public AIBehavior_told {
 public:
  static constexpr int weaponInHand = 0;
  AIBehavior_move_MultipleBullets(::Entity& entity, int totalBulCnt, int weapon, FP createinterval = 0)  // s
      : AIBehavior_told(entity), totalBulletCnt(totalBulCnt), createInterval(createinterval), weapon(weapon) {}

 protected:
  struct BulletOffset {
    TSVector offset;  // right, up and forward of the owner
    FP angle;         // from where he faces
  };
  Routine Run() override;
  virtual bool bLaunchAfterAllCreated() const { return true; }
  virtual bool bCreateBulletsPerFrame() const { return false; }  // all in one frame
  virtual bool bVisibleDuringCreating() const { return true; }
  virtual void CreateBulletOne(int index);
  virtual BulletOffset GetBulletOffsetByIndex(int index) = 0;
  const int totalBulletCnt;

 private:
  const FP createInterval;
  const int weapon;  // which it takes up first
};

// Turns to its target and shoots at it several times.
class AIBehavior_MultiAttack : public AIBehavior_told {
 public:
  static constexpr bool FollowTarget = true, TurnOnce = false;
  AIBehavior_MultiAttack(::Entity& entity, int totalAtkCnt, FP atkInterval, bool followTarget, int weapon = 0)
      : AIBehavior_told(entity),
        totalAttackCnt(totalAtkCnt),
        attackInterval(atkInterval),
        isFollowTarget(followTarget),
        weapon(weapon) {}

 protected:
  Routine Run() override;
  virtual void CreateBullet() { Shoot({0, 0, 0.5_fp}); }

  const int totalAttackCnt;
  int curAttackCnt = 0;  // before this one
  const FP attackInterval;
  const bool isFollowTarget;

 private:
  const int weapon;  // which it takes up first. 0: none, it shoots with the one in its hand
};

// Turns to its target, and shoots again and again.
class AIBehavior_move15000602 : public AIBehavior_told {
 public:
  AIBehavior_move15000602(::Entity& entity, int weapon, int shots)
      : AIBehavior_told(entity), weapon(weapon), shots(shots) {}

 protected:
  Routine Run() override;
  virtual void Fire() { Shoot({0, 0, 1}); }

 private:
  const int weapon, shots;
};

// Stands still as a warning, then fires its weapon's beam and sweeps it round.
class AIBehavior_RoundLaser : public AIBehavior_told {
 public:
  using AIBehavior_told::AIBehavior_told;

 private:
  Routine Run() override;
};

// --- figures

class AIBehavior_move12002601 : public AIBehavior_move_MultipleBullets {  // an arrowhead
 public:
  explicit AIBehavior_move12002601(::Entity& entity) : AIBehavior_move_MultipleBullets(entity, 7, 12002601) {}

 protected:
  BulletOffset GetBulletOffsetByIndex(int index) override {
    constexpr FP length = 4, step = length / 3;
    const int pair = (index + 1) / 2;  // behind the tip, the left one first
    return {{step * (index % 2 != 0 ? -pair : pair), 0, length - step * pair}, 0};
  }
};

class AIBehavior_move12002602 : public AIBehavior_move_MultipleBullets {  // half a circle, each bullet its own way
 public:
  explicit AIBehavior_move12002602(::Entity& entity) : AIBehavior_move_MultipleBullets(entity, 7, 12002601) {}

 protected:
  BulletOffset GetBulletOffsetByIndex(int index) override {
    constexpr FP radius = 4;
    const int angle = 30 * index - 90;
    return {{Sin(angle) * radius, 0, Cos(angle) * radius + 1.5_fp}, angle};
  }
};

class AIBehavior_move12002603 : public AIBehavior_move_MultipleBullets {  // a line across, from its left end on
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

// Turns to its target, fires once, and stays as long as the bullet lasts.
class AIBehavior_move15000202 : public AIBehavior_told {
 public:
  AIBehavior_move15000202(::Entity& entity, int weapon);

 protected:
  Routine Run() override;
  FP maxRotateTime() const override { return 1; }
  virtual void OnTurned();
  virtual void Attack();
  FP startAtkTime;

 private:
  const int weapon;
  const FP attackTime;
};

// --- what shooters need

FP AliveTime(int bulletID);  // s, by its row; 0 and an error record without one

// Across a way, along the ground: always to the right on the map.
TSVector GetVerticalDir(TSVector vec);
