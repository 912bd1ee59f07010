// Bullets that circle around another one, or around a place that moves on by itself.
#pragma once

#include <vector>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/world/config_mgr.h"

class Bullet12001101 : public BulletBaseEntity {
 public:
  // Whoever makes it sets these. Without a parent it needs parentPos and parentDir.
  bool isParent = false;  // the one in the middle, which flies straight on
  TSVector originPos;     // from the middle
  TSVector parentPos, parentDir;
  void SetParentBullet(Ref<BulletBaseEntity> parent);

  bool HitWall() const override { return false; }
  void CallStart() override;
  void OnTick() override;
  void LetGo() override;

 private:
  Ref<BulletBaseEntity> parentBullet;
  FP angle;
  TSVector dir;
};

class BulletSubCircleAround : public BulletBaseEntity {  // one of a ring, which places it
 public:
  void OnMove() override {}
};

class BulletCircleAround : public BulletBaseEntity {  // a ring that turns as it flies, as long as anybody is left of it
 public:
  virtual FP Radius() { return 3; }               // asked twice for each place: it may grow
  virtual FP RotateSpeed() const { return 180; }  // degrees a second
  virtual TSVector CenterPos() const { return Position(); }
  TSVector GetStartPosByIndex(int index);
  FP GetSubAngle(TSVector position) const;
  bool HitWall() const override { return false; }
  void OnWeaponBeThrow() override;
  void OnAwaked() override;
  void OnTick() override;
  void LetGo() override;
  const std::vector<Ref<BulletSubCircleAround>>& Members() const { return mSubBullets; }  // also those that are gone

 protected:
  bool Turn();  // false: nobody is left

 private:
  std::vector<Ref<BulletSubCircleAround>> mSubBullets;
  FP AngleDelta, RotatedAngle;
};

// Circles around who holds its weapon, until it is launched.
class BulletAroundCumulate : public BulletBaseEntity {
 public:
  int Index = 0;  // among those of its weapon
  FP DeltaAngle;  // between two of them
  virtual FP AroundRadius() const { return 3; }
  virtual FP PosY() const { return 0.3_fpf; }
  virtual FP AroundAnglePerSec() const { return 180; }
  virtual FP InitTime() const { return 0.1_fpf; }  // s before it begins to circle
  void SetData(int index, Entity* followEntity, FP deltaAngle);
  void StartTrace(Entity* target);  // none: straight away from its owner
  bool HitWall() const override { return false; }
  void OnWeaponBeThrow() override;
  void OnMove() override;
  void OnTick() override;
  void LetGo() override;

 private:
  Ref<Entity> FollowEntity;
  bool CustomMove = true, LaunchOver = false;
  FP CurAngle, PastTime;
};

class BulletRasengan : public BulletBaseEntity {  // an orb that carries others around it. They end by themselves
 public:
  void OnInitialize() override;
  void OnTick() override;
  void OnDispose() override;
  virtual void Spiral();
  void LetGo() override;

 protected:
  virtual RasenganData Config() const;

 private:
  RasenganData mCfg;
  FP radiusMin, radiusMax, time2Max, _tick2Max, _curRadius, _curSpiralDegree;
  std::vector<Ref<BulletBaseEntity>> _subBullets;
};

class BulletSubRasengan : public BulletBaseEntity {};
