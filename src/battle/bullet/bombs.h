// Bombs: they hurt all around them, or leave an area on the ground.
#pragma once

#include <functional>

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

 protected:
  bool mBombed = false;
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

// Climbs out of sight, and comes down somewhere else. It leaves areas all around there, and hurts who is near.
class BulletAirplaneBomb : public BulletRangeBomb {
 public:
  virtual FP bulletMaxAniPosY() const { return 30; }  // above where it comes down
  virtual FP UpSpeed() const { return 10; }
  virtual FP DownSpeed() const { return 15; }
  virtual BulletArea Area() const;  // without an effect there are none
  virtual int FxNum() const { return 9; }
  virtual FP BulletRadius() const { return 8; }             // how far the areas lie from its middle, along x and z
  virtual bool IsRandomSubBullets() const { return true; }  // else they lie on one another
  virtual FP MinSubBulletDist() const { return 2; }

  // It climbs at one place and comes down at the other one. It does nothing before this.
  void BindFirePos(TSVector upPos, TSVector downPos, std::function<void()> atTop);
  void CallStart() override;
  void FrameTick() override;
  void GoOff() override {}  // it does so where it comes down, and nowhere else
  void LetGo() override;

 private:
  void Climb();
  void Fall();
  void Explode();
  std::vector<TSVector> GetRandomStartPos(TSVector startPos) const;
  TSVector UpPos, DownPos;
  bool climbs = false, falls = false;
  std::function<void()> onBulletMaxPosY;
  Rotation cacheQuaternion;
};
