// Patterns in which a monster runs to its target: straight runs, sprints, and chases around obstacles.
#pragma once

#include "battle/ai/engine/grid_walk.h"

// Runs straight at its target, until it has none. MonsterTree::RunStraightMs() adds a time limit.
class RunStraightAtTarget : public MonsterPattern {
 public:
  using MonsterPattern::MonsterPattern;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  bool HeadForTarget();  // false: there is no target
};
using AIBehavior_move100106 = RunStraightAtTarget;  // old name

// Walks towards its target or away from it, at its own speed. Then it sprints the way it faces.
class WalkThenSprint : public MonsterRoutine {
 protected:
  struct Plan {
    FP sprintStart;                  // s of the run
    FP sprintEnd;                    // s of the run
    FP sprintSpeed;                  // times the monster's own
    FP walkStickLength;              // length of the stick during the walk. It only changes how the heading is rounded
    bool away = false;               // it walks backwards, with its face to the target
    const char* walkClip = nullptr;  // of the state "Run" during the walk. Null: the animation stays as it is
  };
  WalkThenSprint(::Entity& entity, const Plan& plan) : MonsterRoutine(entity), plan(plan) {}
  Routine Run() override;
  bool CanContinue() override;  // until the sprint's end, or until there is no target

 private:
  FP SecondsSinceStart() const;
  void SetRunClip(const char* clip, FP extraSpeed);  // of the state "Run". Does nothing without a walkClip

  const Plan plan;
  FP startTime;  // s, of the timer system
};

struct LongWalkThenSprint : WalkThenSprint {  // walks for 1.5 s, and sprints for half a second
  explicit LongWalkThenSprint(::Entity& entity)
      : WalkThenSprint(entity, {.sprintStart = 1.5_fp, .sprintEnd = 2, .sprintSpeed = 5, .walkStickLength = 0.1_fp}) {}
};
using AIBehavior_move5049 = LongWalkThenSprint;  // old name

struct ShortWalkThenSprint : WalkThenSprint {  // walks for half a second, and sprints for 2.5 s
  explicit ShortWalkThenSprint(::Entity& entity)
      : WalkThenSprint(
            entity,
            {.sprintStart = 0.5_fp, .sprintEnd = 3, .sprintSpeed = 2, .walkStickLength = 2, .walkClip = "Run"}) {}
};
using AIBehavior_move10510501 = ShortWalkThenSprint;  // old name

// The base of the chases. The monster runs after its target from cell to cell, and searches the way again at intervals.
// Where no way leads, it runs straight at its target.
class ChaseAroundObstacles : public WalkByCells {
 protected:
  struct CellChange {
    FP reachDistance;  // m to the middle of a cell that counts as reached. 1 at least if the monster comes no nearer
    bool turnAtOnce;   // turns to the next cell in the same frame. False: a frame later
  };
  ChaseAroundObstacles(::Entity& entity, CellChange cellChange) : WalkByCells(entity), cellChange(cellChange) {}
  void StartChase(FP secondsBetweenSearches);  // in Initialize()
  void SearchWayIfDue();                       // in each frame
  void HeadForNextCell();                      // in each frame. Without a way, it heads for the target
  virtual void HeadFor(TSVector place);        // turns the walk

 private:
  void SearchWay();
  const CellChange cellChange;
  FP secondsBetweenSearches;
  FP lastSearchTime;                     // s, of the timer system
  std::optional<TSVector> lastPosition;  // at the last call of HeadForNextCell(). Empty: not called yet in this chase
};

// Chases its target for a time. The time is drawn in the constructor, so it is the same in each run.
class ChaseForTime : public ChaseAroundObstacles {
 public:
  ChaseForTime(::Entity& entity, int minMs, int maxMs);  // minMs 0: for ever. maxMs 0: exactly minMs

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  static constexpr FP forEver = -1;
  const FP duration;  // s, or forEver
  FP startTime;       // s, of the timer system
};
using AIBehavior_move1011 = ChaseForTime;  // old name

// Chases its target until it is within 1.5 m.
class ChaseUntilBesideTarget : public ChaseAroundObstacles {
 public:
  // The times don't limit the chase. A time between them is drawn, but nothing reads it.
  ChaseUntilBesideTarget(::Entity& entity, int minMs, int maxMs);

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  void DrawUnusedTime() const;
  const int minMs, maxMs;
};
using AIBehavior_move1018 = ChaseUntilBesideTarget;  // old name

struct FastChase {
  FP stopWithin;          // m from the target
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
  void HeadFor(TSVector place) override;

 private:
  bool HasArrived() const;

  const FastChase chase;
  FP chaseSeconds;         // since its start
  bool isResting = false;  // it has arrived
  FP restSecondsLeft;
};
using AIBehavior_move1022 = ChaseEverFaster;  // old name

// Waits until a target is in scout range, also behind rocks, and then walks up to it.
class WaitForTargetAndWalkThere : public MonsterPattern {
 public:
  WaitForTargetAndWalkThere(::Entity& entity, FP distance)
      : MonsterPattern(entity), walk(Make<WalkUpToTarget>(entity, distance)) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  void AbortChildren() override { walk->Abort(); }

 private:
  const Ref<WalkUpToTarget> walk;
  bool hasFoundTarget = false;
};
using AIBehavior_move120003 = WaitForTargetAndWalkThere;  // old name
