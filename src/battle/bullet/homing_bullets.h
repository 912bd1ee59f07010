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

class BulletThroughTrace : public BulletBaseEntity {
 public:
  virtual FP TotalAngle() const { return 180; }  // of a swing
  virtual int MaxTraceTime() const { return 3; }
  virtual bool IsOpenInCurveAni() const { return true; }          // else it turns at once
  virtual bool IsIgnoreHasAttackTarget() const { return false; }  // prefers whom it has not chosen before
  void OnTick() override;
  void OnThroughEntity(Entity& entity, bool) override;
  void LetGo() override;

 private:
  void Reset();
  void ChooseTarget();
  bool InCurveState = false;
  FP CurveTotalTime = 2, CurvePastTime, AngleStart, AngleDest, RangeRadius;  // s, degrees
  int ThroughedTimes = 0;
  std::vector<Weak<Entity>> RecorderAttackEntities;
};
