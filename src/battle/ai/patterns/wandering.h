// Patterns in which a monster walks without a target: about the room, and away from its edge.
#pragma once

#include "battle/ai/engine/grid_walk.h"

// Draws x and then z, both from -bound to bound.
TSVector2 RandomDirection(FP bound);

// Wanders about its room for a time, or until it runs into a wall or a rock. It walks in legs of 3 to 6 cells on each
// axis.
class AIBehavior_randomMove : public AIBehavior_gridWalk {
 public:
  AIBehavior_randomMove(::Entity& entity, FP duration) : AIBehavior_gridWalk(entity), moveDuration(duration) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  EntityEventHandles DicEntityEventNHandle() override;
  FP ReachDistance() const override { return 0.7_fp; }
  void OnNoPath(TSVector goal) override;
  virtual void UpdateMoveData();  // draws the next leg
  virtual void EventCollision(const std::string& eventString, int nType, const EventArgs& args);
  virtual bool CheckEnd() const { return !curRoom || isCollide || Now() > endTime; }
  bool IsAhead(const LogicGo& body) const;  // the body is in its way

  const FP moveDuration;       // s
  FP endTime;                  // s, of the world
  bool isCollide = false;      // it has run into a wall or a rock
  TSVector targetPosition;     // the end of the current leg
  Ref<CRoomInstance> curRoom;  // the room of the first run. Null: there is no room yet, and a run ends at once

 private:
  bool walksToCenter = false;   // it got too near to the edge of the room, and this leg leads back
  bool isPathSearched = false;  // the way was searched. A new leg alone doesn't begin another search
};

// Walks in one random direction for a random time. While an attack's clip plays, it stands still.
class AIBehavior_move100102 : public AIBehavior_routine {
 public:
  AIBehavior_move100102(::Entity& entity, int min, int max);  // ms. max -1: as min

 private:
  Routine Run() override;
  const FP Move_NextDurationTimeMin, Move_NextDurationTimeMax;  // s
};

struct EdgeDistances {  // units from the edge of the room
  FP ifWithin;          // the monster only walks if it is nearer to the edge than this
  FP stopAt;
};
// If the monster stands near the edge of the room, it walks towards the middle, for a second at most.
class AIBehavior_move15000101_move : public AIBehavior_routine {
 public:
  AIBehavior_move15000101_move(::Entity& entity, EdgeDistances distances)
      : AIBehavior_routine(entity), distances(distances) {}

 private:
  Routine Run() override;
  bool IsNearEdge(FP distance) const;
  const EdgeDistances distances;
};
