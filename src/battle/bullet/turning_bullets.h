// Bullets that turn while they fly, or become several.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class BulletTracker : public BulletBaseEntity {  // turns to its owner's target, a quarter turn at a time
 public:
  virtual FP mChangeDirInterval() const { return 0.2_fpf; }
  virtual FP mStopTrackDistance() const { return 3; }
  void CallStart() override;
  void OnTick() override;

 protected:
  void Rotate(FP angle);
  FP launchTime, targetAngle;
  bool ableToTrack = false;
  Weak<Entity> target;
};

class BulletDivide : public BulletBaseEntity {  // asks its owner to split it
 public:
  virtual FP MaxCount() const { return 3; }
  virtual FP Divide() const { return 0.5_fpf; }  // s
  FP offsetAngle = 10;
  FP Count;  // its splits, and those of whom it came from
  void OnInitialize() override;
  void FrameTick() override;

 protected:
  virtual void Split();
  void AskForSplit();  // at its place, along its heading
  FP timmer = 0.5_fpf;
};

class BulletPellet : public BulletBaseEntity {  // a fan
 public:
  void CallAwake() override;
};

class BulletNTBaseEntity : public BulletBaseEntity {};
