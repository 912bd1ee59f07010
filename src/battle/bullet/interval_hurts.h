// Bullets that hurt again and again, while a target stays near them.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "battle/bullet/bullet_base_entity.h"

struct IntervalCheckData;

class AreaCarryingBullet : public BulletBaseEntity {  // carries an area effect along, which hurts enemies
 public:
  virtual int FxID() const { return 4000164; }  // the effect, whose row also has the area's shape
  virtual std::vector<int> BuffIDs() const { return {9503}; }
  virtual int GetTargetMask() const;                   // who gets these buffs: bits of EffectEntity::Target
  virtual int DebuffID() const { return 0; }           // given with its hits; 0: none
  virtual FP CustomHurtInterval() const { return 0; }  // s, for bullets of heroes; 0: by the hero's attack speed
  void OnInitialize() override;
  void FrameTick() override;
  void OnDispose() override;
  void ReleaseRefs() override;

 protected:
  void OnBindPhysics(int) override {}  // only the area touches targets

 private:
  FP SecondsBetweenHits() const;
  Ref<EffectEntity> area;
};
using BulletHurtShape = AreaCarryingBullet;  // old name

// Hurts everywhere on the way that it has flown. When a target is hurt, the next interval begins.
class HurtingPathBullet : public BulletBaseEntity {
 public:
  virtual FP HurtRange() const { return 1; }           // on both sides of the way
  virtual FP HurtInterval() const { return 0.5_fpf; }  // s
  virtual TSVector GetDirection() const;
  virtual FP GetMaxRange() const;                        // it stops after this distance
  virtual bool HurtsAfterStop() const { return false; }  // true: it goes on hurting after its stop
  virtual void TrigHurts();                              // tries all possible targets with TriHurtEntity()
  void SetDir(TSVector dir) { direction = dir; }
  void SetMaxRange(FP range) { maxRange = range; }
  void CallAwake() override;
  void OnTick() override;

 protected:
  bool TriHurtEntity(Entity& entity);  // false: too far from the way

 private:
  TSVector start, end;  // of the way so far
  FP maxRange;
  bool hasStopped = false;
  FP lastHurt;  // world time. At first, its start
};
using BulletHurtPath = HurtingPathBullet;  // old name

class TouchIntervalBullet : public BulletBaseEntity {  // hurts each hero who touches it once a second
 public:
  FP enableTime;  // s before it hurts
  void CallAwake() override;
  void OnTick() override;
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void OnCustomCollisionStay(const CustomTSCollision& col) override;

 protected:
  void OnBindPhysics(int id) override;

 private:
  FP bornAt;                    // world time
  std::map<int, FP> lastHurts;  // of each hero, by his ID: world time
};
using BulletIntervalHurt = TouchIntervalBullet;  // old name

class SawBullet : public BulletBaseEntity {  // hurts the monsters around it each second while it waits after its hit
 public:
  void OnTick() override;

 private:
  FP timeSinceHurt;  // s
};
using BulletEndRotateHurt = SawBullet;  // old name

// Hurts all that stay in it, again and again. If its row has no attack, it gives its debuff instead.
class DamageZone : public BulletBaseEntity {
 public:
  DamageZone() { PassesShields = true; }
  void OnInitialize() override;
  void OnCustomCollisionStay(const CustomTSCollision& col) override;
  void OnCustomCollisionExit(const CustomTSCollision& col) override;
  void TrigHurt(IAttackable& target, int extraHurt = 0) override;

 protected:
  void HurtOnCollision(IAttackable& target, const CustomTSCollision& col) override;

 private:
  FP secondsBetweenHurts;
  std::map<int, FP> lastHurts;  // of each target inside, by its ID: world time
};
using Bullet1090101 = DamageZone;  // old name
