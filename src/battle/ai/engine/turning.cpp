#include "battle/ai/engine/turning.h"

#include "battle/entity/entity.h"
#include "battle/world/world_mgr.h"

using enum EAIBehaviorState;

void AIBehavior_aim::Initialize() {
  AIBehavior_move::Initialize();
  _tickAimed = 0;
}

EAIBehaviorState AIBehavior_aim::FrameTick(FP deltaTime) {
  _tickAimed += deltaTime;
  const ::Entity* const target = Entity->AttackTarget();
  if (!target || _tickAimed >= _timeAim) return SUCCESS;
  TurnTo(target);
  return RUNNING;
}

void AIBehavior_rotateAngle::Initialize() { TurnTo(_angle); }
void AIBehavior_rotateToEntity::Initialize() { TurnTo(Target()); }
void AIBehavior_rotateToPosi::Initialize() { TurnTo(_posi); }

void AIBehavior_keepRotateToEntity::Initialize() { statrTime = WorldMgr::Get()->CurTime(); }

EAIBehaviorState AIBehavior_keepRotateToEntity::FrameTick(FP) {
  const ::Entity* const target = Entity->AttackTarget();
  if (statrTime + keepTime <= WorldMgr::Get()->CurTime() || !target) return SUCCESS;
  TurnTo(target);
  return RUNNING;
}
