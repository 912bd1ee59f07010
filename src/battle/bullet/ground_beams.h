// Beams of bosses that meet the ground, and run or swing over it.
#pragma once

#include <string>

#include "battle/bullet/lasers.h"

// A beam that meets the ground at a chosen distance, with its effects there.
class BulletGroundBeam : public BulletLaser {
 public:
  bool enableToRotate() const override { return true; }
  int MaxReachWallCnt() const override { return 1; }
  int MaxSubBulletCnt() const override { return 1; }
  void OnDispose() override;
  void LetGo() override;

 protected:
  FP PitchTo(FP reach) const;  // degrees
  TSVector GroundPoint(FP yaw, FP length, FP lift) const;
  void Point(FP pitch, FP yaw);
  void PlaceEffects(TSVector end, FP beforeWall);  // there, or as far before the wall that stops the beam
  Ref<PureEffectEntity> CreateEffect(std::string path);
  Ref<PureEffectEntity> sparkEffect, markEffect;  // the mark stays a while longer
};

class BulletRunningBeam : public BulletGroundBeam {  // runs from its owner to just behind his target
 public:
  TSVector offset() const override { return {0, 0, 1}; }
  FP LaunchHeight() const override { return 2.5_fp; }
  virtual void LoadEffect();
  void OnAwaked() override;
  void OnTick() override;

 private:
  FP startAngle = 60, deltaAngle, curAngle, targetAngle;  // pitches; the second a second
  TSVector endPos;
};

// Swings round in front of its owner, as far to either side, and meets the ground beyond his target.
class BulletSweepingBeam : public BulletGroundBeam {
 public:
  void OnAwaked() override;
  void OnTick() override;

 protected:
  struct Sweep {
    FP offsetAngle;  // degrees to either side
    FP beyond;       // the target
    FP beforeWall;   // where its effects stand
  };
  explicit BulletSweepingBeam(const Sweep& sweep) : sweep(sweep) {}

 private:
  const Sweep sweep;
  FP deltaAngle = 1, midAngle, targetAngle, angle, distance;  // yaws but for targetAngle; the first a second
};
