// Walks across a room, from cell to cell around what stands in it.
#pragma once

#include <vector>

#include "battle/ai/engine/pattern.h"
#include "battle/level/vector2_int.h"

// Heads for the next cell of its way. Each cell that it reaches makes it plan anew, so that it follows a goal that
// moves.
class AIBehavior_gridWalk : public AIBehavior_move {
 public:
  using AIBehavior_move::AIBehavior_move;

 protected:
  void Initialize() override;
  void Terminate() override;
  void Moving(TSVector goal, bool plan = true);        // a frame; plan: searches when it has no way
  virtual FP ReachDistance() const { return 0.8_fp; }  // of a cell, on both axes
  virtual void WithoutPath(TSVector goal);
  std::vector<Vector2Int> FindPath(TSVector from, TSVector goal) const;
  static TSVector PlaceOf(Vector2Int cell);  // its middle
  void Steer();
  void HeadToCell(Vector2Int from, Vector2Int to);

  std::vector<Vector2Int> path;  // the cells still to walk
  TSVector nextpos, dir;
};

class AIBehavior_nearTarget : public AIBehavior_gridWalk {
 public:
  AIBehavior_nearTarget(::Entity& entity, FP nearDistance, EntityTargetType type = EntityTargetType::AttackTarget);
  void SetBlockedState();  // it got stuck: half a unit before the next cell it goes on

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;
  const FP nearDistance;
};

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

// Plans once, at its start.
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

// The cheapest way across a plain map: 0 is free, and diagonals cost more. Cells are [column][row].
class AStar {
 public:
  // --- nothing here calls these
  // The cells after the start, up to the end. Empty when there is no way.
  static std::vector<Vector2Int> StratAStar(const std::vector<std::vector<int>>& map, Vector2Int startPosition,
                                            Vector2Int endPosition);
};
