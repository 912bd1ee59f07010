#include "battle/ai/engine/turning.h"

#include "battle/entity/entity.h"
#include "battle/world/world_mgr.h"

using enum EAIBehaviorState;

void AimAtTarget::Initialize() {
  MonsterPattern::Initialize();
  _tickAimed = 0;
}

EAIBehaviorState AimAtTarget::FrameTick(FP deltaTime) {
  _tickAimed += deltaTime;
  const ::Entity* const target = Entity->AttackTarget();
  if (!target || _tickAimed >= _timeAim) return SUCCESS;
  TurnTo(target);
  return RUNNING;
}

void TurnToHeading::Initialize() { TurnTo(_angle); }
void TurnOnceToTarget::Initialize() { TurnTo(Target()); }
void TurnToPlace::Initialize() { TurnTo(_posi); }

void KeepTurnedToTarget::Initialize() { statrTime = WorldMgr::Get()->CurTime(); }

EAIBehaviorState KeepTurnedToTarget::FrameTick(FP) {
  const ::Entity* const target = Entity->AttackTarget();
  if (statrTime + keepTime <= WorldMgr::Get()->CurTime() || !target) return SUCCESS;
  TurnTo(target);
  return RUNNING;
}
