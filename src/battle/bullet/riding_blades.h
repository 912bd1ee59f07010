// Box-shaped bullets. Most are blades that stay in front of their owner as he moves.
#pragma once

#include <map>

#include "battle/bullet/bullet_base_entity.h"

class BoxShapedBullet : public BulletBaseEntity {  // has a box of its own size, whatever its row says
 protected:
  virtual TSVector BodySize() const = 0;  // width, height and length
  virtual TSVector BodyCenter() const { return {}; }
  void OnBindPhysics(int id) override;
};
using BulletBox = BoxShapedBullet;  // its name in the game

class RidingBlade : public BoxShapedBullet {  // a blade in front of its owner, which ends with him
 public:
  virtual FP offset() const { return 1; }  // its distance from him
  virtual bool isFollowOwner() const { return true; }
  virtual bool isExistAfterDead() const { return false; }  // true: it doesn't end with its owner
  virtual bool TurnsWithOwner() const { return true; }
  void CallStart() override;
  void OnTick() override;

 protected:
  TSVector BodySize() const override { return {3.5_fp, 0.4_fp, 0.5_fp}; }
  void FollowOwner();
};
using Bullet11000601 = RidingBlade;  // its name in the game

class ChargeBlade : public RidingBlade {
 public:
  FP offset() const override { return 2.75_fp; }
  void CallStart() override { BulletBaseEntity::CallStart(); }  // without the double speed

 protected:
  TSVector BodySize() const override { return {2, 0.4_fp, 0.5_fp}; }
  void OnBindPhysics(int id) override;
};
using Bullet12000401 = ChargeBlade;  // its name in the game

class BreathStream : public ChargeBlade {  // hurts each target that stays in it about once a second
 public:
  FP offset() const override { return 4.5_fp; }
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void OnCustomCollisionStay(const CustomTSCollision& col) override;

 protected:
  TSVector BodySize() const override { return {1.5_fp, 1.5_fp, 8}; }
  FP triHurtInterval = 1;  // s
  FP triHurtTime;          // of an earlier hit by the owner. It counts for a target that somebody else has hit since

 private:
  std::map<int, FP> hurtTimes;  // by target: the last hit by this blade, apart from those by the owner's other blades
};
using Bullet11001001 = BreathStream;  // its name in the game

class UnturningBlade : public RidingBlade {  // doesn't turn with its owner
 public:
  FP offset() const override { return 1.4_fpf; }
  bool TurnsWithOwner() const override { return false; }
  void CallStart() override { BulletBaseEntity::CallStart(); }  // without the double speed

 protected:
  TSVector BodySize() const override { return {2, 0.4_fp, 0.4_fp}; }
};
using Bullet15000102 = UnturningBlade;  // its name in the game

class WideBoxBullet : public BulletBaseEntity {  // a wide box that flies on its own
 protected:
  void OnBindPhysics(int id) override;
};
using Bullet13002401 = WideBoxBullet;  // its name in the game
