// Beams of bosses that meet the ground, and run or swing over it.
#pragma once

#include <string>

#include "battle/bullet/lasers.h"

// A beam that meets the ground at a chosen distance, with its effects there.
class GroundBeam : public LaserBeam {
 public:
  bool enableToRotate() const override { return true; }
  int MaxReachWallCnt() const override { return 1; }
  int MaxSubBulletCnt() const override { return 1; }
  void OnDispose() override;
  void ReleaseRefs() override;

 protected:
  // Angles in degrees: pitch is down from the horizon, yaw is the heading.
  FP PitchTo(FP distance) const;  // for a beam that meets the ground at this distance
  void SetAngles(FP pitch, FP yaw);
  TSVector GroundPoint(FP yaw, FP distance, FP lift) const;  // lift is added to the height
  // Puts the two effects at the place where the beam ends. If that is outside of the room, they are on the beam, at
  // this distance before the wall.
  void PlaceEffects(TSVector end, FP beforeWall);
  Ref<PureEffectEntity> CreateEffect(std::string path);
  Ref<PureEffectEntity> sparkEffect, markEffect;  // the mark stays on the ground 1.5 s longer than the beam
};

class RunningBeam : public GroundBeam {  // runs over the ground from its owner to just behind his target
 public:
  TSVector offset() const override { return {0, 0, 1}; }
  FP LaunchHeight() const override { return 2.5_fp; }
  virtual void LoadEffect();
  void OnAwaked() override;
  void OnTick() override;

 private:
  FP pitch, lastPitch, degreesPerSecond;
};

// Sweeps from one side to the other in front of its owner. It meets the ground beyond his target.
class SweepingBeam : public GroundBeam {
 public:
  void OnAwaked() override;
  void OnTick() override;

 protected:
  struct Sweep {
    FP offsetAngle;   // degrees to each side
    FP behindTarget;  // how far behind the target the beam meets the ground
    FP beforeWall;    // if a wall is in the way: how far before it the effects are
  };
  explicit SweepingBeam(const Sweep& sweep) : sweep(sweep) {}

 private:
  const Sweep sweep;
  FP middle, yaw;  // headings: in the middle of the sweep, and now
  FP degreesPerSecond = 1;
  FP pitch;
  FP distance;  // from the owner to where the beam meets the ground
};
