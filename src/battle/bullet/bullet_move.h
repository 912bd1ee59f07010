// How a bullet flies: its ballistic kind, its steps against walls and targets, and the segments of a laser.
#pragma once

#include <vector>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/level/curve_group.h"
#include "battle/level/vector2_int.h"
#include "battle/world/physics_objects.h"

// A body that a step reaches, and the step up to it.
struct BulletTrigData {
  Ref<BaseEntity> HitTarget;
  TSVector MoveDelta;
};

class CBulletMoveMgr : public Object {
 public:
  enum class WaveState { Decrease, Increase };

  void Init(BulletBaseEntity& bullet);
  void TickUpdate(int kind);
  void _UpdateMoveDir();
  void TickMove(FP distance);
  void SetTargetEntity(Entity* entity, bool flag);
  void SetTargetEnt(Entity& target);

  FP _DeltaX, _DeltaY;  // the heading: sine and cosine of the angle
  FP _Angle;
  FP DestY;  // of the heading, towards what flies
  TSVector _MoveDir, _VecMove;
  bool _BRotFly = true, BMoveable = true, MoveByDir = true;
  FP _Spd, CurDis, _CastCurDis;
  FP _FrameDist() const;  // a frame's distance
  FP Dist() const { return mBullet->DistanceRange; }

  // --- parabolas
  TSVector _PosStart, _PosTarget, _ParaPos;
  FP _PosStartY, _PosBeginToEnd = 7, _MaxHeightPara = 4, CustomDisPosToEnd;
  bool IsCustomDisPosToEnd = false;
  Weak<Entity> _Targ;

  // --- hits
  bool HitWall = true, ReachWall = false;
  bool StopCast = false;  // no more hits in this frame
  bool LockTransformOnRaycast = false;

  // --- bullets that come back
  bool IsRebounding = false, IsWaitingReturn = false;
  FP ReturnLeftDist, LeftReboundDist;

  // --- bullets that seek
  FP TraceDelay;
  bool TraceInited = false;

  // --- lasers
  bool LaserInited = false;
  int ReachWallTimes = 0;
  TSVector PosOrigin, RotOrigin;
  void ResetLaser();

  // The step that the bullet makes of the one it wants, whom it meets on it, and where it bounces to.
  TSVector TrigTest(BulletBaseEntity& self, TSVector position, TSVector originDelta,
                    std::vector<BulletTrigData>& hitEntList, TSVector& reflectDir);
  TSVector TrigTestLaser(BulletBaseEntity& self, TSVector start, TSVector segment, Ref<BaseEntity>& hitEntNear,
                         TSVector& newDir);
  void CheckThroughWall();

 private:
  TSVector TrigTestOne(const CustomTSRaycastHit& hit, BulletBaseEntity& self, TSVector position, TSVector step,
                       TSVector dir, Ref<BaseEntity>& accepted);
  TSVector TrigTestLaserOne(const CustomTSRaycastHit& hit, BulletBaseEntity& self, TSVector position, TSVector step,
                            TSVector dir, Ref<BaseEntity>& accepted);
  int FilterMask(int mask) const;
  bool CheckReflectInRoom(TSVector position, TSVector direction) const;
  void TickRaycast();
  void TickTraceTarget();
  void CallReachWall();
  void TickLaser();
  void TickParabola();
  void TickTracking();
  void TickWave();
  void TickPath();

  BulletBaseEntity* mBullet = nullptr;  // owns this
  const CurveGroup* _ParaCurve = nullptr;
  WaveState mWaveState = WaveState::Decrease;
  FP WaveMax, CurWave, WaveFactor;
  std::vector<Ref<Entity>> throughCheckList, tmpThroughCheckList;
  Weak<Entity> TrackingDestTarget;
  std::vector<Vector2Int> path;
  TSVector nextpos, dir;
};
