// Bullets that turn to whom they are after.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class BulletTracker : public BulletBaseEntity {  // turns to its owner's target, a quarter turn at a time
 public:
  virtual FP mChangeDirInterval() const { return 0.2_fpf; }
  virtual FP mStopTrackDistance() const { return 3; }
  void CallStart() override;
  void OnTick() override;

 protected:
  static FP QuarterTurn(FP from, FP to);  // toward a heading, by 90 degrees at most where both lie behind each other
  void Rotate(FP angle);
  FP launchTime, targetAngle;
  bool ableToTrack = false;
  Weak<Entity> target;
};
