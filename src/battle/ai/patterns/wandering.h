// Ways without a target: about the room, and away from its edge.
#pragma once

#include "battle/ai/engine/grid_walk.h"

TSVector2 DrawDirection(FP bound);  // two numbers drawn one after the other

// Wanders about its room for a time, or until it bumps into a wall.
class AIBehavior_randomMove : public AIBehavior_gridWalk {
 public:
  AIBehavior_randomMove(::Entity& entity, FP duration) : AIBehavior_gridWalk(entity), moveDuration(duration) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  EntityEventHandles DicEntityEventNHandle() override;
  FP ReachDistance() const override { return 0.7_fp; }
  void WithoutPath(TSVector goal) override;
  virtual void UpdateMoveData();  // the next leg
  virtual void EventCollision(const std::string& eventString, int nType, const EventArgs& args);
  virtual bool CheckEnd() const { return !curRoom || isCollide || Now() > endTime; }
  bool IsAhead(const LogicGo& body) const;

  const FP moveDuration;
  FP endTime;
  bool isCollide = false;
  TSVector targetPosition;
  Ref<CRoomInstance> curRoom;  // where it first started

 private:
  bool toCenter = false;  // it strayed to the edge
  bool planned = false;   // a new leg alone is no reason to search
};

// Wanders in one direction for a random time.
class AIBehavior_move100102 : public AIBehavior_told {
 public:
  AIBehavior_move100102(::Entity& entity, int min, int max);  // ms

 private:
  Routine Run() override;
  const FP Move_NextDurationTimeMin, Move_NextDurationTimeMax;
};

// Who stands near the edge of the room gets away from it.
class AIBehavior_move15000101_move : public AIBehavior_told {
 public:
  AIBehavior_move15000101_move(::Entity& entity, FP inRange, FP outRange)  // from the edge, where it begins and ends
      : AIBehavior_told(entity), InRange(inRange), OutRange(outRange) {}

 private:
  Routine Run() override;
  bool IsCloseToBound(FP offset) const;
  const FP InRange, OutRange;
};
