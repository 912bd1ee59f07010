// Bullets that hurt who stays near them, again and again, and not at a touch.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "battle/bullet/bullet_base_entity.h"

struct IntervalCheckData;

class BulletHurtShape : public BulletBaseEntity {  // carries an area effect
 public:
  virtual int FxID() const { return 4000164; }  // its shape, too
  virtual std::vector<int> BuffIDs() const { return {9503}; }
  virtual int DebuffID() const { return 0; }
  virtual int FirstHurtDelay() const { return 200; }   // ms
  virtual FP CustomHurtInterval() const { return 0; }  // s, for heroes. 0: by how fast they attack
  virtual int GetTargetMask() const { return 2; }      // of EffectEntity::Target
  void OnInitialize() override;
  void FrameTick() override;
  void OnDispose() override;
  void LetGo() override;

 protected:
  void OnBindPhysics(int) override {}

 private:
  std::shared_ptr<IntervalCheckData> HurtInterval() const;
  Ref<EffectEntity> mEffectEntity;
};

class BulletHurtPath : public BulletBaseEntity {  // hurts along the way that it has flown
 public:
  virtual FP Speed() const { return 10; }
  virtual FP HurtRange() const { return 1; }           // to either side
  virtual FP HurtInterval() const { return 0.5_fpf; }  // s
  virtual TSVector GetDirection() const;
  virtual FP GetMaxRange() const;                  // then it stops
  virtual bool StaysHot() const { return false; }  // it goes on hurting when it has stopped
  virtual void TrigHurts();                        // whoever may be hurt
  void SetDir(TSVector dir) { Direction = dir; }
  void SetMaxRange(FP range) { MaxRange = range; }
  void CallAwake() override;
  void OnTick() override;

 protected:
  bool TriHurtEntity(Entity& entity);  // whether he was near enough

 private:
  FP MaxRange = 20, StartTime;
  TSVector OriginPos, EndPos, Direction;
  bool bIsOutOfRange = false;
};

class BulletIntervalHurt : public BulletBaseEntity {  // one of those who touch it at a time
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
  FP startTime, attackTime;
  bool enable = false;
};

class BulletEndRotateHurt : public BulletBaseEntity {  // spins where it hit, for as long as its end is delayed
 public:
  virtual FP Radius() const { return 2; }
  virtual FP HurtInterval() const { return 1; }  // s
  void OnTick() override;
  void OnHitDelay() override;

 private:
  bool RotateStarted = false;
  FP mPastTime;
};

// Hurts whoever stays in it again and again, or gives him its debuff when it has no attack.
class Bullet1090101 : public BulletBaseEntity {
 public:
  Bullet1090101() { PassesShields = true; }
  void OnInitialize() override;
  void OnCustomCollisionStay(const CustomTSCollision& col) override;
  void OnCustomCollisionExit(const CustomTSCollision& col) override;
  void TrigHurt(IAttackable& target, int extraHurt = 0) override;

 protected:
  void HurtTouched(IAttackable& target, const CustomTSCollision& col) override;

 private:
  FP m_AtkRate;                    // s between two hurts
  std::map<int, FP> m_AtkEntList;  // when each was hurt last
};
