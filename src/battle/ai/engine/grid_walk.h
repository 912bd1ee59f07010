// Walks across a room, from cell to cell, around obstacles.
#pragma once

#include <vector>

#include "battle/ai/engine/pattern.h"
#include "battle/level/vector2_int.h"

// The base of these walks. At each cell that the monster reaches, it plans the way to its goal again: the goal may
// move.
class AIBehavior_gridWalk : public AIBehavior_move {
 public:
  using AIBehavior_move::AIBehavior_move;

 protected:
  void Initialize() override;
  void Terminate() override;
  // Walks for a frame. plan: searches a way if there is none; false: then it walks as OnNoPath() says.
  void Moving(TSVector goal, bool plan = true);
  virtual FP ReachDistance() const { return 0.8_fp; }  // on each axis; a cell that is nearer counts as reached
  virtual void OnNoPath(TSVector goal);                // sets dir if no way leads to the goal: straight at it
  std::vector<Vector2Int> FindPath(TSVector from, TSVector goal) const;  // room cells. Empty: no way, or no room
  static TSVector CellCenter(Vector2Int cell);                           // the middle of a room cell
  void WalkAlongDir();                                                   // walks along dir for a frame
  void SetDirToCell(Vector2Int from, Vector2Int to);                     // sets dir, unless both are the same

  std::vector<Vector2Int> path;  // the cells that are still to come
  TSVector nextpos;              // where the monster is heading now
  TSVector dir;                  // and the way there, of any length
};

// Walks up to the target.
class AIBehavior_nearTarget : public AIBehavior_gridWalk {
 public:
  // nearDistance: where it stops, 1.8 at least.
  AIBehavior_nearTarget(::Entity& entity, FP nearDistance, EntityTargetType type = EntityTargetType::AttackTarget);
  // The monster got stuck. This puts it half a unit before the middle of the next cell on its way. Without a way, it
  // only searches one.
  void SetBlockedState();

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;
  const FP nearDistance;
};

// Walks to a place that doesn't move.
class AIBehavior_FindPathToPosition : public AIBehavior_gridWalk {
 public:
  AIBehavior_FindPathToPosition(::Entity& entity, FP nearDistance, TSVector targetPos)
      : AIBehavior_gridWalk(entity), nearDistance(nearDistance), targetPos(targetPos) {}

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;
  FP ReachDistance() const override { return 0.9_fp; }

 private:
  const FP nearDistance;
  const TSVector targetPos;
};

// The same, but plans the way only once, at the start. No monster uses it.
class AIBehavior_givenPosition : public AIBehavior_gridWalk {
 public:
  AIBehavior_givenPosition(::Entity& entity, TSVector targetPos, FP nearDistance)
      : AIBehavior_gridWalk(entity), nearDistance(nearDistance), targetPosition(targetPos) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const FP nearDistance;
  const TSVector targetPosition;
};

// A search on any grid. Monsters use CWayFinding instead, which knows the rooms.
class AStar {
 public:
  // --- nothing here calls these

  // The shortest way, without the start and with the end. Empty: there is no way. map[x][y] is 0 where a cell is free.
  static std::vector<Vector2Int> StratAStar(const std::vector<std::vector<int>>& map, Vector2Int startPosition,
                                            Vector2Int endPosition);
};
