// Bullets that circle around another bullet, or around a hero.
#pragma once

#include <vector>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/world/config_mgr.h"

// Circles around a parent bullet. If that has gone, around the place where it would be now.
class OrbitingBullet : public BulletBaseEntity {
 public:
  // The creator sets these. Without SetParentBullet(), it also has to set parentPos and parentDir.
  bool isParent = false;          // this bullet is in the middle, and flies straight on
  TSVector originPos;             // its place around the parent, before it is turned by "angle"
  TSVector parentPos, parentDir;  // the parent's place and direction
  void SetParentBullet(Ref<BulletBaseEntity> parent);

  bool HitWall() const override { return false; }
  void CallStart() override;
  void OnTick() override;
  void ReleaseRefs() override;

 private:
  Ref<BulletBaseEntity> parentBullet;
  FP angle;      // degrees; it begins with the heading
  TSVector dir;  // of a parent
};
using Bullet12001101 = OrbitingBullet;  // its name in the game

class CirclingRingMember : public BulletBaseEntity {  // a member of a ring. The ring moves it
 public:
  void OnMove() override {}
};
using BulletSubCircleAround = CirclingRingMember;  // its name in the game

class CirclingRing : public BulletBaseEntity {  // a ring of bullets that turns as it flies. It ends with the last
 public:
  virtual FP Radius() { return 3; }               // may grow with each call. GetStartPosByIndex() calls it twice
  virtual FP RotateSpeed() const { return 180; }  // degrees a second
  virtual TSVector CenterPos() const { return Position(); }
  TSVector GetStartPosByIndex(int index);
  FP GetSubAngle(TSVector position) const;
  bool HitWall() const override { return false; }
  void OnWeaponBeThrow() override;
  void OnAwaked() override;
  void OnTick() override;
  void ReleaseRefs() override;
  const std::vector<Ref<CirclingRingMember>>& Members() const { return mSubBullets; }  // also those that have ended

 protected:
  bool RotateRing();  // false: all members have ended

 private:
  std::vector<Ref<CirclingRingMember>> mSubBullets;
  FP AngleDelta;    // degrees between two members
  FP RotatedAngle;  // how far the ring has turned, in degrees
};
using BulletCircleAround = CirclingRing;  // its name in the game

// Circles around the hero until he has gathered enough of these shots. His next attack releases them.
class GatheringBullet : public BulletBaseEntity {
 public:
  // Nothing reads these: the number among the gathered shots, and the degrees between two of them.
  int Index = 0;
  FP DeltaAngle;
  virtual FP AroundRadius() const { return 3; }
  virtual FP PosY() const { return 0.3_fpf; }
  virtual FP AroundAnglePerSec() const { return 180; }
  virtual FP InitTime() const { return 0.1_fpf; }  // s before it begins to circle
  void SetData(int index, Entity* followEntity, FP deltaAngle);
  void StartTrace(Entity* target);  // releases it. null: it flies straight away from its owner
  bool HitWall() const override { return false; }
  void OnWeaponBeThrow() override;
  void OnMove() override;
  void OnTick() override;
  void ReleaseRefs() override;

 private:
  Ref<Entity> FollowEntity;
  bool CustomMove = true;   // it circles, or waits for that; false: it was released
  bool LaunchOver = false;  // its InitTime() is over
  FP CurAngle;              // the heading from the hero to the bullet
  FP PastTime;              // s since it was made, up to InitTime()
};
using BulletAroundCumulate = GatheringBullet;  // its name in the game

class OrbWithSatellites : public BulletBaseEntity {  // an orb with smaller orbs around it, which don't end with it
 public:
  void OnInitialize() override;
  void OnTick() override;
  void OnDispose() override;
  virtual void Spiral();
  void ReleaseRefs() override;

 protected:
  virtual OrbSatelliteData Config() const;

 private:
  OrbSatelliteData mCfg;
  FP radiusMin, radiusMax, _curRadius;  // the smaller orbs move outward, from radiusMin to radiusMax
  FP time2Max, _tick2Max;               // s that they take, and when they are there
  FP _curSpiralDegree;                  // how far they have turned
  std::vector<Ref<BulletBaseEntity>> _subBullets;
};
using BulletRasengan = OrbWithSatellites;  // its name in the game

class OrbSatellite : public BulletBaseEntity {};
using BulletSubRasengan = OrbSatellite;  // its name in the game
