// Bullets that hurt again and again, while a target stays near them.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "battle/bullet/bullet_base_entity.h"

struct IntervalCheckData;

class AreaCarryingBullet : public BulletBaseEntity {  // carries an area effect along, which hurts
 public:
  virtual int FxID() const { return 4000164; }  // the effect, whose row also has the area's shape
  virtual std::vector<int> BuffIDs() const { return {9503}; }
  virtual int DebuffID() const { return 0; }
  virtual int FirstHurtDelay() const { return 200; }   // ms
  virtual FP CustomHurtInterval() const { return 0; }  // s, for bullets of heroes; 0: by the hero's attack speed
  virtual int GetTargetMask() const;                   // who gets the buffs: bits of EffectEntity::Target
  void OnInitialize() override;
  void FrameTick() override;
  void OnDispose() override;
  void ReleaseRefs() override;

 protected:
  void OnBindPhysics(int) override {}

 private:
  std::shared_ptr<IntervalCheckData> HurtInterval() const;
  Ref<EffectEntity> mEffectEntity;
};
using BulletHurtShape = AreaCarryingBullet;  // its name in the game

class HurtingPathBullet : public BulletBaseEntity {  // hurts everywhere on the way that it has flown
 public:
  virtual FP Speed() const { return 10; }
  virtual FP HurtRange() const { return 1; }           // on both sides of the way
  virtual FP HurtInterval() const { return 0.5_fpf; }  // s
  virtual TSVector GetDirection() const;
  virtual FP GetMaxRange() const;                        // it stops after this distance
  virtual bool HurtsAfterStop() const { return false; }  // true: it goes on hurting after its stop
  virtual void TrigHurts();                              // tries all possible targets with TriHurtEntity()
  void SetDir(TSVector dir) { Direction = dir; }
  void SetMaxRange(FP range) { MaxRange = range; }
  void CallAwake() override;
  void OnTick() override;

 protected:
  bool TriHurtEntity(Entity& entity);  // false: too far from the way

 private:
  FP MaxRange = 20;
  FP StartTime;                // of the interval
  TSVector OriginPos, EndPos;  // the way so far
  TSVector Direction;
  bool bIsOutOfRange = false;  // it has stopped
};
using BulletHurtPath = HurtingPathBullet;  // its name in the game

class OneTargetIntervalBullet : public BulletBaseEntity {  // after each interval, hurts a single target that touches it
 public:
  FP enableTime;                                   // s before it hurts
  virtual FP attackInterval() const { return 1; }  // s
  virtual bool CheckPassTargetType(ETypeEntity type) const { return type == ETypeEntity::Hero; }
  void CallAwake() override;
  void OnTick() override;
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void OnCustomCollisionStay(const CustomTSCollision& col) override;

 protected:
  void OnBindPhysics(int id) override;

 private:
  FP startTime, attackTime;  // when it was made, and when it hurt last
  bool enable = false;       // it hurts
};
using BulletIntervalHurt = OneTargetIntervalBullet;  // its name in the game

class SawBullet : public BulletBaseEntity {  // hurts the monsters around it while it waits after its hit
 public:
  virtual FP Radius() const { return 2; }
  virtual FP HurtInterval() const { return 1; }  // s
  void OnTick() override;
  void OnHitDelay() override;

 private:
  bool RotateStarted = false;  // it has hit
  FP mPastTime;                // s since it hurt last
};
using BulletEndRotateHurt = SawBullet;  // its name in the game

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
  FP m_AtkRate;                    // s between two hurts
  std::map<int, FP> m_AtkEntList;  // the targets inside, by ID: when each was hurt last
};
using Bullet1090101 = DamageZone;  // its name in the game
