// Moves a bullet, in the way that its row's iBallistic names, and finds the walls and targets on its way.
#pragma once

#include <optional>
#include <vector>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/level/vector2_int.h"
#include "battle/world/physics_objects.h"
#include "config/curve_group.h"

class BulletMover : public Object {
 public:
  enum Ballistic {
    eStraight,       // straight on; its collider finds the targets
    eRaycast,        // also straight on, but rays find the targets, and it can turn to a target
    eParabola,       // in an arc straight ahead, as long as the way to its target
    eLaser = 4,      // a beam from its owner. 3 doesn't exist
    eWave,           // swings to the left and to the right as it flies
    eTracking,       // to an enemy, around the obstacles of the room. Without an enemy: like eRaycast
    eTrackTargetPos  // to the point of BulletBaseEntity::SetEndPos()
  };

  void Init(BulletBaseEntity& bullet);  // also after other code has turned the bullet: takes over its new heading
  void TickUpdate(int kind);            // a Ballistic, from the bullet's row

  // --- its heading
  FP heading;                 // degrees; 0 is +z, 90 is +x
  FP headingX, headingZ = 1;  // the same as a direction of the length 1, after ApplyHeading()
  void ApplyHeading();        // turns the bullet there
  static TSVector DirectionOf(FP heading) { return {Sin(heading), 0, Cos(heading)}; }

  // --- its way
  FP flown;               // m
  FP StepLength() const;  // m in a logic frame
  void MakeStep();        // straight on

  // --- for some of the kinds
  void SetTargetEntity(Entity* entity);  // eParabola: makes its arc as long as the way there, but doesn't turn it
  bool IsCustomDisPosToEnd = false;      // eParabola: its arc is CustomDisPosToEnd long, whatever its target is
  FP CustomDisPosToEnd;
  void FlyTo(TSVector end);                             // eTrackTargetPos
  std::optional<TSVector> endPoint;                     // there. None: it waits for FlyTo()
  bool HasDestTarget() const { return prey.WasSet(); }  // eTracking: it had an enemy at its start
  bool TracksByRays() const;                            // eTracking: it had none, and flies like eRaycast
  enum class WayOut { None, FromOwner, FromWall };      // the way after which it turns back
  void TurnBackAfter(FP distance, WayOut way);          // eRaycast: then it flies to its owner (boomerang.cpp)

  uint32_t RayLayers() const;  // what the rays of a bullet or a laser can hit

  // null: there is no such curve. Then an error is logged, and the bullet ends.
  static const CurveGroup* FindCurveOrEnd(BulletBaseEntity& bullet, int curveID);

 private:
  void TickStraight();
  void TickPara();
  void TickWave();
  void TickTracking();
  TSVector FindDirectionTo(TSVector target);
  void TickTrackTargetPos();
  void TickLaser();

  // --- flight by rays (ray_flight.cpp)

  struct Contact {  // a target, a wall or a thing on the bullet's way. Old name: BulletTrigData
    Ref<BaseEntity> body;
    TSVector way;  // up to this body; only set with CritThrough
  };
  // The bullet's way in this frame, and what its rays have found there.
  struct Step {
    TSVector start, way;            // up to the first body that stops it
    std::vector<Contact> contacts;  // the nearest first
    TSVector reflectDir;            // the direction after a bounce off a wall; zero: no bounce
    bool blocked = false;           // a wall, a box or a shield is in the way
    // The bullet flies through targets that it hits critically. So each hit decides whether it moves on.
    bool movesPerHit = false;
  };
  enum class HitResult { FliesOn, IsThrownBack, IsStopped };
  struct Obstacle {
    BaseEntity* body = nullptr;  // null: nothing that the bullet hits
    bool blocks = false;         // true: a wall, a box or a shield; false: a target
  };
  struct BodyAhead {
    BaseEntity* body;
    FP distance;
  };
  void TickRaycast();
  Step CastRays(TSVector wholeWay);
  void TouchAll(Step& step, const std::vector<BodyAhead>& bodies, TSVector direction);  // bodies: the farthest first
  void TouchUntilStopped(Step& step, const std::vector<BodyAhead>& bodies, TSVector direction);
  Obstacle ObstacleAt(const CustomTSRaycastHit& hit) const;
  void NoticeLeftTargets();
  void ForgetLeftTargets(const Step& step);
  bool ApplyHits(Step& step, FP wholeLength);  // wholeLength: of the step if nothing stops the bullet
  void MoveIfPerHit(const Step& step, TSVector way);
  HitResult OnHit(const Contact& contact, Step& step);
  HitResult OnHitEnemy(IAttackable& target, const Contact& contact, const Step& step);
  HitResult OnHitWall(const Contact& wall, const Step& step);
  void TickTraceTarget();
  FP ClampToNextBody(TSVector direction, FP distance) const;  // so that a fast bullet doesn't jump over a body

  // --- walls and shields that turn the bullet (rebounds.cpp)
  TSVector Reflect(const CustomTSRaycastHit& wall, TSVector direction, TSVector place) const;
  HitResult OnHitShield(const BaseEntity& shield, TSVector way, Step& step);
  void BounceOrEnd();  // at a wall

  void TickReturn(FP step);  // boomerang.cpp

  BulletBaseEntity* mBullet = nullptr;  // owns this

  bool hitsWalls = true;  // false: the bullet's row lets it fly through walls

  // --- the heading
  FP computedHeading;         // the heading for which headingX and headingZ were computed
  Rotation computedRotation;  // the bullet's rotation for it
  FP climb;                   // how far it climbs on each metre of its way; 0 until it turns to a target in the air

  // --- eParabola
  const CurveGroup* arcCurve = nullptr;  // its height in the course of the arc
  TSVector arcStart;                     // on the ground
  FP arcLength = 7;                      // m from there to the target. 7: it has no target
  bool hasArcTarget = false;

  // --- eWave. The bullet is aside * waveFactor beside its line, and turns when `aside` reaches waveWidth
  FP aside, waveWidth, waveFactor;
  bool swingsRight = false;

  // --- eTracking
  Weak<Entity> prey;             // the enemy whom it hunts
  std::vector<Vector2Int> path;  // to the enemy: the next cells of the room
  TSVector preyDirection;        // toward the next cell, or the enemy

  // --- eTrackTargetPos
  TSVector endDirection;  // from the place where FlyTo() was called

  // --- eRaycast
  FP traceDelay;           // s before it looks for its target; 0: it has targets from the start, or none
  bool hasTraced = false;  // it has looked
  std::vector<Ref<Entity>> targetsInside;      // those through which it flies
  std::vector<Ref<Entity>> nextTargetsInside;  // the same, as found in this frame
  std::vector<Weak<Entity>> hurtTargets;       // they aren't hurt again until the bullet has left them
  WayOut wayOut = WayOut::None;
  FP wayOutLeft;  // m until it turns back
};
using CBulletMoveMgr = BulletMover;  // old name
