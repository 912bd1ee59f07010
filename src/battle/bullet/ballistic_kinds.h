// Moves a bullet, in the way that its row's iBallistic names, and finds the walls and targets on its way.
#pragma once

#include <vector>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/level/vector2_int.h"
#include "battle/world/physics_objects.h"
#include "config/curve_group.h"

// A body on the way of a step.
struct BulletTrigData {
  Ref<BaseEntity> HitTarget;
  TSVector MoveDelta;  // the way up to the body, or without CritThrough the whole way of this step
};

class CBulletMoveMgr : public Object {
 public:
  enum Ballistic {
    eStraight,       // straight on; its collider finds the targets
    eRaycast,        // also straight on, but rays find the targets, and it can turn to a target
    eParabola,       // over the ground to a target
    eLaser = 4,      // a beam from its owner
    eWave,           // weaves around its line
    eTracking,       // takes the room's ways to an enemy
    eTrackTargetPos  // to the point of BulletBaseEntity::SetEndPos()
  };

  // null: there is no such curve. Then an error is logged, and the bullet ends.
  static const CurveGroup* FindCurveOrEnd(BulletBaseEntity& bullet, int curveID);
  void Init(BulletBaseEntity& bullet);
  void TickUpdate(int kind);
  void _UpdateMoveDir();
  static TSVector _GetMoveDir(FP angle) { return {Sin(angle), 0, Cos(angle)}; }
  void TickMove(FP distance);
  void SetTargetEntity(Entity* entity);

  FP _Angle;                // the heading in degrees; 0 is +z, 90 is +x
  FP _DeltaX, _DeltaY = 1;  // its sine and cosine: the heading's x and z
  FP DestY;                 // the heading's y × a frame's distance, if the target is in the air
  TSVector _MoveDir, _VecMove;
  bool BMoveable = true;
  FP _Spd;    // the row's speed. Nothing reads it: BulletBaseEntity::MoveSpd counts
  FP CurDis;  // flown so far

 private:
  BulletBaseEntity* mBullet = nullptr;  // owns this
  FP computedAngle;                     // the _Angle for which _DeltaX and _DeltaY were computed
  Rotation computedRotation;            // the bullet's rotation for this angle

 public:
  FP _FrameDist() const;  // a frame's distance
  FP Dist() const { return mBullet->DistanceRange; }

  // --- parabolas
  TSVector _PosStart, _PosTarget;
  FP _PosStartY;          // nothing reads it
  FP _PosBeginToEnd = 7;  // the way to the target
  FP _MaxHeightPara = 4;  // the curve's height is multiplied by it
  FP CustomDisPosToEnd;   // replaces _PosBeginToEnd
  bool IsCustomDisPosToEnd = false;

  // --- hits
  bool HitWall = true;  // walls stop the bullet
  bool HasDestTarget() const { return TrackingDestTarget.WasSet(); }
  bool TracksByRays() const;  // eTracking found no enemy at the start, and flies like eRaycast

  // --- bullets that come back (boomerang.cpp)
  bool IsWaitingReturn = false;  // it still flies away from its owner
  FP ReturnLeftDist;             // the way until it turns back
  bool IsRebounding = false;     // it has bounced off a wall
  FP LeftReboundDist;            // the way from the wall until it turns back

  // --- bullets that turn to a target
  FP TraceDelay;             // s before a bullet looks for its target; 0: it has targets from the start, or none
  bool TraceInited = false;  // it has looked

  // --- lasers (lasers.cpp)
  int ReachWallTimes = 0;         // walls that the beam has met in this frame
  TSVector PosOrigin, RotOrigin;  // where the beam begins, and its direction there
  void ResetLaser();              // puts the beam back to its owner

 private:
  void TickStraight();
  void TickPara();
  void TickWave();
  void TickTracking();
  void TickTrackTargetPos();

  // --- flight by rays (ray_flight.cpp)

  // The result of a frame's rays.
  struct Step {
    TSVector start, delta;             // the way up to the first body that stops the bullet
    std::vector<BulletTrigData> hits;  // the nearest first
    TSVector reflectDir;               // the direction after a bounce off a wall; zero: no bounce
    bool movesPerHit = false;          // critical hits decide how far it flies, so it moves on with each hit
    bool blocked = false;              // a wall is in the way
  };
  // After a hit: the step goes on to the next body, the bullet has been turned round, or the step ends at a wall or
  // with the bullet.
  enum class HitResult { Continue, Reverse, Stop };
  struct Obstacle {
    BaseEntity* body = nullptr;  // null: nothing that the bullet hits
    bool blocks = false;         // a wall, and not a target
  };
  uint32_t FilterMask() const;
  Obstacle TrigTestOne(const CustomTSRaycastHit& hit) const;
  Step TrigTest(TSVector originDelta);
  void CheckThroughWall();                // for bullets that fly through targets
  FP ClampToNextBody(FP distance) const;  // shortens a step, so that a fast bullet doesn't jump over a body
  void TickRaycast();
  bool ApplyHits(Step& step);
  void MoveIfPerHit(const Step& step, TSVector delta);  // moves the bullet if the step crosses targets
  HitResult OnHit(const BulletTrigData& hit, Step& step);
  HitResult OnHitEnemy(IAttackable& target, const BulletTrigData& hit, const Step& step);
  HitResult OnHitWall(TSVector delta, const Step& step);
  void TickTraceTarget();

  // --- walls and shields that turn the bullet (rebounds.cpp)
  TSVector Reflect(const CustomTSRaycastHit& wall, TSVector way, TSVector at) const;
  HitResult OnHitShield(const BaseEntity& shield, TSVector delta, Step& step);
  void CallReachWall();  // counts a bounce, or ends the bullet if it has none left

  // --- bullets that come back (boomerang.cpp)
  void TickReturn(FP flown);
  void TraceOwner();

  // --- lasers (lasers.cpp)
  struct LaserStep {  // a straight piece of the beam
    TSVector delta, newDir;
    bool blocked = false;  // something stops the beam here. It goes on along newDir
  };
  FP LaserLength(const CustomTSRaycastHit& hit) const;  // the beam's length if this body stops it, or -1
  LaserStep TrigTestLaser(TSVector start, TSVector segment);
  void TickLaser();

  const CurveGroup* _ParaCurve = nullptr;
  Weak<Entity> _Targ, TrackingDestTarget;
  FP _CastCurDis;                   // the length of this frame's rays
  FP WaveMax, CurWave, WaveFactor;  // eWave: CurWave × WaveFactor is the way to the side; it turns at WaveMax
  bool swingsRight = false;         // it swings to the right
  std::vector<Ref<Entity>> throughCheckList, tmpThroughCheckList;  // inside these targets: until now, and in this frame
  std::vector<Weak<Entity>> hurtTargets;                           // hurt, and not left yet: they aren't hurt again
  std::vector<Vector2Int> path;                                    // eTracking: the next cells of the room's grid
  TSVector dir;                                                    // eTracking: where to
};
