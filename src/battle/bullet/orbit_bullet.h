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
  TSVector originPos;             // its place around the parent, before it is turned by its angle
  TSVector parentPos, parentDir;  // the parent's place and direction
  void SetParentBullet(Ref<BulletBaseEntity> parent);

  bool HitWall() const override { return false; }
  void CallStart() override;
  void OnTick() override;
  void ReleaseRefs() override;

 private:
  void FollowParent();
  Ref<BulletBaseEntity> parentBullet;
  FP angle;  // degrees. It begins with the heading
};
using Bullet12001101 = OrbitingBullet;  // old name

class CirclingRingMember : public BulletBaseEntity {
 public:
  void OnMove() override {}  // the ring moves it
};
using BulletSubCircleAround = CirclingRingMember;  // old name

class CirclingRing : public BulletBaseEntity {  // a ring of bullets that turns as it flies. It ends with the last one
 public:
  bool MakesBullets() const override { return true; }
  virtual FP RotateSpeed() const { return 180; }  // degrees a second
  void OnWeaponBeThrow() override;
  void OnAwaked() override;
  void OnTick() override;
  void ReleaseRefs() override;
  bool HitWall() const override { return false; }
  const std::vector<Ref<CirclingRingMember>>& Members() const { return members; }  // also those that have ended

 protected:
  bool RotateRing();  // false: all members have ended
  // The ring's radius. Each call may change it, and each place of a member takes two: one for x and one for z. So the
  // number of calls in a frame decides how fast a ring grows.
  virtual FP NextRadius() { return 3; }
  FP HeadingAt(TSVector place) const;  // of a member that circles through this place

 private:
  TSVector NextPlaceOf(int index);
  std::vector<Ref<CirclingRingMember>> members;
  FP degreesApart;  // between two members
  FP turned;        // how far the ring has turned, in degrees
};
using BulletCircleAround = CirclingRing;  // old name

// Circles around the hero until he has gathered enough of these shots. His next attack releases them.
class GatheringBullet : public BulletBaseEntity {
 public:
  void SetData(Entity* hero);       // it gathers around him
  void StartTrace(Entity* target);  // releases it. null: it flies straight away from its owner
  bool HitWall() const override { return false; }
  void OnWeaponBeThrow() override;
  void OnMove() override;
  void OnTick() override;
  void ReleaseRefs() override;

 private:
  Ref<Entity> center;  // the hero
  bool isReleased = false;
  FP heading;  // from the hero to the bullet
  FP waited;   // s. It waits for a moment before it begins to circle
};
using BulletAroundCumulate = GatheringBullet;  // old name

class OrbWithSatellites : public BulletBaseEntity {  // smaller orbs circle around it. They don't end with it
 public:
  void OnInitialize() override;
  void OnTick() override;
  void OnDispose() override;
  void ReleaseRefs() override;

 private:
  OrbSatelliteData config;
  FP smallestRadius, largestRadius, radius;  // of the satellites' circle, which grows
  FP growthSeconds, fullyGrownAt;
  FP turned;  // how far they have turned, in degrees
  std::vector<Ref<BulletBaseEntity>> satellites;
};

class OrbSatellite : public BulletBaseEntity {};
