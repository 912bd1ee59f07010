// Leaves that turn somebody, or keep him turned to his target for a while.
#pragma once

#include "battle/ai/engine/pattern.h"

class AIBehavior_aim : public AIBehavior_move {
 public:
  AIBehavior_aim(::Entity& entity, FP timeAim) : AIBehavior_move(entity), _timeAim(timeAim) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const FP _timeAim;
  FP _tickAimed;
};

// Turns once. The subclasses say where to.
class AIBehavior_rotate : public AIBehavior_entity {
 protected:
  using AIBehavior_entity::AIBehavior_entity;
  EAIBehaviorState FrameTick(FP) override { return TurnOver() ? EAIBehaviorState::SUCCESS : EAIBehaviorState::RUNNING; }
};

class AIBehavior_rotateAngle : public AIBehavior_rotate {
 public:
  AIBehavior_rotateAngle(::Entity& entity, FP angle) : AIBehavior_rotate(entity), _angle(angle) {}

 private:
  void Initialize() override;
  const FP _angle;
};

class AIBehavior_rotateToEntity : public AIBehavior_rotate {  // where that stands at the start
 public:
  explicit AIBehavior_rotateToEntity(::Entity& entity, EntityTargetType type = EntityTargetType::AttackTarget)
      : AIBehavior_rotate(entity) {
    targetType = type;
  }

 private:
  void Initialize() override;
};

class AIBehavior_rotateToPosi : public AIBehavior_rotate {
 public:
  AIBehavior_rotateToPosi(::Entity& entity, TSVector posi) : AIBehavior_rotate(entity), _posi(posi) {}

 private:
  void Initialize() override;
  const TSVector _posi;
};

class AIBehavior_keepRotateToEntity : public AIBehavior_entity {
 public:
  AIBehavior_keepRotateToEntity(::Entity& entity, FP keepTime) : AIBehavior_entity(entity), keepTime(keepTime) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const FP keepTime;
  FP statrTime;
};
