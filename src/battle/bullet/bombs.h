// Bombs: they hurt all around them, or leave an area on the ground.
#pragma once

#include <functional>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/world/event_mgr.h"

class ExplodingBullet : public BulletBaseEntity {  // hurts the monsters and traps around its end, but no heroes
 public:
  virtual bool HurtByBuff() const { return false; }   // true: the bomb gives a buff in place of damage
  virtual int RangeDebuffID() const { return 9501; }  // this buff
  virtual FP Radius() const { return 3; }
  virtual bool playDeadEff() const { return true; }
  virtual void TrigEffect();  // the explosion
  void OnExplode() override;
  void OnAttrSet() override;

 protected:
  FP FinalRadius;  // with the owner's bonuses
  // Multiplies the radius; 0: there are no bonuses. A staff with a bonus of 20 % and nothing else has 0.2, which makes
  // the explosion smaller.
  FP HitEffectScale;
};
using BulletRangeBomb = ExplodingBullet;  // its name in the game

class AreaLeavingBullet : public BulletBaseEntity {  // leaves an area on the ground where it ends
 public:
  virtual BulletArea Area() const;
  void OnExplode() override;

 protected:
  bool mBombed = false;
};
using BulletEndRangeBomb = AreaLeavingBullet;  // its name in the game

class AreaAtHitBullet : public BulletBaseEntity {  // leaves its area when the wait after its hit begins
 public:
  virtual BulletArea Area() const;
  void OnHitDelay() override;

 protected:
  bool mBombed = false;
};
using BulletDelayBomb = AreaAtHitBullet;  // its name in the game

class StickingBomb : public AreaAtHitBullet {  // sticks to its target until the target is killed
 public:
  virtual bool LeaveGround() const { return true; }      // true: then it drops off; false: it goes off
  virtual FP HostDelayDisposeTime() const { return 0; }  // s until it ends on a target that lives; 0: it stays
  virtual bool DisposeBomb() const { return false; }     // true: it also goes off at any other end
  virtual void OnHostDead(Entity& host);
  virtual void OnBombEffectBefore() {}  // right before it goes off
  void TrigEffect();

  void CallDestroy() override;
  void OnExplode() override;
  void OnHitDelay() override {}
  void OnAttachToTarget(BaseEntity& host) override;
  void ReleaseRefs() override;

 protected:
  Ref<Entity> EntHost;  // the target. null: it sticks in a wall, or hasn't hit yet

 private:
  void OnBeKill(const std::string& eventString, int nType, const EventArgs& args);
};
using BulletDelayBombHostDead = StickingBomb;  // its name in the game

class MagneticBullet : public AreaAtHitBullet {  // pulls monsters towards it while it waits after the hit
 public:
  virtual FP MagneticFactor() const { return 5; }
  virtual FP Radius() const { return 3; }
  virtual void TrigEffect();
  void FrameTick() override;
  void OnExplode() override;
};
using BulletMagnetic = MagneticBullet;  // its name in the game

// Climbs out of sight and comes down somewhere else. There it hurts the monsters around it, and leaves areas on the
// ground.
class BombFromTheSky : public ExplodingBullet {
 public:
  virtual FP bulletMaxAniPosY() const { return 30; }  // how high it climbs above the place where it comes down
  virtual FP UpSpeed() const { return 10; }
  virtual FP DownSpeed() const { return 15; }
  virtual BulletArea Area() const;                          // FxID 0: no areas
  virtual int FxNum() const { return 9; }                   // the number of areas
  virtual bool IsRandomSubBullets() const { return true; }  // false: all areas are in the middle
  virtual FP BulletRadius() const { return 8; }             // the areas are up to so far from the middle, along x and z
  virtual FP MinSubBulletDist() const { return 2; }         // between a new area and at least one of the others

  // The bomb climbs from upPos, and comes down at downPos. It does nothing before this call. atTop() turns it over when
  // it has reached its height.
  void BindFirePos(TSVector upPos, TSVector downPos, std::function<void()> atTop);
  void CallStart() override;
  void FrameTick() override;
  void OnExplode() override {}  // it explodes only when it comes down
  void ReleaseRefs() override;

 private:
  void Climb();
  void Fall();
  void Explode();
  std::vector<TSVector> GetRandomStartPos(TSVector startPos) const;
  TSVector UpPos, DownPos;
  bool climbs = false, falls = false;
  std::function<void()> onBulletMaxPosY;
  Rotation cacheQuaternion;  // the rotation before atTop(). The explosion has it again
};
using BulletAirplaneBomb = BombFromTheSky;  // its name in the game
