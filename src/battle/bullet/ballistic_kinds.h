// Moves a bullet, in the way that its row's iBallistic names, and finds the walls and targets on its way.
#pragma once

#include <optional>
#include <vector>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/level/vector2_int.h"
#include "battle/world/physics_objects.h"
#include "config/curve_group.h"

// A target, a wall or a thing that the bullet reaches in a frame.
struct BulletContact {
  Ref<BaseEntity> HitTarget;
  TSVector MoveDelta;  // the bullet's way in this frame. With CritThrough: only up to this body
};
using BulletTrigData = BulletContact;  // its name in the game

class BulletMover : public Object {
 public:
  enum Ballistic {
    eStraight,       // straight on; its collider finds the targets
    eRaycast,        // also straight on, but rays find the targets, and it can turn to a target
    eParabola,       // in an arc to a target
    eLaser = 4,      // a beam from its owner. 3 doesn't exist
    eWave,           // swings to the left and to the right as it flies
    eTracking,       // to an enemy, around the obstacles of the room. Without an enemy: like eRaycast
    eTrackTargetPos  // to the point of BulletBaseEntity::SetEndPos()
  };

  // null: there is no such curve. Then an error is logged, and the bullet ends.
  static const CurveGroup* FindCurveOrEnd(BulletBaseEntity& bullet, int curveID);
  void Init(BulletBaseEntity& bullet);
  void TickUpdate(int kind);  // a Ballistic, from the bullet's row
  void _UpdateMoveDir();
  static TSVector _GetMoveDir(FP angle) { return {Sin(angle), 0, Cos(angle)}; }
  void TickMove(FP distance);
  void SetTargetEntity(Entity* entity);

  FP _Angle;                // the heading in degrees; 0 is +z, 90 is +x
  FP _DeltaX, _DeltaY = 1;  // its sine and cosine: the heading's x and z
  FP DestY;                 // how far it climbs on each unit of its way; 0 until it turns to a target in the air
  TSVector _MoveDir;        // the direction now: (_DeltaX, DestY, _DeltaY)
  TSVector _VecMove;        // the direction of the last TickMove()
  FP _Spd;                  // the row's speed. Nothing reads it: BulletBaseEntity::MoveSpd counts
  FP CurDis;                // units that it has flown

 private:
  BulletBaseEntity* mBullet = nullptr;  // owns this
  FP computedAngle;                     // the _Angle for which _DeltaX and _DeltaY were computed
  Rotation computedRotation;            // the bullet's rotation for this angle

 public:
  FP _FrameDist() const;  // a frame's distance
  FP Dist() const { return mBullet->DistanceRange; }

  // --- arcs
  TSVector _PosStart, _PosTarget;
  FP _PosBeginToEnd = 7;             // units from the start to the target. This default is for bullets without a target
  FP _MaxHeightPara = 4;             // the curve's height is multiplied by it
  bool IsCustomDisPosToEnd = false;  // CustomDisPosToEnd replaces _PosBeginToEnd
  FP CustomDisPosToEnd;

  // --- hits
  bool HitWall = true;  // false: the bullet's row lets it fly through walls
  bool HasDestTarget() const { return TrackingDestTarget.WasSet(); }
  bool TracksByRays() const;  // an eTracking bullet has found no enemy at its start, and flies like eRaycast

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
  TSVector FindDirectionTo(TSVector target);
  void TickTrackTargetPos();

  // --- flight by rays (ray_flight.cpp)

  // What the rays have found on the bullet's way in this frame.
  struct Step {
    TSVector start, delta;            // from the bullet's place up to the first body that stops it
    std::vector<BulletContact> hits;  // the nearest first
    TSVector reflectDir;              // the direction after a bounce off a wall; zero: no bounce
    bool blocked = false;             // a wall, a box or a shield is in the way
    // The bullet flies through targets that it hits critically. So each hit decides whether it moves on.
    bool movesPerHit = false;
  };
  // After a hit, the step goes on to the next body. Or the bullet has been thrown back. Or a wall or the target has
  // stopped it.
  enum class HitResult { Continue, Reverse, Stop };
  struct Obstacle {
    BaseEntity* body = nullptr;  // null: nothing that the bullet hits
    bool blocks = false;         // true: a wall, a box or a shield; false: a target
  };
  uint32_t FilterMask() const;  // the layers that the rays can hit
  Obstacle TrigTestOne(const CustomTSRaycastHit& hit) const;
  Step TrigTest(TSVector originDelta);    // originDelta: the bullet's way in this frame if nothing stops it
  void CheckThroughWall();                // for bullets that fly through targets, and not through walls
  FP ClampToNextBody(FP distance) const;  // shortens a step, so that a fast bullet doesn't jump over a body
  void TickRaycast();
  void ForgetLeftTargets(const Step& step);
  bool ApplyHits(Step& step);
  void MoveIfPerHit(const Step& step, TSVector delta);
  HitResult OnHit(const BulletContact& hit, Step& step);
  HitResult OnHitEnemy(IAttackable& target, const BulletContact& hit, const Step& step);
  HitResult OnHitWall(TSVector delta, const Step& step);
  void TickTraceTarget();

  // --- walls and shields that turn the bullet (rebounds.cpp)
  TSVector Reflect(const CustomTSRaycastHit& wall, TSVector direction, TSVector place) const;
  HitResult OnHitShield(const BaseEntity& shield, TSVector delta, Step& step);
  void CallReachWall();  // counts a bounce. If the bullet has none left, calls its CallReachWall(), which ends it

  // --- bullets that come back (boomerang.cpp)
  void TickReturn(FP flown);
  void TraceOwner();

  // --- lasers (lasers.cpp)
  struct LaserStep {  // a straight piece of the beam
    TSVector delta, newDir;
    bool blocked = false;  // something stops the beam here. It goes on along newDir
  };
  std::optional<FP> LaserLength(const CustomTSRaycastHit& hit) const;
  LaserStep TrigTestLaser(TSVector start, TSVector segment);
  void TickLaser();

  const CurveGroup* _ParaCurve = nullptr;
  Weak<Entity> _Targ, TrackingDestTarget;
  FP _CastCurDis;                   // the length of this frame's rays
  FP WaveMax, CurWave, WaveFactor;  // eWave: the bullet is CurWave × WaveFactor beside its line, and turns at WaveMax
  bool swingsRight = false;         // eWave: now it swings to the right
  // The targets through which the bullet flies: those of the last frame, and those of this one.
  std::vector<Ref<Entity>> throughCheckList, tmpThroughCheckList;
  std::vector<Weak<Entity>> hurtTargets;  // they aren't hurt again until the bullet has left them
  std::vector<Vector2Int> path;           // eTracking: the next cells of the room
  TSVector dir;                           // eTracking: toward the next cell, or the enemy
};
using CBulletMoveMgr = BulletMover;  // its name in the game
