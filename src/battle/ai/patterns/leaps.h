// Patterns in which a monster leaves the ground. If a run is cut short in the air, the monster lands at once. Many
// patterns strike where they land, in OnEndIfAlive().
#pragma once

#include <string>

#include "battle/ai/engine/pattern.h"

// The base of the leaps along an arc. The subclass sets leapOffset.
class LeapAlongArc : public MonsterRoutine {
 protected:
  struct Arc {
    FP height, seconds;
  };
  LeapAlongArc(::Entity& entity, Arc arc) : MonsterRoutine(entity), g(arc.height), alltime(arc.seconds) {}
  void Initialize() override;
  bool Fly(FP seconds);  // flies for a frame. seconds: since it took off. Returns true when it has landed
  void AimAtFreeSpot();  // sets leapOffset: to a random free place, if possible within 5 cells

  FP g;                 // height of the arc, in units
  FP alltime;           // s that the flight lasts
  TSVector startpos;    // where the run began
  TSVector leapOffset;  // from startpos to where it lands
};
using AIBehavior_leap = LeapAlongArc;  // its name in the game

// Leaps onto its target, and strikes where it lands. A mark on the floor shows the place before.
class LeapAndStrike : public LeapAlongArc {
 public:
  // findRange: if the target is farther away, the monster leaps to a free place instead. longestLeap: along each axis.
  LeapAndStrike(::Entity& entity, FP findRange, FP longestLeap = 8)
      : LeapAlongArc(entity, {.height = 3, .seconds = 0.8_fp}),
        findrange(findRange),
        maxJumpRange(longestLeap),
        mWarning(entity, strikeMarkEffect) {}

 protected:
  Routine Run() override;
  void OnEndIfAlive() override;
  virtual void ShowWarning();  // called in each frame before the leap
  void Aim();                  // sets leapOffset

  static constexpr FP leapDelay = 0.15_fp;  // s from the start to the leap
  const FP findrange, maxJumpRange;
  TSVector disOffset;  // from where it lands to the mark: half a unit towards the target
  ReusableEffect mWarning;
};
using AIBehavior_move100101 = LeapAndStrike;  // its name in the game

class LeapSlowlyAndStrike : public LeapAndStrike {  // the same leap, slower
 public:
  LeapSlowlyAndStrike(::Entity& entity, FP findRange) : LeapAndStrike(entity, findRange) { alltime = 1; }

 protected:
  void Initialize() override;
};
using AIBehavior_move105105 = LeapSlowlyAndStrike;  // its name in the game

// Leaps to a random free place nearby, and strikes there.
class LeapToFreeCell : public LeapAlongArc {
 public:
  explicit LeapToFreeCell(::Entity& entity) : LeapAlongArc(entity, {.height = 6, .seconds = 1}) {}

 private:
  Routine Run() override;
};
using AIBehavior_move101103 = LeapToFreeCell;  // its name in the game

// Turns to its target, and jumps to half a unit in front of it, but not farther than its scout range. A mark on the
// floor shows the place before. At the edge of the room, the monster stops and sinks to the ground.
class JumpAlongCurve : public MonsterRoutine {
 public:
  // speed: units a second, along a straight line from the start to the curve's control point. The flight takes the time
  // for this line. strikeBullet: the area in which this bullet hurts sets the size of the mark.
  explicit JumpAlongCurve(::Entity& entity, FP speed, int strikeBullet = 1500050501);

 protected:
  Routine Run() override;
  bool CanContinue() override;       // while its target lives
  virtual void InitTotalDistance();  // sets distance
  virtual void StartParabola();      // shows the mark
  void TakeOff();                    // plans the curve, and leaves the ground
  void Fly();                        // for a frame
  Wait FlyUntilLanded();

  const FP parabolaSpd, maxDistance;
  FP startHeight = 0;                           // units above the ground, where the curve begins
  TSVector beginPos, endPos, bezierControlPos;  // of the curve
  FP distance;                                  // of the jump, along the ground
  FP totalDuration, startTime;                  // s
  bool isCloseToBound = false;                  // it has stopped at the edge of the room, and sinks
  Weak<::Entity> target;
  ReusableEffect mWarning;
};
using AIBehavior_FixedParabola = JumpAlongCurve;  // its name in the game

struct JumpToTarget {
  FP speed;             // about units a second, see JumpAlongCurve
  FP beyondTarget = 0;  // units. Below 0: it lands in front of its target
};
// Jumps onto its target, and strikes there. The longer the jump, the slower it plays the clip "Run".
class JumpAndStrike : public JumpAlongCurve {
 public:
  JumpAndStrike(::Entity& entity, JumpToTarget jump)
      : JumpAlongCurve(entity, jump.speed), distanceOffset(jump.beyondTarget) {}

 protected:
  void Rotate(::Entity* target) override;
  void InitTotalDistance() override;
  void OnEndIfAlive() override;

 private:
  const FP distanceOffset;
};
using AIBehavior_move120023 = JumpAndStrike;  // its name in the game

// Jumps to half a unit in front of its target, with the same strike. No monster uses this.
class JumpShortAndStrike : public JumpAlongCurve {
 public:
  using JumpAlongCurve::JumpAlongCurve;

 protected:
  void OnEndIfAlive() override;
};
using AIBehavior_move140011_Jump = JumpShortAndStrike;  // its name in the game

// The entrance of a monster that a boss has split off. The monster was hidden until now. It appears at the boss, and
// tumbles away in the direction in which the boss faces.
class JumpOutOfBoss : public JumpAlongCurve {
 public:
  explicit JumpOutOfBoss(::Entity& entity);

 private:
  Routine Run() override;
  void EachFrame() override;  // spins the monster
  void OnEndIfAlive() override;
  ReusableEffect landingEff;
  TSVector curEuler, startEuler;  // degrees. startEuler: before the spin, and after it
};
using AIBehavior_move_DivideFrom150001 = JumpOutOfBoss;  // its name in the game

// Turns to its target and flies there: steeply up at first, level in the middle, and then down. A mark shows where it
// will land. At the edge of the room, the monster flies straight up or down. No monster uses this.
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
  FP maxRotateTime() const override { return 0.5_fp; }
  virtual void InitTotalDistance();

  FP totalDistance;
  Weak<::Entity> target;

 private:
  bool IsInRoom(TSVector position, FP margin) const;  // margin: units from the walls. True without a room
  void CheckBound();                                  // sets bIsCloseToBound and validPos
  void Rising();                                      // for a frame
  bool Falling();                                     // for a frame. Returns true when it has landed
  // Flies for a frame. pitch: degrees, where positive ones lead down. atEdge: the direction at the edge of the room.
  void Fly(FP pitch, TSVector atEdge);

  const FP maxRange, speed, startHeight, risingAngle, fallingAngle;
  FP startAngle;                   // degrees: the current pitch while it rises. Negative ones lead up
  TSVector startPos;               // on the ground
  TSVector validPos;               // its last place that wasn't at the edge of the room
  bool isRising = true;            // false: it falls
  bool isStart = false;            // the walk has begun
  bool bEnableBoundCheck = false;  // the flight would end outside of the room
  bool bIsCloseToBound = false;    // it is at the edge of the room
  bool bFixedPos = false;          // it was put back to validPos
  ReusableEffect mWarning, landingEff;
};
using AIBehavior_Parabola = FlyToTarget;  // its name in the game

// Rises, hovers for a second, and dives to a place beside its target. The monster is hard to hit (see MakeHardToHit)
// until 1.5 s after the run.
class RiseAndDive : public MonsterRoutine {
 public:
  // riseSpeed: times the monster's own. hoverHeight: units. diveState: of the animation.
  RiseAndDive(::Entity& entity, FP riseSpeed, FP hoverHeight, const char* diveState)
      : MonsterRoutine(entity), riseSpeed(riseSpeed), hoverHeight(hoverHeight), diveState(diveState) {}

 protected:
  Routine Run() override;

 private:
  void StartDive();
  void MakeEasyToHitLater(FP delay);  // s. If the monster is hidden then, it comes later

  const FP riseSpeed, hoverHeight;
  const char* const diveState;  // begins half a second before the dive
};
using AIBehavior_move_FlyAndFallAttack = RiseAndDive;  // its name in the game
