// Leaves in which an entity only turns.
#pragma once

#include "battle/ai/engine/pattern.h"

// Keeps the entity turned to its target for some seconds, or until it has no target.
class AimAtTarget : public MonsterPattern {
 public:
  AimAtTarget(::Entity& entity, FP timeAim) : MonsterPattern(entity), _timeAim(timeAim) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const FP _timeAim;  // s
  FP _tickAimed;      // s of this run
};
using AIBehavior_aim = AimAtTarget;  // its name in the game

// Ends when the entity has turned. The subclasses begin the turn in Initialize().
class TurnOnce : public AIBehavior_entity {
 protected:
  using AIBehavior_entity::AIBehavior_entity;
  EAIBehaviorState FrameTick(FP) override {
    return HasTurned() ? EAIBehaviorState::SUCCESS : EAIBehaviorState::RUNNING;
  }
};
using AIBehavior_rotate = TurnOnce;  // its name in the game

class TurnToHeading : public TurnOnce {  // no monster uses this
 public:
  TurnToHeading(::Entity& entity, FP angle)  // a heading in degrees: 0 to +z, 90 to +x
      : TurnOnce(entity), _angle(angle) {}

 private:
  void Initialize() override;
  const FP _angle;
};
using AIBehavior_rotateAngle = TurnToHeading;  // its name in the game

// Turns to where the target stands at the start, and doesn't follow the target.
class TurnOnceToTarget : public TurnOnce {
 public:
  explicit TurnOnceToTarget(::Entity& entity, EntityTargetType type = EntityTargetType::AttackTarget)
      : TurnOnce(entity) {
    targetType = type;
  }

 private:
  void Initialize() override;
};
using AIBehavior_rotateToEntity = TurnOnceToTarget;  // its name in the game

class TurnToPlace : public TurnOnce {  // no monster uses this
 public:
  TurnToPlace(::Entity& entity, TSVector posi) : TurnOnce(entity), _posi(posi) {}

 private:
  void Initialize() override;
  const TSVector _posi;
};
using AIBehavior_rotateToPosi = TurnToPlace;  // its name in the game

// The same as AimAtTarget, but its time also goes on while all monsters have to stand still, as when a boss is
// introduced.
class KeepTurnedToTarget : public AIBehavior_entity {
 public:
  KeepTurnedToTarget(::Entity& entity, FP keepTime) : AIBehavior_entity(entity), keepTime(keepTime) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const FP keepTime;  // s
  FP statrTime;       // s, of the world
};
using AIBehavior_keepRotateToEntity = KeepTurnedToTarget;  // its name in the game
