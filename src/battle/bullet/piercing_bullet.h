// A bullet that flies through its target and turns to the next target.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class PiercingHomingBullet : public BulletBaseEntity {
 public:
  virtual bool FliesCurves() const { return true; }  // false: it turns to the next target at once
  virtual bool PrefersNewTargets() const { return false; }
  void OnTick() override;
  void OnThroughEntity(Entity& entity) override;
  void ReleaseRefs() override;

 private:
  void ChooseTarget();
  bool isInCurve = false;  // it has left a target, and flies a curve before it turns to the next one
  FP curveTime;            // s so far
  FP curveStart;           // the heading at its start
  int piercedTargets = 0;
  std::vector<Weak<Entity>> chosenTargets;  // only if it prefers new ones
};
using BulletThroughTrace = PiercingHomingBullet;  // old name
