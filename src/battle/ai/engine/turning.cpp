#include "battle/ai/engine/turning.h"

#include "battle/entity/entity.h"
#include "battle/world/world_mgr.h"

using enum EAIBehaviorState;

void AimAtTarget::Initialize() {
  MonsterPattern::Initialize();
  secondsSoFar = 0;
}

EAIBehaviorState AimAtTarget::FrameTick(FP deltaTime) {
  secondsSoFar += deltaTime;
  const ::Entity* const target = Entity->AttackTarget();
  if (!target || secondsSoFar >= seconds) return SUCCESS;
  TurnTo(target);
  return RUNNING;
}

// Unlike the time of AimAtTarget, this one also goes on while all monsters have to stand still, as when a boss is
// introduced.
void KeepTurnedToTarget::Initialize() { endTime = WorldMgr::Get()->CurTime() + seconds; }

EAIBehaviorState KeepTurnedToTarget::FrameTick(FP) {
  const ::Entity* const target = Entity->AttackTarget();
  if (!target || WorldMgr::Get()->CurTime() >= endTime) return SUCCESS;
  TurnTo(target);
  return RUNNING;
}
