// Patterns that no monster of the game uses.
#pragma once

#include <vector>

#include "battle/ai/engine/grid_walk.h"
#include "battle/ai/engine/turning.h"
#include "battle/ai/patterns/chases.h"
#include "battle/ai/patterns/dashes.h"
#include "battle/ai/patterns/leaps.h"
#include "battle/ai/patterns/timed_move.h"
#include "battle/ai/patterns/wandering.h"

// --- turns

class TurnToHeading : public TurnOnce {
 public:
  TurnToHeading(::Entity& entity, FP heading) : TurnOnce(entity), heading(heading) {}  // degrees: 0 to +z, 90 to +x

 private:
  void Initialize() override { TurnTo(heading); }
  const FP heading;
};
using AIBehavior_rotateAngle = TurnToHeading;  // old name

class TurnToPlace : public TurnOnce {
 public:
  TurnToPlace(::Entity& entity, TSVector place) : TurnOnce(entity), place(place) {}

 private:
  void Initialize() override { TurnTo(place); }
  const TSVector place;
};
using AIBehavior_rotateToPosi = TurnToPlace;  // old name

// --- walks

// Starts a walk, and never ends by itself. A subclass would have to set the direction.
class WalkForEver : public MonsterPattern {
 public:
  using MonsterPattern::MonsterPattern;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP) override { return EAIBehaviorState::RUNNING; }
};
using AIBehavior_move1052 = WalkForEver;  // old name

// Walks to a place by a way that is searched only once, at the start.
class WalkToPlaceByOnePath : public WalkByCells {
 public:
  WalkToPlaceByOnePath(::Entity& entity, TSVector place, FP nearDistance)
      : WalkByCells(entity), place(place), nearDistance(nearDistance) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const TSVector place;
  const FP nearDistance;  // m from the place at which the monster stops
};
using AIBehavior_givenPosition = WalkToPlaceByOnePath;  // old name

// Runs to its target by a way that is searched only once, at the start. At the end of this way, the monster runs
// straight at its target.
class ChaseByOnePath : public WalkByCells {
 public:
  using WalkByCells::WalkByCells;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  void HeadForNextCell(const ::Entity& target);
};
using AIbehavior_move11000101 = ChaseByOnePath;  // old name

// Doesn't walk, but calls OnArrive() in its first frame. A subclass may go on after that.
class ArriveAtOnce : public MonsterPattern {
 public:
  using MonsterPattern::MonsterPattern;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual EAIBehaviorState OnArrive() { return EAIBehaviorState::SUCCESS; }

 private:
  bool hasArrived = false;  // OnArrive() was called
};
using AIBehavior_approach = ArriveAtOnce;  // old name

// Runs after its target for a time, and then strikes. While the monster is beside its target, it stands still. The
// target is chosen at the start.
class RunAfterTargetAndStrike : public MonsterPattern {
 public:
  RunAfterTargetAndStrike(::Entity& entity, FP speedFactor, FP seconds)  // speedFactor: times its own speed
      : MonsterPattern(entity), speedFactor(speedFactor), seconds(seconds) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual FP StopDistance() const { return 1.1_fp; }  // m. A target that is nearer is beside the monster
  virtual void Attack() {}                            // the strike
  virtual void RunOn();                               // for a frame
  bool strikesNow = false;                            // subclasses set this, to strike in this frame

 private:
  const FP speedFactor, seconds;
  Weak<::Entity> attackTarget;
  FP startTime;  // s, of the world
};
using AIBehavior_move_ImpactFollowed = RunAfterTargetAndStrike;  // old name

// --- flights

// Turns to its target and flies there: steeply up at first, level in the middle, and then down. A mark shows where it
// will land. At the edge of the room, the monster flies straight up or down.
class FlyToTarget : public MonsterPattern {
 public:
  // maxRange: the longest flight. speed: times the monster's own. riseAngle, fallAngle: degrees, where the flight is
  // steepest. landingEffect: an id; 0: none.
  FlyToTarget(::Entity& entity, FP maxRange, FP speed, int riseAngle, int fallAngle, FP startHeight = 0,
              int landingEffect = 0);

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  void OnEndIfAlive() override;
  FP MaxTurnSeconds() const override { return 0.5_fp; }

 private:
  bool IsInRoom(TSVector position, FP margin) const;  // margin: m from the walls. True without a room
  FP DistanceFlown() const;                           // along the ground
  void Rise();                                        // for a frame. Sets isRising to false at the highest point
  bool Fall();                                        // for a frame. Returns true when the monster has landed
  // Flies for a frame. pitch: degrees, where positive ones lead down. atEdge: the direction at the edge of the room.
  void Fly(FP pitch, TSVector atEdge);

  const FP maxRange, speed, startHeight, risingAngle, fallingAngle;
  Weak<::Entity> target;
  FP totalDistance;              // of the flight, along the ground
  TSVector startPlace;           // on the ground
  FP risingPitch;                // degrees. Negative ones lead up
  bool isRising = true;          // false: it falls
  bool hasTurned = false;        // to its target
  bool hasTakenOff = false;      // the walk has begun
  bool mayLeaveRoom = false;     // the flight would end outside of the room
  bool isAtEdge = false;         // of the room
  TSVector lastPlaceFromEdge;    // its last place that wasn't at the edge
  bool wasPutBackThere = false;  // to lastPlaceFromEdge
  ReusableEffect targetMark, landingEffect;
};
using AIBehavior_Parabola = FlyToTarget;  // old name

// Jumps to half a metre in front of its target, and strikes there as JumpAndStrike does.
class JumpShortAndStrike : public JumpAlongCurve {
 public:
  using JumpAlongCurve::JumpAlongCurve;

 protected:
  void OnEndIfAlive() override;
};
using AIBehavior_move140011_Jump = JumpShortAndStrike;  // old name

// --- shots and warnings

// Stands still for a moment as a warning. Then it fires a beam, and turns slowly to the right with the beam.
class TurnWithBeam : public MonsterRoutine {
 public:
  using MonsterRoutine::MonsterRoutine;

 private:
  Routine Run() override;
};
using AIBehavior_RoundLaser = TurnWithBeam;  // old name

// Opens or closes markers on the floor, and waits so that the players see them.
class OpenOrCloseMarkers : public ActAndWait {
 public:
  OpenOrCloseMarkers(::Entity& entity, std::vector<Ref<EffectEntity>> markers, bool open, FP seconds = 0.3_fp)
      : ActAndWait(entity, seconds), markers(std::move(markers)), open(open) {}

 protected:
  void Initialize() override;

  const std::vector<Ref<EffectEntity>> markers;

 private:
  const bool open;  // false: closes them
};
using AIBehavior_EarlyWarning = OpenOrCloseMarkers;  // old name

class OpenOrCloseMarker : public OpenOrCloseMarkers {  // a single one
 public:
  OpenOrCloseMarker(::Entity& entity, Ref<EffectEntity> marker, bool open, float seconds)
      : OpenOrCloseMarkers(entity, {std::move(marker)}, open, FP::FromFloat(seconds)) {}
};
using AIBehaviorTree_warning = OpenOrCloseMarker;  // old name, though it is no tree

// Puts three markers where the monster could strike. The first marker is at its target, or as far on the way there as
// the attack reaches. The others are at the target's distance, 20 degrees to the left and to the right.
class MarkThreePlaces : public OpenOrCloseMarkers {
 public:
  MarkThreePlaces(::Entity& entity, std::vector<Ref<EffectEntity>> markers)
      : OpenOrCloseMarkers(entity, std::move(markers), true) {}

 protected:
  void Initialize() override;
};
using AIBehavior_move130005 = MarkThreePlaces;  // old name

class MarkOnePlace : public MarkThreePlaces {  // only the first of these markers
 public:
  MarkOnePlace(::Entity& entity, Ref<EffectEntity> marker) : MarkThreePlaces(entity, {std::move(marker)}) {}
};
using AIBehavior_move110002 = MarkOnePlace;  // old name

// The game's functions for the most common patterns. Trees call the functions of MonsterTree instead.
struct AIBehaviorUtility {
  static BehaviorNode GetMove100101(Entity& entity, FP findRange) { return Make<LeapAndStrike>(entity, findRange); }
  static BehaviorNode GetMove100102(Entity& entity, int minMs, int maxMs) {
    return Make<WalkInRandomDirection>(entity, minMs, maxMs);
  }
  static BehaviorNode GetMove100106(Entity& entity, int minMs, int maxMs) {
    return Race({PauseMs(minMs, maxMs), Make<RunStraightAtTarget>(entity)});
  }
  static BehaviorNode GetMove101103(Entity& entity) { return Make<LeapToFreeCell>(entity); }
  static BehaviorNode GetMove1011(Entity& entity, int minMs = 0, int maxMs = 0) {
    return Make<ChaseForTime>(entity, minMs, maxMs);
  }
  static BehaviorNode GetMove1018(Entity& entity, int minMs, int maxMs) {
    return Race({PauseMs(minMs, maxMs), Make<ChaseUntilBesideTarget>(entity, minMs, maxMs)});
  }
  static BehaviorNode GetMove1022(Entity& entity, FastChase chase) { return Make<ChaseEverFaster>(entity, chase); }
  static BehaviorNode GetMove105105(Entity& entity, FP findRange) {
    return Make<LeapSlowlyAndStrike>(entity, findRange);
  }
  static BehaviorNode GetMove1052(Entity& entity) { return Make<WalkForEver>(entity); }
  static BehaviorNode GetMove5049(Entity& entity) { return Make<LongWalkThenSprint>(entity); }
  static BehaviorNode GetMove10510501(Entity& entity) { return Make<ShortWalkThenSprint>(entity); }
  static BehaviorNode GetAim(Entity& entity, FP seconds) { return Make<AimAtTarget>(entity, seconds); }
  static BehaviorNode GetImpact(Entity& entity, int speedPercent) { return Make<RushAhead>(entity, speedPercent); }
  static BehaviorNode GetNearTarget(Entity& entity, FP nearDistance) {
    return Make<WalkUpToTarget>(entity, nearDistance);
  }
  static BehaviorNode GetApproach(Entity& entity) { return Make<ArriveAtOnce>(entity); }
  static BehaviorNode GetRoundLaser(Entity& entity) { return Make<TurnWithBeam>(entity); }
};
