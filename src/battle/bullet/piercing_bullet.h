// A bullet that flies through its target and turns to the next target.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class BulletThroughTrace : public BulletBaseEntity {
 public:
  virtual int MaxTraceTime() const { return 3; }          // it flies through so many targets; the next one stops it
  virtual FP TotalAngle() const { return 180; }           // degrees of the curve behind each target
  virtual bool IsOpenInCurveAni() const { return true; }  // false: no curve, it turns at once
  // True: it prefers targets that it hasn't chosen before.
  virtual bool IsIgnoreHasAttackTarget() const { return false; }
  void OnTick() override;
  void OnThroughEntity(Entity& entity) override;
  void ReleaseRefs() override;

 private:
  void Reset();
  void ChooseTarget();
  bool InCurveState = false;
  FP CurveTotalTime = 2, CurvePastTime, AngleStart, AngleDest, RangeRadius;  // s, degrees
  int ThroughedTimes = 0;
  std::vector<Weak<Entity>> RecorderAttackEntities;
};
