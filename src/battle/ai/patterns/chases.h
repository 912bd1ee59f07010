// Ways to a target: runs, sprints and chases.
#pragma once

#include <string>

#include "battle/ai/engine/grid_walk.h"

// Runs straight at its target, for as long as whoever holds this node lets it.
class AIBehavior_move100106 : public AIBehavior_move {
 public:
  using AIBehavior_move::AIBehavior_move;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual void SetHatred() {}
};

// Stands ready to run. Where to is a subclass's business.
class AIBehavior_move1052 : public AIBehavior_move {
 public:
  using AIBehavior_move::AIBehavior_move;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP) override { return EAIBehaviorState::RUNNING; }
};

// Moves at its own speed first, then sprints the way it faces.
class AIBehavior_sprint : public AIBehavior_told {
 protected:
  struct Plan {
    FP backTime, durationTime;        // the sprint's start and end
    FP moveRatio;                     // the sprint's speed
    FP firstLength;                   // of the stick in the first phase
    bool away = false;                // backs off in the first phase, its face to the target
    const char* firstClip = nullptr;  // of the state "Run" in the first phase; none: the animation stays
  };
  AIBehavior_sprint(::Entity& entity, const Plan& plan) : AIBehavior_told(entity), plan(plan) {}
  Routine Run() override;
  bool GoesOn() override;

 private:
  void SetRun(const char* clip, FP extraSpeed);  // unless the plan leaves the animation alone

  const Plan plan;
  FP starttime;
};
struct AIBehavior_move5049 : AIBehavior_sprint {
  explicit AIBehavior_move5049(::Entity& entity)
      : AIBehavior_sprint(entity, {.backTime = 1.5_fp, .durationTime = 2, .moveRatio = 5, .firstLength = 0.1_fp}) {}
};
struct AIBehavior_move10510501 : AIBehavior_sprint {
  explicit AIBehavior_move10510501(::Entity& entity)
      : AIBehavior_sprint(
            entity, {.backTime = 0.5_fp, .durationTime = 3, .moveRatio = 2, .firstLength = 2, .firstClip = "Run"}) {}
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
  AIBehavior_move1011(::Entity& entity, int min, int max);  // ms; min 0: for ever, max 0: as min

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

class AIBehavior_move1022 : public AIBehavior_chase {  // faster and faster until it is near, then it stands there
 public:
  // timeDelayAttack: s that it stands. speedRunIncrease: of the clip "Run".
  AIBehavior_move1022(::Entity& entity, FP nearpos, FP timeDelayAttack = 0, FP speedRunIncrease = 0)
      : AIBehavior_chase(entity, 0.5_fp, false),
        NearPos(nearpos),
        _timeDelayAttack(timeDelayAttack),
        _speedRunIncrease(speedRunIncrease) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  void UpdateDirection() override;

 private:
  bool IsNear() const;
  void AIMoveEnd();

  const FP NearPos, _timeDelayAttack, _speedRunIncrease;
  FP movetime, neardelaytime;
  bool bNear = false;
};

// Plans its way once. Where that ends it runs straight at its target.
class AIbehavior_move11000101 : public AIBehavior_gridWalk {
 public:
  using AIBehavior_gridWalk::AIBehavior_gridWalk;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  void Turn(const ::Entity& target);
};

// For those who do something on arrival; it does not walk itself.
class AIBehavior_approach : public AIBehavior_move {
 public:
  using AIBehavior_move::AIBehavior_move;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual EAIBehaviorState OnArrive() { return EAIBehaviorState::SUCCESS; }
  bool _isArrive = false;
};

// Waits until somebody is in sight, and walks up to him.
class AIBehavior_move120003 : public AIBehavior_move {
 public:
  AIBehavior_move120003(::Entity& entity, FP distance)
      : AIBehavior_move(entity), behavior_moveToTarget(Make<AIBehavior_nearTarget>(entity, distance)) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  void AbortChildren() override { behavior_moveToTarget->Abort(); }

 private:
  const Ref<AIBehavior_nearTarget> behavior_moveToTarget;
  bool _bActiveChasingState = false;
};
