// How monsters get about: leaps onto their target, wanders, runs and chases.
#pragma once

#include <string>

#include "battle/ai/engine/grid_walk.h"

// Flies along an arc to the place that the subclass chooses. Who is interrupted in the air comes down at once, and then
// strikes if he strikes at all.
class AIBehavior_leap : public AIBehavior_move {
 protected:
  AIBehavior_leap(::Entity& entity, FP g, FP alltime) : AIBehavior_move(entity), g(g), alltime(alltime) {}
  void Initialize() override;
  void Terminate() override;
  EAIBehaviorState Fly(FP passed);  // s since it took off
  void FindFreeSpot();              // within 5 cells; without a room the way stays as it was

  FP g, alltime;  // height and time of the flight
  TSVector startpos, way;
};

// Leaps onto its target, or to a free place near itself when that is far, and strikes where it lands. A mark on the
// floor shows the place.
class AIBehavior_move100101 : public AIBehavior_leap {
 public:
  AIBehavior_move100101(::Entity& entity, FP findrange, FP maxjumprange, bool JumpInPlace)
      : AIBehavior_leap(entity, 3, 0.8_fp),
        findrange(findrange),
        maxJumpRange(maxjumprange),
        isJumpInPlace(JumpInPlace),
        mWarning(entity, 4000163) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  void LastAct() override;
  virtual void ShowWarning();
  virtual EAIBehaviorState OnFly() { return Fly(Now() - delaytime); }

  const FP findrange, maxJumpRange;  // along each axis
  const bool isJumpInPlace;
  FP delaytime;  // when it takes off
  TSVector disOffset;
  Mark mWarning;
};

class AIBehavior_move105105 : public AIBehavior_move100101 {  // slower
 public:
  AIBehavior_move105105(::Entity& entity, FP findrange) : AIBehavior_move100101(entity, findrange, 8, false) {
    alltime = 1;
  }

 protected:
  void Initialize() override;
};

// Leaps to a free place of the room.
class AIBehavior_move101103 : public AIBehavior_leap {
 public:
  AIBehavior_move101103(::Entity& entity, std::string sAnimate)
      : AIBehavior_leap(entity, 6, 1), sAnimateName(std::move(sAnimate)) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  void Strike();
  const std::string sAnimateName;
  FP starttime;  // since its start
  bool bPlaySkill = false;
};

// Wanders in one direction for a random time.
class AIBehavior_move100102 : public AIBehavior_move {
 public:
  AIBehavior_move100102(::Entity& entity, int min, int max);  // ms

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const FP Move_NextDurationTimeMin, Move_NextDurationTimeMax;
  FP endTime;
  TSVector2 direction;
};

// Runs straight at its target, for as long as whoever holds this node lets it.
class AIBehavior_move100106 : public AIBehavior_move {
 public:
  using AIBehavior_move::AIBehavior_move;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual void SetHatred() {}
};

// Runs to where its target stood.
class AIBehavior_move1034 : public AIBehavior_move {
 public:
  using AIBehavior_move::AIBehavior_move;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  FP alldis, movedis;
};

// Stands ready to run. Where to is a subclass's business.
class AIBehavior_move1052 : public AIBehavior_move {
 public:
  AIBehavior_move1052(::Entity& entity, int) : AIBehavior_move(entity) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP) override { return EAIBehaviorState::RUNNING; }
};

// Moves at its own speed first, then sprints the way it faces.
class AIBehavior_sprint : public AIBehavior_move {
 protected:
  struct Plan {
    FP backTime, durationTime;  // the sprint's start and end
    FP moveRatio;               // the sprint's speed
    FP firstLength;             // of the stick in the first phase
    bool away;                  // backs off in the first phase, its face to the target
    const char* firstClip;      // of the state "Run" in the first phase; none: the animation stays
  };
  AIBehavior_sprint(::Entity& entity, const Plan& plan) : AIBehavior_move(entity), plan(plan) {}
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual void SetHatred() {}
  virtual void OnSprintUpdate() {}
  virtual void OnBackEvent() {}

 private:
  void SetRun(const char* clip, FP extraSpeed);  // unless the plan leaves the animation alone

  const Plan plan;
  FP starttime;
  TSVector2 direction;
  bool bBack = false;
};
struct AIBehavior_move5049 : AIBehavior_sprint {
  explicit AIBehavior_move5049(::Entity& entity) : AIBehavior_sprint(entity, {1.5_fp, 2, 5, 0.1_fp, false, nullptr}) {}
};
struct AIBehavior_move1009 : AIBehavior_sprint {
  explicit AIBehavior_move1009(::Entity& entity) : AIBehavior_sprint(entity, {1, 1.7_fp, 3, 2, true, "Skill"}) {}
};
struct AIBehavior_move10510501 : AIBehavior_sprint {
  explicit AIBehavior_move10510501(::Entity& entity) : AIBehavior_sprint(entity, {0.5_fp, 3, 2, 2, false, "Run"}) {}
};

// Follows its target around what stands in the room, and looks for a new way every now and then.
class AIBehavior_chase : public AIBehavior_gridWalk {
 protected:
  AIBehavior_chase(::Entity& entity, FP reach, bool turnAtOnce)
      : AIBehavior_gridWalk(entity), reach(reach), turnAtOnce(turnAtOnce) {}
  void Start(FP delay);  // between two searches
  void UpdateFindPath();
  void UpdateMoveData();
  virtual void UpdateDirection();
  FP findTime;

 private:
  void Find();
  const FP reach;         // at which a cell counts as passed
  const bool turnAtOnce;  // to the next one; else a frame later
  FP findDelay;
};

class AIBehavior_move1011 : public AIBehavior_chase {  // for a time, or for ever
 public:
  AIBehavior_move1011(::Entity& entity, int min, int max);  // ms

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  FP updatetime = -1, starttime;
};

class AIBehavior_move1018 : public AIBehavior_chase {  // until it is there
 public:
  AIBehavior_move1018(::Entity& entity, int min, int max);

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  void DrawEnd() const;
  const int nMin, nMax;
};

class AIBehavior_move1022 : public AIBehavior_chase {  // faster and faster until it is near, then it takes aim
 public:
  AIBehavior_move1022(::Entity& entity, FP nearpos, FP timeDelayAttack, FP speedRunIncrease, bool needRotate2Target)
      : AIBehavior_chase(entity, 0.5_fp, false),
        NearPos(nearpos),
        _timeDelayAttack(timeDelayAttack),
        _speedRunIncrease(speedRunIncrease),
        _needRotate2Target(needRotate2Target) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  void UpdateDirection() override;

 private:
  bool IsNear() const;
  void AIMoveEnd();

  const FP NearPos, _timeDelayAttack, _speedRunIncrease;
  const bool _needRotate2Target;
  FP movetime, neardelaytime;
  bool bNear = false;
};
