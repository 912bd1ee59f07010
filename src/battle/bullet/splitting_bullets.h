// Bullets that split, or make other bullets on their way.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

// Splits three times. Each time, its owner gets the event DivideBullet and makes a second bullet. This bullet flies on.
class DividingBullet : public BulletBaseEntity {
 public:
  virtual FP Divide() const { return 0.5_fpf; }  // s between two splits
  FP offsetAngle = 10;                           // degrees from the old heading to each of the two new ones
  FP Count;                                      // splits so far, also those of the bullet that it came from
  void OnInitialize() override;
  void FrameTick() override;

 protected:
  virtual void Split();
  void RequestSplit();  // for a bullet at this place, with the present heading

 private:
  FP nextSplitAt;  // world time
};
using BulletDivide = DividingBullet;  // old name

class SidewaysDividingBullet : public DividingBullet {  // makes a bullet to each side, and flies straight on
 public:
  void OnInitialize() override;
  void CallStart() override;

 protected:
  void Split() override;
};

class FanAtStartBullet : public BulletBaseEntity {  // makes a fan of bullets at its start
 public:
  bool MakesBullets() const override { return true; }
  void CallAwake() override;
};
using BulletPellet = FanAtStartBullet;  // old name

// Makes bullets on its way, in bursts. Its row says how many there are in a burst. -1: no limit.
class BulletEmitter : public BulletBaseEntity {
 public:
  bool MakesBullets() const override { return true; }
  void CallAwake() override;
  void FrameTick() override;

 protected:
  struct Rhythm {
    FP secondsBetweenBullets;  // 0: it makes all bullets of a burst at once
    // Each bullet flies this much further to the right than the one before. Old name: DeltaAngle.
    FP degreesBetweenBullets;
    FP distanceBeforeBurst;  // m that it flies before each burst; 0: its only burst begins at its start
    FP burstSeconds;         // a burst takes so long, even if all its bullets are made earlier
  };
  explicit BulletEmitter(const Rhythm& rhythm) : rhythm(rhythm) {}

 private:
  void MakeDueBullets();
  void MakeBullet();
  const Rhythm rhythm;
  int bulletsPerBurst = -1;
  int madeBullets = 0;            // in this burst
  FP burstAt;                     // the next burst begins when it has flown this far
  FP burstTime, timeSinceBullet;  // s
};
using BulletMoveSeparate = BulletEmitter;  // old name

// Becomes two bullets at the end of its range, or when a hero hits a target with it, but not at a wall.
class ForkingBullet : public BulletBaseEntity {
 public:
  bool MakesBullets() const override { return true; }
  void OnAwaked() override;
  void OnRangeFlown() override;
  void OnReachWall(bool showDeadEff) override;

 private:
  void Fork();
  int childCount = 0;
  bool hasForked = false;
};
using BulletSeparateY = ForkingBullet;  // old name
