// Patterns in which a monster walks without a target: about the room, and away from its edge.
#pragma once

#include "battle/ai/engine/grid_walk.h"

// Draws x and then z, each from -bound to bound.
TSVector2 RandomDirection(FP bound);

// Wanders about its room for a time, or until it runs into a wall or a rock. The way has legs, and each leads 3 to 6
// cells along both axes.
class WanderAboutRoom : public WalkByCells {
 public:
  WanderAboutRoom(::Entity& entity, FP seconds) : WalkByCells(entity), seconds(seconds) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  EntityEventHandles DicEntityEventNHandle() override;
  FP ReachDistance() const override { return 0.7_fp; }
  void OnNoPath(TSVector goal) override;
  void DrawNextLeg();  // old name: UpdateMoveData
  // Old name: EventCollision.
  virtual void OnCollision(const std::string& eventString, int nType, const EventArgs& args);

  bool hasCollided = false;     // with something in its way, and the run is over
  TSVector targetPosition;      // the end of the current leg
  Ref<CRoomInstance> homeRoom;  // of the first run. The monster stays there. Null: there was no room yet

 private:
  const FP seconds;
  FP endTime;                   // s, of the world
  bool walksToCenter = false;   // it came too near to the edge of the room, and this leg leads back
  TSVector lastPosition;        // of the monster, in the last frame
  int blockedFrames = 0;        // in a row, in which something has stopped its walk
  bool isPathSearched = false;  // this run has begun a search. When the path is at its end, later legs go without one
};
using AIBehavior_randomMove = WanderAboutRoom;  // old name

// Walks in one random direction for a random time. While the clip of an attack plays, the monster stands still.
class WalkInRandomDirection : public MonsterRoutine {
 public:
  WalkInRandomDirection(::Entity& entity, int minMs, int maxMs)
      : MonsterRoutine(entity), minSeconds(FP(minMs) / 1000), maxSeconds(FP(maxMs) / 1000) {}

 private:
  Routine Run() override;
  const FP minSeconds, maxSeconds;
};
using AIBehavior_move100102 = WalkInRandomDirection;  // old name

struct EdgeDistances {  // m from the edge of the room
  FP ifWithin;          // the monster only walks if it is nearer to the edge than this
  FP stopAt;
};
// If the monster stands near the edge of the room, it walks towards the middle, for a second at most.
class WalkAwayFromEdge : public MonsterRoutine {
 public:
  WalkAwayFromEdge(::Entity& entity, EdgeDistances distances) : MonsterRoutine(entity), distances(distances) {}

 private:
  Routine Run() override;
  bool IsNearEdge(FP distance) const;
  const EdgeDistances distances;
};
using AIBehavior_move15000101_move = WalkAwayFromEdge;  // old name
