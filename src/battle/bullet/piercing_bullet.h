// A bullet that passes through whom it hits, and turns to the next one.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class BulletThroughTrace : public BulletBaseEntity {
 public:
  virtual int MaxTraceTime() const { return 3; }                  // how many it passes through. The next one stops it
  virtual FP TotalAngle() const { return 180; }                   // of a swing
  virtual bool IsOpenInCurveAni() const { return true; }          // else it turns at once
  virtual bool IsIgnoreHasAttackTarget() const { return false; }  // prefers whom it has not chosen before
  void OnTick() override;
  void OnThroughEntity(Entity& entity) override;
  void LetGo() override;

 private:
  void Reset();
  void ChooseTarget();
  bool InCurveState = false;
  FP CurveTotalTime = 2, CurvePastTime, AngleStart, AngleDest, RangeRadius;  // s, degrees
  int ThroughedTimes = 0;
  std::vector<Weak<Entity>> RecorderAttackEntities;
};
