// Leaves in which an entity only turns.
#pragma once

#include "battle/ai/engine/pattern.h"

// Keeps the entity turned to its target for some seconds, or until it has no target.
class AIBehavior_aim : public AIBehavior_move {
 public:
  AIBehavior_aim(::Entity& entity, FP timeAim) : AIBehavior_move(entity), _timeAim(timeAim) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const FP _timeAim;  // s
  FP _tickAimed;      // s of this run
};

// Ends when the entity has turned. The subclasses begin the turn in Initialize().
class AIBehavior_rotate : public AIBehavior_entity {
 protected:
  using AIBehavior_entity::AIBehavior_entity;
  EAIBehaviorState FrameTick(FP) override {
    return HasTurned() ? EAIBehaviorState::SUCCESS : EAIBehaviorState::RUNNING;
  }
};

class AIBehavior_rotateAngle : public AIBehavior_rotate {  // no monster uses this
 public:
  AIBehavior_rotateAngle(::Entity& entity, FP angle)  // a heading in degrees: 0 to +z, 90 to +x
      : AIBehavior_rotate(entity), _angle(angle) {}

 private:
  void Initialize() override;
  const FP _angle;
};

// Turns to where the target stands at the start, and doesn't follow the target.
class AIBehavior_rotateToEntity : public AIBehavior_rotate {
 public:
  explicit AIBehavior_rotateToEntity(::Entity& entity, EntityTargetType type = EntityTargetType::AttackTarget)
      : AIBehavior_rotate(entity) {
    targetType = type;
  }

 private:
  void Initialize() override;
};

class AIBehavior_rotateToPosi : public AIBehavior_rotate {  // no monster uses this
 public:
  AIBehavior_rotateToPosi(::Entity& entity, TSVector posi) : AIBehavior_rotate(entity), _posi(posi) {}

 private:
  void Initialize() override;
  const TSVector _posi;
};

// The same as AIBehavior_aim, but its time also goes on while all monsters have to stand still, as when a boss is
// introduced.
class AIBehavior_keepRotateToEntity : public AIBehavior_entity {
 public:
  AIBehavior_keepRotateToEntity(::Entity& entity, FP keepTime) : AIBehavior_entity(entity), keepTime(keepTime) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const FP keepTime;  // s
  FP statrTime;       // s, of the world
};
