// Leaves in which an entity only turns.
#pragma once

#include "battle/ai/engine/pattern.h"

// The base of turns that don't follow a target. A subclass begins the turn in Initialize(), and the node ends when the
// entity has turned.
class TurnOnce : public AIBehavior_entity {
 protected:
  using AIBehavior_entity::AIBehavior_entity;
  EAIBehaviorState FrameTick(FP) override {
    return IsTurnOver() ? EAIBehaviorState::SUCCESS : EAIBehaviorState::RUNNING;
  }
};

class TurnOnceToTarget : public TurnOnce {  // to where the target stands at the start
 public:
  using TurnOnce::TurnOnce;

 private:
  void Initialize() override { TurnTo(Target()); }
};
using AIBehavior_rotateToEntity = TurnOnceToTarget;  // old name

// Keeps the entity turned to its target for some seconds, or until it has no target.
class AimAtTarget : public MonsterPattern {
 public:
  AimAtTarget(::Entity& entity, FP seconds) : MonsterPattern(entity), seconds(seconds) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const FP seconds;
  FP secondsSoFar;
};
using AIBehavior_aim = AimAtTarget;  // old name

// The same, but its time also goes on while all monsters have to stand still, as when a boss is introduced.
class KeepTurnedToTarget : public AIBehavior_entity {
 public:
  KeepTurnedToTarget(::Entity& entity, FP seconds) : AIBehavior_entity(entity), seconds(seconds) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const FP seconds;
  FP endTime;  // s, of the world
};
using AIBehavior_keepRotateToEntity = KeepTurnedToTarget;  // old name
