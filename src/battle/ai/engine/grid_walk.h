// Walks across a room, from cell to cell and around obstacles.
#pragma once

#include <vector>

#include "battle/ai/engine/pattern.h"
#include "battle/level/vector2_int.h"

// The base of these walks. In each cell on its way, the monster searches the rest of the way again, since its goal may
// have moved.
class WalkByCells : public MonsterPattern {
 public:
  using MonsterPattern::MonsterPattern;

 protected:
  void Initialize() override;
  void Terminate() override;
  // Walks for a frame. Without a path, it first searches one. If it doesn't find or search one, OnNoPath() sets dir.
  void Moving(TSVector goal, bool searchIfNoPath = true);
  virtual FP ReachDistance() const { return 0.8_fp; }  // a cell counts as reached within this distance, on each axis
  virtual void OnNoPath(TSVector goal);                // sets dir: the monster walks straight at the goal
  std::vector<Vector2Int> FindPath(TSVector from, TSVector goal) const;  // room cells. Empty: no way, or no room
  static TSVector CellCenter(Vector2Int cell);                           // in the world
  void WalkAlongDir();                                                   // for a frame
  void SetDirToCell(Vector2Int from, Vector2Int to);                     // sets dir, unless both cells are the same

  std::vector<Vector2Int> path;  // the room cells that are still to come
  TSVector nextpos;              // the place that the monster walks to now
  TSVector dir;                  // the direction of the walk, of any length
};
using AIBehavior_gridWalk = WalkByCells;  // its name in the game

// Walks up to the target.
class WalkUpToTarget : public WalkByCells {
 public:
  // nearDistance: units from the target at which the monster stops, at least 1.8
  WalkUpToTarget(::Entity& entity, FP nearDistance, EntityTargetType type = EntityTargetType::AttackTarget);
  // Frees a monster that is stuck: puts it half a unit before the middle of the next cell on its way. Without a way, it
  // only searches one.
  void SetBlockedState();

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;
  const FP nearDistance;
};
using AIBehavior_nearTarget = WalkUpToTarget;  // its name in the game

// Walks to a place that doesn't move.
class WalkToPlace : public WalkByCells {
 public:
  WalkToPlace(::Entity& entity, FP nearDistance, TSVector targetPos)
      : WalkByCells(entity), nearDistance(nearDistance), targetPos(targetPos) {}

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;
  FP ReachDistance() const override { return 0.9_fp; }

 private:
  const FP nearDistance;
  const TSVector targetPos;
};
using AIBehavior_FindPathToPosition = WalkToPlace;  // its name in the game

// The same, but searches the way only once, at the start. No monster uses this.
class WalkToPlaceByOnePath : public WalkByCells {
 public:
  WalkToPlaceByOnePath(::Entity& entity, TSVector targetPos, FP nearDistance)
      : WalkByCells(entity), nearDistance(nearDistance), targetPosition(targetPos) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const FP nearDistance;
  const TSVector targetPosition;
};
using AIBehavior_givenPosition = WalkToPlaceByOnePath;  // its name in the game

// A search on any grid. Monsters use CWayFinding instead, which knows the rooms.
class AStar {
 public:
  // --- nothing here calls these

  // The shortest way, without the start and with the end. Empty: there is no way. map[x][y] is 0 where a cell is free.
  static std::vector<Vector2Int> StratAStar(const std::vector<std::vector<int>>& map, Vector2Int startPosition,
                                            Vector2Int endPosition);
};
