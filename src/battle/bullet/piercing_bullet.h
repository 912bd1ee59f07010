// A bullet that flies through its target and turns to the next target.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class PiercingHomingBullet : public BulletBaseEntity {
 public:
  virtual int MaxTraceTime() const { return 3; }          // it flies through this many targets; the next one stops it
  virtual bool IsOpenInCurveAni() const { return true; }  // true: it flies a curve before it turns to the next target
  virtual FP TotalAngle() const { return 180; }           // degrees of this curve
  // True: it prefers targets that it hasn't chosen before.
  virtual bool IsIgnoreHasAttackTarget() const { return false; }
  void OnTick() override;
  void OnThroughEntity(Entity& entity) override;
  void ReleaseRefs() override;

 private:
  void Reset();  // ends the curve
  void ChooseTarget();
  bool InCurveState = false;
  FP CurveTotalTime = 2, CurvePastTime;              // s: the longest curve, and the current one so far
  FP AngleStart, AngleDest;                          // headings at its start and at its end
  FP RangeRadius;                                    // the next target is within this distance
  int ThroughedTimes = 0;                            // targets that it has flown through
  std::vector<Weak<Entity>> RecorderAttackEntities;  // targets that it has chosen
};
using BulletThroughTrace = PiercingHomingBullet;  // its name in the game
