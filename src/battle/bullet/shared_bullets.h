// Bullets of the catalogue from which those of several monsters and bosses derive.
#pragma once

#include <map>

#include "battle/bullet/bombs.h"

class Bullet11000601 : public BulletBaseEntity {  // a blade that rides ahead of its owner, and ends with him
 public:
  virtual FP offset() const { return 1; }  // m
  virtual bool isFollowOwner() const { return true; }
  virtual bool isExistAfterDead() const { return false; }
  void CallStart() override;
  void OnTick() override;

 protected:
  virtual TSVector BodySize() const { return {3.5_fp, 0.4_fp, 0.5_fp}; }
  void OnBindPhysics(int id) override;
  void RideAhead();
};

class Bullet12000401 : public Bullet11000601 {
 public:
  FP offset() const override { return 2.75_fp; }
  void CallStart() override { BulletBaseEntity::CallStart(); }

 protected:
  TSVector BodySize() const override { return {2, 0.4_fp, 0.5_fp}; }
  void OnBindPhysics(int id) override;
};

class Bullet11001001 : public Bullet12000401 {  // hurts whoever stays in it, about once a second
 public:
  FP offset() const override { return 4.5_fp; }
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void OnCustomCollisionStay(const CustomTSCollision& col) override;

 protected:
  TSVector BodySize() const override { return {1.5_fp, 1.5_fp, 8}; }
  FP triHurtTime, triHurtInterval = 1;  // s

 private:
  std::map<int, FP> hurtTimes;  // its own hurts: two areas over one target would take each other's for a stranger's
};

class Bullet12000301 : public BulletRangeBomb {  // strikes all around it at its start, not at its end
 public:
  FP Radius() const override;
  void CallStart() override;
  void TrigEffect() override {}
  void OnTick() override;
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void TrigEffectInStart();

 private:
  bool bTriggered = false;
};

class Bullet15000302 : public BulletRangeBomb {  // strikes its owner's target, and nobody else
 public:
  FP Radius() const override;
  void CallStart() override;
  void TrigEffect() override {}
};

class Bullet13002401 : public BulletBaseEntity {  // a wide box that turns round where it is thrown back
 public:
  void MoveReverse() override;

 protected:
  void OnBindPhysics(int id) override;
};
