// Lasers: a beam lays a segment for each straight stretch, anew in each frame.
#pragma once

#include <map>

#include "battle/bullet/bullet_base_entity.h"

class BulletSubLaser;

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
  void HideUnUsed();
  const std::vector<Ref<BulletSubLaser>>& GetSubBullets() const { return mSubBullets; }
  void UpdateHurt();

  bool HitWall() const override { return false; }
  bool IsLaserBeam() const override { return true; }
  bool StaysWithOwner() const override { return true; }
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void FrameTick() override;
  void CallDestroy() override;
  void LetGo() override;

  // --- nothing here calls these
  void RemoveUnUsed();

 protected:
  void OnSetScaleBefore(FP scale) override { sizeFactor = scale; }

 private:
  std::vector<Ref<BulletSubLaser>> mSubBullets;
  FP sizeFactor = 1;
};

class BulletSubLaser : public BulletBaseEntity {
 public:
  bool IsInUse = true;  // as the beam lies since its last step
  Weak<BulletLaser> mParent;
  FP height;  // its length

  virtual bool isTrihurtImmediately() const { return true; }
  virtual FP DefaultHitInterval() const { return 0.5_fpf; }  // of who is no hero

  // Of the collider and the picture. Without the collider, the width has been scaled already.
  void SetSize(FP width, FP length, bool bSetColliderSize);
  void SetHidden(bool hide);
  void UpdateHurt();

  bool HitWall() const override { return false; }
  bool IsLaserSegment() const override { return true; }
  bool StaysWithOwner() const override { return true; }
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

  std::vector<std::function<void()>> mCacheFuncList;
  std::vector<Ref<BaseEntity>> TrigRetlist;  // who is inside
  std::map<int, FP> TrigTimeDic;             // when each was hurt last
  bool mHidden = false;
  bool hideLaser = true;  // until its view is there
};

class BulletLineLaser : public BulletBaseEntity {};
