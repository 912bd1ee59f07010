// Who leaves the ground. Whoever is interrupted in the air comes down at once, and strikes if he strikes at all.
#pragma once

#include <string>

#include "battle/ai/engine/pattern.h"

// Flies along an arc to the place that the subclass chooses.
class AIBehavior_leap : public AIBehavior_told {
 protected:
  AIBehavior_leap(::Entity& entity, FP g, FP alltime) : AIBehavior_told(entity), g(g), alltime(alltime) {}
  void Initialize() override;
  bool Fly(FP passed);  // s since it took off. Whether it has landed
  void FindFreeSpot();  // within 5 cells; without a room the way stays as it was

  FP g, alltime;  // height and time of the flight
  TSVector startpos, way;
};

// Leaps onto its target, or to a free place near itself when that is far, and strikes where it lands. A mark on the
// floor shows the place.
class AIBehavior_move100101 : public AIBehavior_leap {
 public:
  explicit AIBehavior_move100101(::Entity& entity, FP findrange, FP maxjumprange = 8)
      : AIBehavior_leap(entity, 3, 0.8_fp),
        findrange(findrange),
        maxJumpRange(maxjumprange),
        mWarning(entity, 4000163) {}

 protected:
  Routine Run() override;
  void LastAct() override;
  virtual void ShowWarning();
  void Aim();

  static constexpr FP untilLeap = 0.15_fp;  // s, in which the mark is shown
  const FP findrange, maxJumpRange;         // along each axis
  TSVector disOffset;
  Mark mWarning;
};

class AIBehavior_move105105 : public AIBehavior_move100101 {  // slower
 public:
  AIBehavior_move105105(::Entity& entity, FP findrange) : AIBehavior_move100101(entity, findrange) { alltime = 1; }

 protected:
  void Initialize() override;
};

// Leaps to a free place of the room.
class AIBehavior_move101103 : public AIBehavior_leap {
 public:
  explicit AIBehavior_move101103(::Entity& entity) : AIBehavior_leap(entity, 6, 1) {}

 private:
  Routine Run() override;
};

// Turns to its target and jumps half a unit short of it, or as far as it can see. A mark shows where it will land. Near
// the edge of the room it sinks down where it is.
class AIBehavior_FixedParabola : public AIBehavior_told {
 public:
  // speed: units a second. bulletID: the mark is as wide as this bullet's range.
  explicit AIBehavior_FixedParabola(::Entity& entity, FP speed, int bulletID = 1500050501);

 protected:
  Routine Run() override;
  bool GoesOn() override;            // while its target lives
  virtual void InitTotalDistance();  // sets distance
  virtual void StartParabola();
  void TakeOff();
  void Fly();
  Wait Landed();  // flies on until then

  const FP parabolaSpd, maxDistance;
  FP startHeight = 0;  // where the curve begins, above the ground
  TSVector beginPos, endPos, bezierControlPos;
  FP distance, totalDuration, startTime;
  bool isCloseToBound = false;
  Weak<::Entity> target;
  Mark mWarning;
};

// Strikes where it lands. Its run lasts as long as the jump.
class AIBehavior_move120023 : public AIBehavior_FixedParabola {
 public:
  explicit AIBehavior_move120023(::Entity& entity, FP speed, FP beyondTarget = 0)  // below 0: lands short of it
      : AIBehavior_FixedParabola(entity, speed), distanceOffset(beyondTarget) {}

 protected:
  void Rotate(::Entity* target) override;
  void InitTotalDistance() override;
  void LastAct() override;

 private:
  const FP distanceOffset;
};

class AIBehavior_move140011_Jump : public AIBehavior_FixedParabola {  // the same strike after a plain jump
 public:
  using AIBehavior_FixedParabola::AIBehavior_FixedParabola;

 protected:
  void LastAct() override;
};

// The entrance of a monster that a boss splits off: it appears, and tumbles out of him the way he faces.
class AIBehavior_move_DivideFrom150001 : public AIBehavior_FixedParabola {
 public:
  explicit AIBehavior_move_DivideFrom150001(::Entity& entity);

 private:
  Routine Run() override;
  void EachFrame() override;  // it spins
  void LastAct() override;
  Mark landingEff;
  TSVector curEuler, startEuler;  // degrees
};

// Turns to its target and flies there by its own speed: steeply at first, level in the middle, and down again. A mark
// shows where that leads. At the edge of the room it goes straight up and down.
class AIBehavior_Parabola : public AIBehavior_move {
 public:
  // spd: times its own. riseAngle, fallAngle: degrees at the steepest. effectID: shown where it has landed; 0: none.
  AIBehavior_Parabola(::Entity& entity, FP maxrange, FP spd, int riseAngle, int fallAngle, FP startheight = 0,
                      int effectID = 0);

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  void LastAct() override;
  FP maxRotateTime() const override { return 0.5_fp; }
  virtual void InitTotalDistance();

  FP totalDistance;
  Weak<::Entity> target;

 private:
  bool IsInRoom(TSVector position, FP margin) const;
  void CheckBound();
  void Rising();
  bool Falling();                       // whether it has landed
  void Fly(FP pitch, TSVector atEdge);  // degrees, positive ones lead down

  const FP maxRange, speed, startHeight, risingAngle, fallingAngle;
  FP startAngle;
  TSVector startPos, validPos;  // validPos: the last one away from the edge
  bool isRising = true, isStart = false, bEnableBoundCheck = false, bIsCloseToBound = false, bFixedPos = false;
  Mark mWarning, landingEff;
};

// Rises, hovers, and dives to a point beside its target. Nothing hits it until a moment after it has landed.
class AIBehavior_move_FlyAndFallAttack : public AIBehavior_told {
 public:
  AIBehavior_move_FlyAndFallAttack(::Entity& entity, FP upSpd, FP maxheight, const char* fallAnimName)
      : AIBehavior_told(entity), upSpeed(upSpd), maxHeight(maxheight), FallAnimName(fallAnimName) {}

 protected:
  Routine Run() override;

 private:
  void Dive();
  void BeHitAgain(FP delay);  // but not while it is unseen in its next dash

  const FP upSpeed, maxHeight;     // upSpeed: times its own
  const char* const FallAnimName;  // the state before and during the dive
};
