// Lasers. A beam consists of segments, one for each straight piece between two walls. It is computed again in each
// frame.
#pragma once

#include <map>

#include "battle/bullet/bullet_base_entity.h"

class LaserSegment;

class LaserBeam : public BulletBaseEntity {
 public:
  TSVector eulerAngle;  // its direction in degrees, if enableToRotate()
  FP offsetAngle;       // degrees; it turns by this once, in the next frame

  // Where the beam begins: x to the owner's right, z to his front. Zero: at his muzzle.
  virtual TSVector offset() const { return {}; }
  virtual FP LaunchHeight() const { return 0.77_fpf; }  // above the ground
  virtual int MaxReachWallCnt() const { return 2; }  // walls that it meets: the last one ends it, the others reflect it
  virtual int MaxSubBulletCnt() const { return 99; }  // segments
  virtual FP Width() const { return 1; }
  virtual bool IsContinus() const { return true; }  // false: a flash of a single frame
  // By default, the beam points where its owner looks.
  virtual bool enableToRotate() const { return false; }  // true: it points along eulerAngle
  virtual bool CustomRotate() const { return false; }    // true: it keeps the rotation that it was made with
  // A segment that the beam doesn't use yet in this frame, or a new one.
  virtual Ref<LaserSegment> FetchSubLaser(int bulletID, TSVector startPos, Rotation rot, Entity* entOwn);

  void AddSubLaser(Ref<LaserSegment> segment);
  void OnCache();     // before each frame's segments: none is in use
  void HideUnUsed();  // after them
  const std::vector<Ref<LaserSegment>>& GetSubBullets() const { return mSubBullets; }
  void UpdateHurt();  // hurts the targets in the beam whose interval has passed

  bool HitWall() const override { return false; }
  bool IsLaserBeam() const override { return true; }
  bool FollowsToNextMap() const override { return true; }
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void FrameTick() override;
  void CallDestroy() override;
  void ReleaseRefs() override;

  // --- nothing here calls these
  void RemoveUnUsed();

 protected:
  void OnSetScaleBefore(FP scale) override { sizeFactor = scale; }

 private:
  std::vector<Ref<LaserSegment>> mSubBullets;
  FP sizeFactor = 1;
};
using BulletLaser = LaserBeam;  // its name in the game

class LaserSegment : public BulletBaseEntity {
 public:
  bool IsInUse = true;  // part of the beam in this frame
  Weak<LaserBeam> mParent;
  FP height;  // its length

  virtual bool isTrihurtImmediately() const { return true; }  // false: a target is hurt only after the first interval
  virtual FP DefaultHitInterval() const { return 0.5_fpf; }   // s. Heroes hit by their attack speed

  void SetSize(FP width, FP length);  // before scaleFactor, which makes it wider
  void SetHidden(bool hide);
  void UpdateHurt();

  bool HitWall() const override { return false; }
  bool IsLaserSegment() const override { return true; }
  bool FollowsToNextMap() const override { return true; }
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
  void OnCustomCollisionStay(const CustomTSCollision& col) override;
  void OnCustomCollisionExit(const CustomTSCollision& col) override;
  void AttrSet(Ref<BulletAttack> atkData) override;
  void FrameTick() override;
  void OnBindView() override;
  void DisposeCustom() override;
  void ReleaseRefs() override;

 protected:
  void OnBindPhysics(int id) override;

 private:
  void ShowSize(FP width, FP length);                         // the view gets this size as soon as it is there
  BaseEntity* FindEnemy(const CustomTSCollision& col) const;  // null: nothing to hurt
  void IntervalTrigHurt(BaseEntity& entity);
  void UpdateTrigRet(BaseEntity* entity);  // this target touches the segment. null: no target does

  std::vector<std::function<void()>> mCacheFuncList;  // calls of ShowSize() that wait for the view
  std::vector<Ref<BaseEntity>> TrigRetlist;           // the targets inside
  std::map<int, FP> TrigTimeDic;                      // by their ID: when each was hurt last, or first touched
  bool mHidden = false;                               // the beam doesn't need this segment now
  bool hideLaser = true;                              // it isn't visible yet, because its view isn't there
};
using BulletSubLaser = LaserSegment;  // its name in the game

// --- nothing here uses this
class BulletLineLaser : public BulletBaseEntity {};
