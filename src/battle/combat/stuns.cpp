// Stuns. Several buffs can stun an entity at once, and it is free again when the last of them ends.
#include "battle/combat/buff.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/timer_system.h"

// Each buff adds at most 1 to the entity's count of stuns, and takes only its own away again.
void CBuffEffect::BeginStun() {
  if (isStunning) return;
  isStunning = true;  // before the stun begins: if that ends this buff, EndStun() has to take it back
  const int before = owner->DataEntity->DizzyCount;
  owner->DataEntity->UpdateDizzy(1);
  isStunning = owner->DataEntity->DizzyCount > before;  // false: the owner is immune
}

void CBuffEffect::EndStun() {
  if (std::exchange(isStunning, false)) owner->DataEntity->UpdateDizzy(-1);
}

const int CAttributeBase::stunCooldownMs = 3000;

void CEntityData::UpdateDizzy(int delta) {
  const bool wasStunned = DizzyCount > 0;
  if (!wasStunned) {
    const bool hasNothingToEnd = delta < 0;
    const bool isImmune = attribute->DizzyImmune.ValueCount() > 0;  // a stun that has begun can still be prolonged
    if (hasNothingToEnd || isImmune) return;
  }
  DizzyCount += delta;
  const bool isStunned = DizzyCount > 0;
  if (wasStunned != isStunned) EntSelf->OnDizzy(isStunned);
}

bool CEntityData::GetCanDizzy(FP delay) {
  if (delay < 0) delay = attribute->Monster_DizzyDelay.Seconds();
  if (mTimerSys->AliveTime() - mDizzyTime < delay) return false;
  mDizzyTime = mTimerSys->AliveTime();
  return true;
}

bool Entity::IsDizzy() const { return DataEntity && DataEntity->DizzyCount > 0; }

void Entity::OnDizzy(bool stunned) {
  const Ref<AniFSMMachine_entity> machine = AnimComp ? AnimComp->AniFSMMachine : nullptr;
  if (!stunned && machine) machine->ResumeHistory();  // to the state that is set below
  DispatchEvent(EntityEvent::BeDizzy, 0, {stunned});
  if (!stunned || IsDead() || !machine) return;
  machine->ForceState("Dizzy");
  machine->SetHistoryState("Idle");  // the state after the stun, so that an old run or blow doesn't go on
  if (WeaponComp) WeaponComp->CancelAttacks();
}
