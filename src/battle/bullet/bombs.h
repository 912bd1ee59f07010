// Bombs: they hurt all around them, or leave an area on the ground.
#pragma once

#include "battle/bullet/bullet_base_entity.h"
#include "battle/world/event_mgr.h"

class BulletRangeBomb : public BulletBaseEntity {  // hurts all around it when it ends
 public:
  virtual int RangeDebuffID() const { return 9501; }
  virtual FP Radius() const { return 3; }
  virtual bool playDeadEff() const { return true; }
  virtual bool HurtByBuff() const { return false; }
  virtual void TrigEffect();
  void GoOff() override;
  void OnAttrSet() override;

 protected:
  FP FinalRadius, HitEffectScale;
};

class BulletEndRangeBomb : public BulletBaseEntity {  // leaves an area on the ground
 public:
  virtual BulletArea Area() const;
  void GoOff() override;
};

class BulletDelayBomb : public BulletBaseEntity {  // lays its area while it waits
 public:
  virtual BulletArea Area() const;
  void OnHitDelay() override;

 protected:
  bool mBombed = false;
};

class BulletDelayBombHostDead : public BulletDelayBomb {  // sticks to whom it hit, until he is killed
 public:
  virtual bool LeaveGround() const { return true; }  // then it drops off; else it goes off
  virtual FP HostDelayDisposeTime() const { return 0; }
  virtual bool DisposeBomb() const { return false; }
  virtual void OnHostDead(Entity& host);
  virtual void OnBombEffectBefore() {}
  void TrigEffect();

  void CallDestroy() override;
  void GoOff() override;
  void OnHitDelay() override {}
  void OnAttachToTarget(BaseEntity& host) override;
  void LetGo() override;

 protected:
  Ref<Entity> EntHost;

 private:
  void OnBeKill(const std::string& eventString, int nType, const EventArgs& args);
};

class BulletMagnetic : public BulletDelayBomb {  // pulls all around it while it waits
 public:
  virtual FP MagneticFactor() const { return 5; }
  virtual FP Radius() const { return 3; }
  virtual void TrigEffect();
  void FrameTick() override;
  void GoOff() override;
};
