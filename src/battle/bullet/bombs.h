// Bombs: they hurt all around them, or leave an area on the ground that gives buffs.
#pragma once

#include <functional>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/world/event_mgr.h"

// Explodes at its end. That hurts the monsters and traps around it, but no heroes.
class ExplodingBullet : public BulletBaseEntity {
 public:
  virtual FP Radius() const { return 3; }                // of the explosion, without the owner's bonuses
  virtual int BuffInPlaceOfDamage() const { return 0; }  // 0: the explosion takes HP
  virtual bool playDeadEff() const { return true; }      // false: the explosion can't be seen
  virtual void TrigEffect();                             // hurts the targets around it
  void OnExplode() override;                             // shows the explosion, and calls TrigEffect()
  void OnAttrSet() override;

 private:
  // Multiplies the radius: 1 + the owner's bonus + the staff's bonus. 0: no bonus, and the radius stays as it is.
  FP sizeFactor;
};
using BulletRangeBomb = ExplodingBullet;  // old name

class AreaLeavingBullet : public BulletBaseEntity {  // leaves an area on the ground where it ends
 public:
  virtual BulletArea Area() const;
  void OnExplode() override;

 private:
  bool hasLeftArea = false;
};
using BulletEndRangeBomb = AreaLeavingBullet;  // old name

class AreaAtHitBullet : public BulletBaseEntity {  // leaves an area where it hits, before it ends
 public:
  virtual BulletArea Area() const;
  void OnHitDelay() override;

 protected:
  bool hasLeftArea = false;
};
using BulletDelayBomb = AreaAtHitBullet;  // old name

// Sticks to its target or in a wall, and goes off at its end: it leaves its area there.
class StickingBomb : public AreaAtHitBullet {
 public:
  // True: the bomb goes off at once if its target is killed. False: it drops off, and goes off later where it lies.
  virtual bool GoesOffWithTarget() const { return false; }
  virtual FP SecondsOnTarget() const { return 0; }  // until it goes off; 0: no limit
  void MoveToTarget();                              // where the players see it: only its view follows its target

  void CallDestroy() override;
  void Dispose() override;
  void OnExplode() override;
  void OnHitDelay() override {}
  void OnAttachToTarget(BaseEntity& host) override;
  void ReleaseRefs() override;

 private:
  void GoOff();
  void OnBeKill(const std::string& eventString, int nType, const EventArgs& args);
  void OnTargetKilled();
  Ref<Entity> target;  // null: it sticks in a wall, or hasn't hit yet
};
using BulletDelayBombHostDead = StickingBomb;  // old name

// Pulls monsters towards it while it waits after its hit. At its end it hurts those around it.
class MagneticBullet : public AreaAtHitBullet {
 public:
  void FrameTick() override;
  void OnExplode() override;
};
using BulletMagnetic = MagneticBullet;  // old name

// Climbs out of sight and comes down somewhere else. There it explodes, and leaves nine areas on the ground.
class BombFromTheSky : public ExplodingBullet {
 public:
  static FP bulletMaxAniPosY() { return 30; }  // how high it climbs above the place where it comes down
  virtual bool LeavesAreas() const { return true; }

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
  enum class Phase { Waits, Climbs, Falls, HasExploded } phase = Phase::Waits;
  TSVector UpPos, DownPos;
  std::function<void()> turnOver;
  Rotation rotationBeforeTop;  // the explosion has it again
};
using BulletAirplaneBomb = BombFromTheSky;  // old name
