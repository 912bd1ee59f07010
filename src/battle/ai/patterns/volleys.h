// Volleys whose bullets make up a figure and then fly as one, and the last one of a dying boss.
#pragma once

#include "battle/ai/patterns/attack_patterns.h"

class AIBehavior_move12002601 : public AIBehavior_move_MultipleBullets {  // an arrowhead
 public:
  AIBehavior_move12002601(::Entity& entity, int cnt, FP maxoffsetX, FP maxoffsetZ)  // of two bullets at least
      : AIBehavior_move_MultipleBullets(entity, cnt, 0, 12002601),
        MaxOffsetZ(maxoffsetZ),
        OffsetZInterval(maxoffsetZ / (cnt / 2)),
        offsetXInterval(maxoffsetX / (cnt / 2)) {}

 protected:
  BulletOffset GetBulletOffsetByIndex(int index) override {
    const int pair = (index + 1) / 2;  // behind the tip, the left one first
    return {{offsetXInterval * (index % 2 != 0 ? -pair : pair), 0, MaxOffsetZ - OffsetZInterval * pair}, 0};
  }

 private:
  const FP MaxOffsetZ, OffsetZInterval, offsetXInterval;
};

class AIBehavior_move12002602 : public AIBehavior_move_MultipleBullets {  // half a circle, each bullet its own way
 public:
  AIBehavior_move12002602(::Entity& entity, int cnt, FP rad)  // of two bullets at least
      : AIBehavior_move_MultipleBullets(entity, cnt, 0, 12002601), AngleInterval(180 / (cnt - 1)), Radius(rad) {}

 protected:
  BulletOffset GetBulletOffsetByIndex(int index) override {
    const int angle = AngleInterval * index - 90;
    return {{Sin(angle) * Radius, 0, Cos(angle) * Radius + 1.5_fp}, angle};
  }

 private:
  const int AngleInterval;  // whole degrees: the last one may stand short of the right
  const FP Radius;
};

class AIBehavior_move12002603 : public AIBehavior_move_MultipleBullets {  // a line across, from its left end on
 public:
  AIBehavior_move12002603(::Entity& entity, int cnt, FP length)
      : AIBehavior_move_MultipleBullets(entity, cnt, 0, 12002601),
        Length(length),
        DistanceInterval((length - 1) / cnt) {}

 protected:
  BulletOffset GetBulletOffsetByIndex(int index) override {
    return {{DistanceInterval * index - Length / 2, 0, 1.5_fp}, 0};
  }

 private:
  const FP Length, DistanceInterval;
};

// A ring in one frame. It is the last that its monster does.
class AIBehavior_move140011_Dead : public AIBehavior_move_MultipleBullets {
 public:
  AIBehavior_move140011_Dead(::Entity& entity, int totalbullet, FP createinterval, FP radinterval)
      : AIBehavior_move_MultipleBullets(entity, totalbullet, createinterval, 14001103), radInterval(radinterval) {}

 protected:
  void Initialize() override;
  void Terminate() override;
  bool bLaunchAfterAllCreated() const override { return false; }
  bool bCreateBulletsPerFrame() const override { return true; }
  BulletOffset GetBulletOffsetByIndex(int index) override { return {{}, startAngle + radInterval * (index + 1)}; }

 private:
  const FP radInterval;  // degrees
  FP startAngle;
};
