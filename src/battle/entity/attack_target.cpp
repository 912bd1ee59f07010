// Whom somebody attacks, and how one hides from it.
#include "battle/entity/player.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables/characters.h"
#include "platform/text.h"
#include "shell/events/views.h"
#include "shell/post.h"

Entity* Entity::AttackTarget() {
  if (ForceHatredFlag) return nullptr;
  Entity* const stored = _AttackTarget.Get();
  if (TypeEntity == ETypeEntity::Hero || TypeEntity == ETypeEntity::NeutralTrap) return stored;
  if (!ForceUpdateAtkTarget && stored && !stored->IsDead() && !stored->IsInvisible) {
    return stored->CanBeHatred ? stored : nullptr;
  }
  Entity* const found = TypeEntity == ETypeEntity::Assist
                            ? mWorldMgr->FindTargetInRange(*this, GetAttackRange(), false, false)
                            : mWorldMgr->FindTarget(*this, 999999);
  _AttackTarget = found;
  return found && found->CanBeHatred && !found->IsInvisible ? found : nullptr;
}

void Entity::SetAttackTarget(Entity* target) {
  if (TypeEntity == ETypeEntity::Hero || (target && !target->IsDead())) _AttackTarget = target;
}

int Entity::RowWeapon() const { return Data_table ? Data_table->iWeaponID : 0; }
FP Entity::GetAttackRange() const { return Data_table ? ParseFP(Data_table->sAttackRange) : FP(0); }
FP Entity::GetScoutRange() const { return Data_table ? ParseFP(Data_table->sscoutRange) : FP(0); }

// --- hidden: monsters lose him until he is seen again

void Entity::SetInvisible() {
  if (!std::exchange(IsInvisible, true)) SetViewInvisible();
}
void Entity::ResumeVisible() {
  if (std::exchange(IsInvisible, false)) ResumeViewVisible();
}
void Entity::SetViewInvisible() {
  constexpr int vanish = 8100003;
  X2MBridge::Post(LMEvent_StartInvisible{.View = EntView});
  PlayEffect(vanish, Position(), transform->GetRotation(), true, true);
}
void Entity::ResumeViewVisible() { X2MBridge::Post(LMEvent_ResumeVisible{.View = EntView}); }
