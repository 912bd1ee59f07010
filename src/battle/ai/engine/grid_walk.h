// Walks across a room, from cell to cell and around obstacles.
#pragma once

#include <vector>

#include "battle/ai/engine/pattern.h"
#include "battle/level/vector2_int.h"

// The base of these walks. In each cell on its way, the monster searches the rest of the way again, since its goal may
// have moved. Where no way leads, it walks straight at the goal.
class WalkByCells : public MonsterPattern {
 public:
  using MonsterPattern::MonsterPattern;

 protected:
  void Initialize() override;
  void Terminate() override;
  // Walks for a frame. Without a path, it first searches one. searchIfNoPath false: it walks straight at the goal.
  void WalkTowards(TSVector goal, bool searchIfNoPath = true);  // old name: Moving
  virtual FP ReachDistance() const { return 0.8_fp; }  // a cell counts as reached within this distance, on each axis
  virtual void OnNoPath(TSVector goal);                // heads straight for the goal

  // --- the steps of WalkTowards()
  // Heads for the next cell of the path. Once it is reached, the rest of the path is searched again. The path is empty
  // afterwards if the goal is in that cell, or if no way leads on.
  void FollowPath(TSVector goal);
  std::vector<Vector2Int> FindPath(TSVector from, TSVector goal) const;  // room cells. Empty: no way, or no room
  static TSVector CellCenter(Vector2Int cell);                           // in the world
  void HeadForCell(Vector2Int from, Vector2Int to);                      // does nothing if both cells are the same
  void WalkOn();                                                         // for a frame, to where it heads

  std::vector<Vector2Int> path;  // the room cells that are still to come
  TSVector direction;            // where it heads, of any length
};

class WalkUpToTarget : public WalkByCells {
 public:
  // nearDistance: m from the target at which the monster stops, at least 1.8
  WalkUpToTarget(::Entity& entity, FP nearDistance, EntityTargetType type = EntityTargetType::AttackTarget);
  // Frees a monster that is stuck at a rock: puts it half a metre before the middle of the next cell on its way.
  // Without a way, it only searches one.
  void SetBlockedState();

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;
  const FP nearDistance;
};
using AIBehavior_nearTarget = WalkUpToTarget;  // old name

class WalkToPlace : public WalkByCells {
 public:
  // nearDistance: m from the place at which the monster stops
  WalkToPlace(::Entity& entity, FP nearDistance, TSVector place)
      : WalkByCells(entity), nearDistance(nearDistance), place(place) {}

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;
  FP ReachDistance() const override { return 0.9_fp; }

 private:
  const FP nearDistance;
  const TSVector place;
};
using AIBehavior_FindPathToPosition = WalkToPlace;  // old name
