// Bullets that turn to a target as they fly.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class HomingBullet : public BulletBaseEntity {  // turns to its owner's target, by at most 90 degrees at a time
 public:
  virtual FP mChangeDirInterval() const { return 0.2_fpf; }  // s between two turns
  virtual FP mStopTrackDistance() const { return 3; }        // nearer than this, it flies straight on
  void CallStart() override;
  void OnTick() override;

 protected:
  static FP QuarterTurn(FP from, FP to);  // the heading after the next turn. Both are headings from 0 to 360 degrees
  void Rotate(FP angle);
  FP launchTime;             // not the launch, but its last turn, in world time
  FP targetAngle;            // its heading since then, which may not reach the target yet
  bool ableToTrack = false;  // false: it has come near its target, and flies straight on
  Weak<Entity> target;
};
using BulletTracker = HomingBullet;  // old name
