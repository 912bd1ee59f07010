// Patterns in which a monster runs to its target: straight runs, sprints, and chases around obstacles.
#pragma once

#include <string>

#include "battle/ai/engine/grid_walk.h"

// Runs straight at its target, and never ends by itself. GetMove100106() adds a time limit.
class RunStraightAtTarget : public MonsterPattern {
 public:
  using MonsterPattern::MonsterPattern;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

  // --- nothing here overrides this
  virtual void SetHatred() {}  // called at each start, to choose another target
};
using AIBehavior_move100106 = RunStraightAtTarget;  // its name in the game

// Starts a walk, and never ends by itself. No monster uses this: a subclass would have to set the direction.
class WalkForEver : public MonsterPattern {
 public:
  using MonsterPattern::MonsterPattern;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP) override { return EAIBehaviorState::RUNNING; }
};
using AIBehavior_move1052 = WalkForEver;  // its name in the game

// Walks towards its target or away from it, at its own speed. Then it sprints the way it faces.
class WalkThenSprint : public MonsterRoutine {
 protected:
  struct Plan {
    FP sprintStart;                  // s of the run
    FP sprintEnd;                    // s of the run
    FP moveRatio;                    // the sprint's speed, times the monster's own
    FP walkStickLength;              // length of the stick during the walk. It only changes how the heading is rounded
    bool away = false;               // it walks backwards, with its face to the target
    const char* walkClip = nullptr;  // of the state "Run" during the walk. Null: the animation stays as it is
  };
  WalkThenSprint(::Entity& entity, const Plan& plan) : MonsterRoutine(entity), plan(plan) {}
  Routine Run() override;
  bool CanContinue() override;

 private:
  void SetRunClip(const char* clip, FP extraSpeed);  // of the state "Run". Does nothing without a walkClip

  const Plan plan;
  FP starttime;  // s, of the timer system
};
using AIBehavior_sprint = WalkThenSprint;  // its name in the game

struct LongWalkThenSprint : WalkThenSprint {  // walks for 1.5 s, and sprints for half a second
  explicit LongWalkThenSprint(::Entity& entity)
      : WalkThenSprint(entity, {.sprintStart = 1.5_fp, .sprintEnd = 2, .moveRatio = 5, .walkStickLength = 0.1_fp}) {}
};
using AIBehavior_move5049 = LongWalkThenSprint;  // its name in the game

struct ShortWalkThenSprint : WalkThenSprint {  // walks for half a second, and sprints for 2.5 s
  explicit ShortWalkThenSprint(::Entity& entity)
      : WalkThenSprint(
            entity, {.sprintStart = 0.5_fp, .sprintEnd = 3, .moveRatio = 2, .walkStickLength = 2, .walkClip = "Run"}) {}
};
using AIBehavior_move10510501 = ShortWalkThenSprint;  // its name in the game

// The base of the chases: follows the target around obstacles, and searches the way again at intervals.
class ChaseAroundObstacles : public WalkByCells {
 protected:
  struct CellChange {
    FP reachDistance;  // a cell counts as reached when its middle is nearer than this
    bool turnAtOnce;   // turns to the next cell in the same frame. False: a frame later
  };
  ChaseAroundObstacles(::Entity& entity, CellChange cellChange) : WalkByCells(entity), cellChange(cellChange) {}
  void StartChase(FP secondsBetweenSearches);  // searches the way, and starts the walk
  void UpdateFindPath();                       // searches the way again if it is time
  void UpdateMoveData();                       // heads for the next cell, or without a way straight for the target
  virtual void UpdateDirection();              // turns the walk towards nextpos
  FP findTime;                                 // s, of the timer system: the last search

 private:
  void Find();
  const CellChange cellChange;
  FP findDelay;  // s between two searches
};
using AIBehavior_chase = ChaseAroundObstacles;  // its name in the game

// Chases its target for a time. The time is drawn in the constructor, so it is the same in each run.
class ChaseForTime : public ChaseAroundObstacles {
 public:
  ChaseForTime(::Entity& entity, int minMs, int maxMs);  // minMs 0: for ever. maxMs 0: exactly minMs

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  FP updatetime = -1;  // s that the chase lasts; -1: for ever
  FP starttime;        // s, of the timer system
};
using AIBehavior_move1011 = ChaseForTime;  // its name in the game

// Chases its target until it is within 1.5 units.
class ChaseUntilBesideTarget : public ChaseAroundObstacles {
 public:
  // The times don't limit the chase. A time between them is drawn, but nothing reads it.
  ChaseUntilBesideTarget(::Entity& entity, int minMs, int maxMs);

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  void DrawUnusedTime() const;
  const int nMin, nMax;
};
using AIBehavior_move1018 = ChaseUntilBesideTarget;  // its name in the game

struct FastChase {
  FP stopWithin;          // units from the target
  FP restSeconds = 0;     // it stands there for so long
  FP extraClipSpeed = 0;  // added to the speed of the clip "Run", not to its own speed
};
// Chases its target faster and faster, until the target is near, with no rock or water between them. Then the monster
// stands there for a while.
class ChaseEverFaster : public ChaseAroundObstacles {
 public:
  ChaseEverFaster(::Entity& entity, FastChase chase)
      : ChaseAroundObstacles(entity, {.reachDistance = 0.5_fp, .turnAtOnce = false}), chase(chase) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  void UpdateDirection() override;

 private:
  bool IsNear() const;
  void AIMoveEnd();

  const FastChase chase;
  FP movetime;         // s of the chase so far
  FP neardelaytime;    // s left of the rest
  bool bNear = false;  // it has arrived, and rests
};
using AIBehavior_move1022 = ChaseEverFaster;  // its name in the game

// Runs to its target by a way that is searched only once, at the start. At the end of this way, the monster runs
// straight at its target. No monster uses this.
class ChaseByOnePath : public WalkByCells {
 public:
  using WalkByCells::WalkByCells;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  void UpdateDir(const ::Entity& target);  // sets dir
};
using AIbehavior_move11000101 = ChaseByOnePath;  // its name in the game

// Doesn't walk, but calls OnArrive() in its first frame. No monster uses this.
class ArriveAtOnce : public MonsterPattern {
 public:
  using MonsterPattern::MonsterPattern;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual EAIBehaviorState OnArrive() { return EAIBehaviorState::SUCCESS; }
  bool _isArrive = false;  // OnArrive() was called
};
using AIBehavior_approach = ArriveAtOnce;  // its name in the game

// Waits until a target is in scout range, also behind rocks, and then walks up to it.
class WaitForTargetAndWalkThere : public MonsterPattern {
 public:
  WaitForTargetAndWalkThere(::Entity& entity, FP distance)
      : MonsterPattern(entity), behavior_moveToTarget(Make<WalkUpToTarget>(entity, distance)) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  void AbortChildren() override { behavior_moveToTarget->Abort(); }

 private:
  const Ref<WalkUpToTarget> behavior_moveToTarget;
  bool _bActiveChasingState = false;  // it has found a target, and walks
};
using AIBehavior_move120003 = WaitForTargetAndWalkThere;  // its name in the game
