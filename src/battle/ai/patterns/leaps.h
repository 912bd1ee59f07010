// Patterns in which a monster leaves the ground. If one is cut short in the air, the monster lands at once. Then
// OnEndIfAlive() follows, in which some of them strike.
#pragma once

#include <string>

#include "battle/ai/engine/pattern.h"

// The base of the leaps along an arc. The subclass sets the way.
class AIBehavior_leap : public AIBehavior_routine {
 protected:
  AIBehavior_leap(::Entity& entity, FP g, FP alltime) : AIBehavior_routine(entity), g(g), alltime(alltime) {}
  void Initialize() override;
  bool Fly(FP passed);   // flies for a frame. passed: s since it took off. True: it has landed
  void AimAtFreeSpot();  // sets the way to a random free place, if possible within 5 cells

  FP g;                 // height of the arc, in units
  FP alltime;           // s that the flight lasts
  TSVector startpos;    // where the run began
  TSVector leapOffset;  // from startpos to where it lands
};

// Leaps onto its target, and strikes where it lands. If the target is far away, it leaps to a free place near itself. A
// mark on the floor shows the place before.
class AIBehavior_move100101 : public AIBehavior_leap {
 public:
  // findrange: a target beyond it is far away. maxjumprange: the longest leap, along each axis.
  explicit AIBehavior_move100101(::Entity& entity, FP findrange, FP maxjumprange = 8)
      : AIBehavior_leap(entity, 3, 0.8_fp),
        findrange(findrange),
        maxJumpRange(maxjumprange),
        mWarning(entity, 4000163) {}

 protected:
  Routine Run() override;
  void OnEndIfAlive() override;
  virtual void ShowWarning();  // in each frame before the leap
  void Aim();                  // sets the way

  static constexpr FP leapDelay = 0.15_fp;  // s from the start to the leap
  const FP findrange, maxJumpRange;
  TSVector disOffset;  // from where it lands to the mark: half a unit towards the target
  ReusableEffect mWarning;
};

class AIBehavior_move105105 : public AIBehavior_move100101 {  // the same leap, slower
 public:
  AIBehavior_move105105(::Entity& entity, FP findrange) : AIBehavior_move100101(entity, findrange) { alltime = 1; }

 protected:
  void Initialize() override;
};

// Leaps to a random free place nearby, and strikes there.
class AIBehavior_move101103 : public AIBehavior_leap {
 public:
  explicit AIBehavior_move101103(::Entity& entity) : AIBehavior_leap(entity, 6, 1) {}

 private:
  Routine Run() override;
};

// Turns to its target, and jumps to half a unit in front of it, but not farther than its scout range. A mark shows
// where it will land. If it comes near the edge of the room, it stops there and sinks to the ground.
class AIBehavior_FixedParabola : public AIBehavior_routine {
 public:
  // speed: units a second. The flight takes the time of a straight way to the control point above the middle of the
  // curve. bulletID: the range of this bullet sets the size of the mark.
  explicit AIBehavior_FixedParabola(::Entity& entity, FP speed, int bulletID = 1500050501);

 protected:
  Routine Run() override;
  bool CanContinue() override;       // while its target lives
  virtual void InitTotalDistance();  // sets distance
  virtual void StartParabola();      // shows the mark
  void TakeOff();                    // plans the curve
  void Fly();                        // for a frame
  Wait FlyUntilLanded();             // flies until it has landed

  const FP parabolaSpd, maxDistance;
  FP startHeight = 0;                           // units above the ground, where the curve begins
  TSVector beginPos, endPos, bezierControlPos;  // of the curve
  FP distance;                                  // of the jump, along the ground
  FP totalDuration, startTime;                  // s
  bool isCloseToBound = false;                  // it has stopped at the edge of the room
  Weak<::Entity> target;
  ReusableEffect mWarning;
};

struct JumpToTarget {
  FP speed;             // see AIBehavior_FixedParabola
  FP beyondTarget = 0;  // units. Below 0: it lands in front of its target
};
// Jumps onto its target, and strikes there. The longer the jump, the slower it plays the clip "Run".
class AIBehavior_move120023 : public AIBehavior_FixedParabola {
 public:
  AIBehavior_move120023(::Entity& entity, JumpToTarget jump)
      : AIBehavior_FixedParabola(entity, jump.speed), distanceOffset(jump.beyondTarget) {}

 protected:
  void Rotate(::Entity* target) override;
  void InitTotalDistance() override;
  void OnEndIfAlive() override;

 private:
  const FP distanceOffset;
};

// Jumps to half a unit in front of its target, with the same strike. No monster uses it.
class AIBehavior_move140011_Jump : public AIBehavior_FixedParabola {
 public:
  using AIBehavior_FixedParabola::AIBehavior_FixedParabola;

 protected:
  void OnEndIfAlive() override;
};

// The entrance of a monster that a boss splits off. The monster was hidden until now. It appears at the boss and
// tumbles away in the direction in which the boss faces.
class AIBehavior_move_DivideFrom150001 : public AIBehavior_FixedParabola {
 public:
  explicit AIBehavior_move_DivideFrom150001(::Entity& entity);

 private:
  Routine Run() override;
  void EachFrame() override;  // it spins
  void OnEndIfAlive() override;
  ReusableEffect landingEff;
  TSVector curEuler, startEuler;  // degrees. startEuler: comes back after the spin
};

// Turns to its target and flies there: steeply up at first, level in the middle, and then down. A mark shows where it
// will land. At the edge of the room it goes straight up or down. No monster uses it.
class AIBehavior_Parabola : public AIBehavior_move {
 public:
  // maxrange: the longest flight. spd: times its own speed. riseAngle, fallAngle: degrees at the steepest. effectID: of
  // the effect where it lands; 0: none.
  AIBehavior_Parabola(::Entity& entity, FP maxrange, FP spd, int riseAngle, int fallAngle, FP startheight = 0,
                      int effectID = 0);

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
  bool Falling();                                     // for a frame. True: it has landed
  // Flies for a frame. pitch: degrees, of which positive ones lead down. atEdge: the direction at the edge of the room.
  void Fly(FP pitch, TSVector atEdge);

  const FP maxRange, speed, startHeight, risingAngle, fallingAngle;
  FP startAngle;                   // the current pitch while it rises, from -risingAngle to 0
  TSVector startPos;               // on the ground
  TSVector validPos;               // its last place that wasn't at the edge of the room
  bool isRising = true;            // false: it falls
  bool isStart = false;            // the walk has begun
  bool bEnableBoundCheck = false;  // the flight would end outside of the room
  bool bIsCloseToBound = false;
  bool bFixedPos = false;  // it was put back to validPos
  ReusableEffect mWarning, landingEff;
};

// Rises, hovers for a second, and dives to a place beside its target. It is hard to hit (see MakeHardToHit) until 1.5 s
// after the run.
class AIBehavior_move_FlyAndFallAttack : public AIBehavior_routine {
 public:
  AIBehavior_move_FlyAndFallAttack(::Entity& entity, FP upSpd, FP maxheight, const char* fallAnimName)
      : AIBehavior_routine(entity), upSpeed(upSpd), maxHeight(maxheight), FallAnimName(fallAnimName) {}

 protected:
  Routine Run() override;

 private:
  void Dive();
  void RestoreLayerLater(FP delay);  // in so many seconds, or later if it is hidden then

  const FP upSpeed;                // times its own speed
  const FP maxHeight;              // units, where it hovers
  const char* const FallAnimName;  // state of the animation, shortly before the dive and during it
};
