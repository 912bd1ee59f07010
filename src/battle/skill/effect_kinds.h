// Areas without a body: they search for who is in them.
#pragma once

#include "battle/skill/effect_entity.h"

class EffectEntityCircle : public EffectEntity {
 public:
  FP radius;

  bool CheckDist(TSVector posSrc, TSVector posDst) override;
  FP GetHurtFactor(Entity& caller, Entity& target) override;
  void CheckTargets() override;
  void CallAwake() override;

 protected:
  void OnBindPhysics(int) override {}
};

class EffectEntitySector : public EffectEntity {
 public:
  FP Radius, Angle;  // the whole opening, in degrees
  TSVector Forward;

  bool CheckDist(TSVector posSrc, TSVector posDst) override;
  void CheckTargets() override;
  void CallAwake() override;
  void FrameTick() override;

 protected:
  void OnBindPhysics(int) override {}
};
