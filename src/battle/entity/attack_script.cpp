/*
 * Turns an attack order into one stick event, with an angle from the target's direction or from
 * the entity's present facing.
 */
#include "battle/entity/attack_script.h"

#include "battle/entity/entity.h"
#include "battle/entity/facing.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"

void CAttackBase::Initialize(Entity& entity, int weaponID, bool aimsAtTarget) {
  const Entity* const target = entity.AttackTarget();
  if (!target) return;
  entity.ChangeWeapon(weaponID);
  FP angle = entity.transform->GetAngle();
  if (aimsAtTarget) {
    TSVector toTarget = target->Position() - entity.Position();
    // Without the height, a target above or below gives the same angle as one on level ground.
    toTarget.y = 0;
    angle = MathUtils::getAngle(toTarget.Normalized());
  }
  entity.AttackCtrl->OnMoveStart({.name = "AttackJoy", .angle = angle});
}
