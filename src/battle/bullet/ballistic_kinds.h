// How a bullet flies: its ballistic kind, its steps against walls and targets, and the segments of a laser.
#pragma once

#include <vector>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/level/vector2_int.h"
#include "battle/world/physics_objects.h"
#include "config/curve_group.h"

// A body that a step reaches, and the step up to it.
struct BulletTrigData {
  Ref<BaseEntity> HitTarget;
  TSVector MoveDelta;
};

class CBulletMoveMgr : public Object {
 public:
  enum Ballistic { eStraight, eRaycast, eParabola, eLaser = 4, eWave, eTracking, eTrackTargetPos };

  static const CurveGroup* CurveOf(BulletBaseEntity& bullet, int curveID);  // none: reported, and the bullet ends
  void Init(BulletBaseEntity& bullet);
  void TickUpdate(int kind);
  void _UpdateMoveDir();
  static TSVector _GetMoveDir(FP angle) { return {Sin(angle), 0, Cos(angle)}; }
  void TickMove(FP distance);
  void SetTargetEntity(Entity* entity);

  FP _DeltaX, _DeltaY = 1;  // the heading: sine and cosine of the angle
  FP _Angle;
  FP DestY;  // of the heading, towards what flies
  TSVector _MoveDir, _VecMove;
  bool BMoveable = true;
  FP _Spd, CurDis;

 private:
  BulletBaseEntity* mBullet = nullptr;  // owns this
  FP headingOf;                         // the angle of _DeltaX and _DeltaY, and how the bullet was turned for it
  Rotation facing;

 public:
  FP _FrameDist() const;  // a frame's distance
  FP Dist() const { return mBullet->DistanceRange; }

  // --- parabolas
  TSVector _PosStart, _PosTarget;
  FP _PosStartY, _PosBeginToEnd = 7, _MaxHeightPara = 4, CustomDisPosToEnd;
  bool IsCustomDisPosToEnd = false;

  // --- hits
  bool HitWall = true;
  bool HasDestTarget() const { return TrackingDestTarget.Present(); }
  bool HuntsByRays() const;  // it found nobody to hunt, and flies like a ray

  // --- bullets that come back (boomerang.cpp)
  bool IsRebounding = false, IsWaitingReturn = false;
  FP ReturnLeftDist, LeftReboundDist;

  // --- bullets that seek
  FP TraceDelay;
  bool TraceInited = false;

  // --- lasers (lasers.cpp)
  int ReachWallTimes = 0;
  TSVector PosOrigin, RotOrigin;
  void ResetLaser();

 private:
  void TickStraight();
  void TickPara();
  void TickWave();
  void TickTracking();
  void TickTrackTargetPos();

  // --- flight by rays (ray_flight.cpp)

  // What a step comes to.
  struct Step {
    TSVector start, delta;             // from where, and as far as it goes
    std::vector<BulletTrigData> hits;  // the nearest first
    TSVector reflectDir;               // zero: it does not bounce
    bool crosses = false;              // from target to target within the frame
    bool blocked = false;
  };
  enum class Course { On, Turns, Ends };
  struct Touch {
    BaseEntity* body = nullptr;  // none: the step goes on
    bool blocks = false;
  };
  uint32_t FilterMask() const;
  Touch TrigTestOne(const CustomTSRaycastHit& hit) const;
  Step TrigTest(TSVector originDelta);
  void CheckThroughWall();
  FP UpToNext(FP distance) const;  // a fast body steps over nobody whom it would touch
  void TickRaycast();
  bool CastHits(Step& step);
  void CrossTo(const Step& step, TSVector delta);
  Course Meet(const BulletTrigData& hit, Step& step);
  Course MeetEnemy(IAttackable& target, const BulletTrigData& hit, const Step& step);
  Course MeetWall(TSVector delta, const Step& step);
  void TickTraceTarget();

  // --- what turns it back (rebounds.cpp)
  TSVector Reflect(const CustomTSRaycastHit& wall, TSVector way, TSVector at) const;
  Course MeetShield(const BaseEntity& shield, TSVector delta, Step& step);
  void CallReachWall();

  // --- bullets that come back (boomerang.cpp)
  void TickReturn(FP flown);
  void TraceOwner();

  // --- lasers (lasers.cpp)
  struct LaserStep {
    TSVector delta, newDir;
    bool blocked = false;
  };
  FP LaserLength(const CustomTSRaycastHit& hit) const;  // below 0: it goes on
  LaserStep TrigTestLaser(TSVector start, TSVector segment);
  void TickLaser();

  const CurveGroup* _ParaCurve = nullptr;
  Weak<Entity> _Targ, TrackingDestTarget;
  FP _CastCurDis, WaveMax, CurWave, WaveFactor;
  bool waveGrows = false;
  std::vector<Ref<Entity>> throughCheckList, tmpThroughCheckList;
  std::vector<Weak<Entity>> hurtInside;  // whom it has hurt and not yet left
  std::vector<Vector2Int> path;
  TSVector dir;
};
