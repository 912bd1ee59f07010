// Lasers. A beam consists of segments, one for each straight piece between two walls. It is computed again in each
// frame.
#pragma once

#include <map>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/world/physics_objects.h"

class LaserSegment;

class LaserBeam : public BulletBaseEntity {
 public:
  // --- its direction. By default, it points where its owner looks
  virtual bool enableToRotate() const { return false; }  // true: it points along eulerAngle
  virtual bool CustomRotate() const { return false; }    // true: it keeps the rotation that it was made with
  TSVector eulerAngle;                                   // degrees
  FP offsetAngle;                                        // degrees; it turns by this once, in the next frame

  // --- its shape
  // Where the beam begins: x to the owner's right, z to his front. Zero: at his muzzle.
  virtual TSVector offset() const { return {}; }
  virtual FP LaunchHeight() const { return 0.77_fpf; }  // above the ground
  virtual int MaxReachWallCnt() const { return 2; }  // walls that it meets: the last one ends it, the others reflect it
  virtual int MaxSubBulletCnt() const { return 99; }  // segments
  virtual FP Width() const { return 1; }
  virtual bool IsLasting() const { return true; }  // false: a flash of a single frame
  const std::vector<Ref<LaserSegment>>& GetSubBullets() const { return segments; }

  void Shine();  // computes its segments for this frame, and hurts the targets in them

  bool HitWall() const override { return false; }
  bool MakesBullets() const override { return true; }  // its segments
  bool IsLaserBeam() const override { return true; }
  bool FollowsToNextMap() const override { return true; }
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void FrameTick() override;
  void CallDestroy() override;
  void ReleaseRefs() override;

 protected:
  void OnSetScaleBefore(FP scale) override { sizeFactor = scale; }

 private:
  struct Piece {  // from one wall to the next
    TSVector way, nextDirection;
    bool isBlocked = false;  // a wall ends this piece. The beam goes on along nextDirection
  };
  void BeginAtOwner();
  int64_t MaxWalls() const;  // with the hero's bonuses
  Piece FindPiece(TSVector start, TSVector way);
  std::optional<FP> LengthUpTo(const CustomTSRaycastHit& hit) const;
  LaserSegment& TakeSegment(TSVector place, Rotation rotation);
  void HideUnusedSegments();
  std::vector<Ref<LaserSegment>> segments;  // also those that the beam doesn't need now
  FP sizeFactor = 1;
};
using BulletLaser = LaserBeam;  // old name

class LaserSegment : public BulletBaseEntity {
 public:
  // A segment moves with its beam, as far as the owner walks. So its range doesn't end it.
  LaserSegment() { enableOverDistance = false; }

  bool IsInUse = true;     // part of the beam in this frame
  Weak<LaserBeam> parent;  // null: a bullet of its own
  FP length;

  virtual bool isTrihurtImmediately() const { return true; }  // false: a target is hurt only after the first interval
  virtual FP DefaultHitInterval() const { return 0.5_fpf; }   // s. Heroes hit by their attack speed

  void SetSize(FP width, FP length);  // scaleFactor multiplies the width
  void SetHidden(bool hide);
  void UpdateHurt();  // hurts the targets inside whose interval has passed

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
  void OnTouch(BaseEntity* enemy);                            // null: does nothing
  void HurtIfDue(BaseEntity& enemy);
  FP SecondsBetweenHits() const;

  std::vector<Ref<BaseEntity>> enemiesInside;
  std::map<int, FP> lastHurts;                        // by the enemy's ID: when he was hurt last, or first touched
  std::vector<std::function<void()>> waitingForView;  // calls of ShowSize()
  bool isNeeded = true;                               // by the beam, in this frame
  bool isShown = false;                               // the view is there, and has been switched on or off
};
using BulletSubLaser = LaserSegment;  // old name

// --- nothing here uses this
class BulletLineLaser : public BulletBaseEntity {};
