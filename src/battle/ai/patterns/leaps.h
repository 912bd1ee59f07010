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
  LeapAlongArc(::Entity& entity, Arc arc) : MonsterRoutine(entity), flightSeconds(arc.seconds), arcHeight(arc.height) {}
  void Initialize() override;
  bool Fly(FP seconds);  // flies for a frame. seconds: since it took off. Returns true when it has landed
  void AimAtFreeSpot();  // sets leapOffset: to a random free place, if possible within 5 cells

  FP flightSeconds;
  TSVector startPlace;  // where the run began
  TSVector leapOffset;  // from startPlace to where it lands

 private:
  const FP arcHeight;  // m
};

// Leaps onto its target, and strikes where it lands. A mark on the floor shows the place before.
class LeapAndStrike : public LeapAlongArc {
 public:
  // findRange: if the target is farther away, the monster leaps to a free place instead. longestLeap: along each axis.
  LeapAndStrike(::Entity& entity, FP findRange, FP longestLeap = 8)
      : LeapAlongArc(entity, {.height = 3, .seconds = 0.8_fp}),
        targetMark(entity, strikeMarkEffect),
        findRange(findRange),
        longestLeap(longestLeap) {}

 protected:
  Routine Run() override;
  void OnEndIfAlive() override;  // strikes
  void Aim();                    // sets leapOffset
  virtual void ShowWarning();    // called in each frame before the leap

  static constexpr FP leapDelay = 0.15_fp;  // s from the start to the leap
  ReusableEffect targetMark;

 private:
  const FP findRange, longestLeap;
  TSVector markOffset;  // from where it lands to the mark: half a metre towards the target
};
using AIBehavior_move100101 = LeapAndStrike;  // old name

class LeapSlowlyAndStrike : public LeapAndStrike {  // the same leap, slower
 public:
  LeapSlowlyAndStrike(::Entity& entity, FP findRange) : LeapAndStrike(entity, findRange) { flightSeconds = 1; }

 protected:
  void Initialize() override;
};
using AIBehavior_move105105 = LeapSlowlyAndStrike;  // old name

// Leaps to a random free place nearby, and strikes there.
class LeapToFreeCell : public LeapAlongArc {
 public:
  explicit LeapToFreeCell(::Entity& entity) : LeapAlongArc(entity, {.height = 6, .seconds = 1}) {}

 private:
  Routine Run() override;
};
using AIBehavior_move101103 = LeapToFreeCell;  // old name

// Turns to its target, and jumps to half a metre in front of it, but not farther than its scout range. A mark on the
// floor shows the place before. At the edge of the room, the monster stops and sinks to the ground.
class JumpAlongCurve : public MonsterRoutine {
 public:
  // speed: about m a second. The flight is as long as if the monster flew at this speed straight to the curve's
  // control point. markedBullet: the mark has the size of the range in this bullet's row.
  explicit JumpAlongCurve(::Entity& entity, FP speed, int markedBullet = usualMarkBullet);

 protected:
  Routine Run() override;
  bool CanContinue() override;    // while its target lives
  virtual FP JumpLength() const;  // m, along the ground
  void TakeOff();                 // plans the curve, leaves the ground, and calls OnTakeOff()
  virtual void OnTakeOff();       // shows the mark. Old name: StartParabola
  void Fly();                     // for a frame
  Wait FlyUntilLanded();

  const FP maxDistance;
  FP startHeight = 0;  // m above the ground, where the curve begins
  TSVector endPos;     // of the curve
  FP distance;         // from JumpLength()
  Weak<::Entity> target;

 private:
  const FP speed;
  TSVector startPos, controlPos;  // of the curve
  FP flightSeconds;
  FP flightStartTime;      // s, of the world
  bool isSinking = false;  // it has stopped at the edge of the room
  ReusableEffect targetMark;
};
using AIBehavior_FixedParabola = JumpAlongCurve;  // old name

struct JumpToTarget {
  FP speed;             // about m a second, see JumpAlongCurve
  FP beyondTarget = 0;  // m. Below 0: it lands in front of its target
};
// Jumps onto its target, and strikes there. The longer the jump, the slower it plays the clip "Run".
class JumpAndStrike : public JumpAlongCurve {
 public:
  JumpAndStrike(::Entity& entity, JumpToTarget jump)
      : JumpAlongCurve(entity, jump.speed), beyondTarget(jump.beyondTarget) {}

 protected:
  bool TurnTowards(::Entity* other) override;
  FP JumpLength() const override;
  void OnTakeOff() override;
  void OnEndIfAlive() override;  // strikes

 private:
  const FP beyondTarget;
};
using AIBehavior_move120023 = JumpAndStrike;  // old name

// The entrance of a monster that a boss has split off. The monster was hidden until now. It appears at the boss, and
// tumbles away in the direction in which the boss faces.
class JumpOutOfBoss : public JumpAlongCurve {
 public:
  explicit JumpOutOfBoss(::Entity& entity);

 private:
  Routine Run() override;
  void EachFrame() override;  // spins the monster
  void OnEndIfAlive() override;
  ReusableEffect landingEffect;
  TSVector facing;  // rotation in degrees, before the spin and after it
  FP spinPitch;     // degrees, during the spin
};
using AIBehavior_move_DivideFrom150001 = JumpOutOfBoss;  // old name

// Rises, hovers for a second, and dives to a place beside its target. The monster is hard to hit (see MakeHardToHit)
// until 1.5 s after the run.
class RiseAndDive : public MonsterRoutine {
 public:
  // riseSpeed: times the monster's own. hoverHeight: m. diveState: of the animation.
  RiseAndDive(::Entity& entity, FP riseSpeed, FP hoverHeight, const char* diveState)
      : MonsterRoutine(entity), riseSpeed(riseSpeed), hoverHeight(hoverHeight), diveState(diveState) {}

 protected:
  Routine Run() override;

 private:
  void StartDive();
  void MakeHardToHitForLonger();
  void MakeEasyToHitLater(FP delay);  // s. A hidden monster becomes easy to hit when it appears again

  const FP riseSpeed, hoverHeight;
  const char* const diveState;  // begins half a second before the dive
};
using AIBehavior_move_FlyAndFallAttack = RiseAndDive;  // old name
