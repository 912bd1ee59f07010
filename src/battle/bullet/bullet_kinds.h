// The kinds of bullets that do more than their row says. A bullet of the catalogue derives from one of them and changes
// its numbers.
#pragma once

#include <map>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/world/event_mgr.h"

// --- lasers: a beam lays a segment for each straight stretch, anew in each frame

class BulletSubLaser;
class BulletSubLaserView;

class BulletLaser : public BulletBaseEntity {
 public:
  TSVector eulerAngle;  // where it points when it turns by itself
  FP offsetAngle;       // by which it turns once, before its next step

  virtual TSVector offset() const { return {}; }  // to the owner's right and front
  virtual int MaxReachWallCnt() const { return 2; }
  virtual int MaxSubBulletCnt() const { return 99; }
  virtual FP LaunchHeight() const { return 0.77_fpf; }
  virtual FP Width() const { return 1; }
  virtual bool IsContinus() const { return true; }       // else it flashes for one frame
  virtual bool enableToRotate() const { return false; }  // points along eulerAngle
  virtual bool CustomRotate() const { return false; }    // keeps its own rotation
  virtual Ref<BulletSubLaser> FetchSubLaser(int bulletID, TSVector startPos, Rotation rot, Entity* entOwn);

  void AddSubLaser(Ref<BulletSubLaser> segment);
  void OnCache();
  void RemoveUnUsed();
  const std::vector<Ref<BulletSubLaser>>& GetSubBullets() const { return mSubBullets; }
  void UpdateHurt();

  bool HitWall() const override { return false; }
  bool IsLaserBeam() const override { return true; }
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void FrameTick() override;
  void CallDestroy() override;
  void LetGo() override;

 protected:
  void OnSetScaleBefore(FP scale) override { sizeFactor = scale; }

 private:
  std::vector<Ref<BulletSubLaser>> mSubBullets;
  FP sizeFactor = 1;
};

class BulletSubLaser : public BulletBaseEntity {
 public:
  bool IsInUse = true;
  Weak<BulletLaser> mParent;

  virtual bool isTrihurtImmediately() const { return true; }
  virtual FP DefaultHitInterval() const { return 0.5_fpf; }  // of who is no hero

  void SetSize(FP width, FP height, bool bSetColliderSize);
  void UpdateHurt();

  bool HitWall() const override { return false; }
  bool IsLaserSegment() const override { return true; }
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
  void OnCustomCollisionStay(const CustomTSCollision& col) override;
  void OnCustomCollisionExit(const CustomTSCollision& col) override;
  void AttrSet(Ref<CBulletAtkData> atkData) override;
  void FrameTick() override;
  void OnBindView() override;
  void DisposeCustom() override;
  void LetGo() override;

 protected:
  void OnBindPhysics(int id) override;

 private:
  BaseEntity* Enemy(const CustomTSCollision& col) const;
  void IntervalTrigHurt(BaseEntity& entity);
  void UpdateTrigRet(BaseEntity* entity, bool isAdd);

  Ref<BulletSubLaserView> mLaserView;
  std::vector<std::function<void()>> mCacheFuncList;
  std::vector<Ref<BaseEntity>> TrigRetlist;  // who is inside
  std::map<int, FP> TrigTimeDic;             // when each was hurt last
  bool hideLaser = true;
};

class BulletLineLaser : public BulletBaseEntity {};

// --- bombs

class BulletRangeBomb : public BulletBaseEntity {  // hurts all around it when it ends
 public:
  virtual int RangeDebuffID() const { return 9501; }
  virtual FP Radius() const { return 3; }
  virtual bool playDeadEff() const { return true; }
  virtual bool HurtByBuff() const { return false; }
  virtual void TrigEffect();
  void OnDispose() override;
  void OnAttrSet() override;

 protected:
  FP FinalRadius, HitEffectScale;
};

class BulletEndRangeBomb : public BulletBaseEntity {  // leaves an area on the ground
 public:
  virtual BulletArea Area() const;
  void OnDispose() override;

 private:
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
  void OnDispose() override;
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
  void OnDispose() override;
};

// --- bullets that turn or multiply

class BulletTracker : public BulletBaseEntity {  // turns to its owner's target, a quarter turn at a time
 public:
  virtual FP mChangeDirInterval() const { return 0.2_fpf; }
  virtual FP mStopTrackDistance() const { return 3; }
  void CallStart() override;
  void OnTick() override;

 protected:
  void Rotate(FP angle);
  FP launchTime, targetAngle;
  bool ableToTrack = false;
  Weak<Entity> target;
};

class BulletDivide : public BulletBaseEntity {  // asks its owner to split it
 public:
  virtual FP MaxCount() const { return 3; }
  virtual FP Divide() const { return 0.5_fpf; }  // s
  FP offsetAngle = 10;
  void OnInitialize() override;
  void FrameTick() override;

 private:
  FP Count, timmer = 0.5_fpf;
};

class BulletPellet : public BulletBaseEntity {  // a fan
 public:
  void CallAwake() override;
};

class BulletNTBaseEntity : public BulletBaseEntity {};
