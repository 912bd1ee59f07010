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

class RidingBlade : public BoxShapedBullet {  // a blade that stays in front of its owner, and ends with him
 public:
  virtual FP offset() const { return 1; }              // its distance from him
  virtual bool isFollowOwner() const { return true; }  // false: it only ends with him
  virtual bool TurnsWithOwner() const { return true; }
  void CallStart() override;  // doubles the row's speed
  void OnTick() override;

 protected:
  TSVector BodySize() const override { return {3.5_fp, 0.4_fp, 0.5_fp}; }
  void FollowOwner();
};
using Bullet11000601 = RidingBlade;  // old name

class ChargeBlade : public RidingBlade {  // is in front of its owner even before its first tick
 public:
  FP offset() const override { return 2.75_fp; }
  void CallStart() override { BulletBaseEntity::CallStart(); }  // with the row's speed

 protected:
  TSVector BodySize() const override { return {2, 0.4_fp, 0.5_fp}; }
  void OnBindPhysics(int id) override;
};
using Bullet12000401 = ChargeBlade;  // old name

// Hurts each target that stays in it about once a second. A target isn't hurt within a second after another hit by the
// same owner, either.
class BreathStream : public ChargeBlade {
 public:
  FP offset() const override { return 4.5_fp; }
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void OnCustomCollisionStay(const CustomTSCollision& col) override;

 protected:
  TSVector BodySize() const override { return {1.5_fp, 1.5_fp, 8}; }

 private:
  std::map<int, FP> lastHits;  // by this bullet, for the ID of each target: world time
  FP ownersLastHit;            // of any target
};
using Bullet11001001 = BreathStream;  // old name

class UnturningBlade : public RidingBlade {  // doesn't turn with its owner
 public:
  FP offset() const override { return 1.4_fpf; }
  bool TurnsWithOwner() const override { return false; }
  void CallStart() override { BulletBaseEntity::CallStart(); }  // with the row's speed

 protected:
  TSVector BodySize() const override { return {2, 0.4_fp, 0.4_fp}; }
};
using Bullet15000102 = UnturningBlade;  // old name

class WideBoxBullet : public BulletBaseEntity {  // a wide box that flies on its own
 protected:
  void OnBindPhysics(int id) override;
};
using Bullet13002401 = WideBoxBullet;  // old name
