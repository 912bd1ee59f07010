/*
 * Keeps the heading that an entity wants apart from the one its body has. The RotateHero()
 * overloads end in the one for an angle, which stores the wish; UpdateProgress() copies it to
 * bodyAngle and has RotateDir() turn the transform. OnMoveStart() begins an attack: it aims by the
 * stick, starts the wind-up, hands the weapon its target and stops the walk. For a hero, the
 * animator tells whether he attacks, and the map's PassRoom event drops his target.
 */
#include "battle/entity/facing.h"

#include "battle/entity/ai_walk.h"
#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"

void AttackControl::RotateHero(FP angle) {
  // An angle of 90 gives (1, 0, 0), which is +x. 450 gives the same direction and is stored as 90.
  wantedDirection = TSVector{Sin(angle), 0, Cos(angle)}.Normalized();
  wantedAngle = angle % 360;
}

void AttackControl::RotateHero(TSVector position) { RotateHero(MathUtils::getAngle(position - EntSelf->Position())); }

void AttackControl::RotateHero(const BaseEntity* entity) {
  if (entity) RotateHero(entity->Position());
}

void AttackControl::SetRotate(FP angle) {
  wantedDirection = {Sin(angle), 0, Cos(angle)};
  wantedAngle = bodyAngle = angle;
}

bool AttackControl::RotateOver() {
  if (Abs(bodyAngle - wantedAngle) >= 1) return false;
  // So this check also changes bodyAngle, but not the transform: that waits for RotateDir().
  bodyAngle = MathUtils::getAngle(wantedDirection);  // from 0 to 360, cut to hundredths
  return true;
}

void AttackControl::RotateDir() { EntSelf->transform->SetRotation(Rotation::Euler(0, bodyAngle, 0)); }

void AttackControl::RotateUpdate(Entity* target) {
  if (!target || target->IsDead() || EntSelf->GetMoving()) return;
  const TSVector delta = target->Position() - EntSelf->Position();
  // Height is left out: 3 in x and 4 in z make a length of 5 and the direction (0.6, 0.8),
  // whatever y is.
  FP length = TSVector2{delta.x, delta.z}.Length();
  if (length == 0) length = 1;  // both stand at the same place
  RotateHero(MathUtils::getAngle(delta.x / length, delta.z / length));
}

void AttackControl::UpdateProgress() {
  if (!canRotate || EntSelf->IsDead() || EntSelf->IsDizzy()) return;
  // A monster without a target turns only while it walks. Without that, it could miss its goal, since it may walk where
  // it faces.
  const bool isHelper = EntSelf->TypeEntity == ETypeEntity::Assist;
  // AttackTarget() is asked last because it may search the whole world. A helper or a walking
  // entity doesn't get that far.
  if (!isHelper && !EntSelf->GetMoving() && !EntSelf->AttackTarget()) return;
  bodyAngle = wantedAngle;
  RotateDir();
}

void AttackControl::OnMoveStart(const JoyData& data) {
  if (data.name != "AttackJoy") return;  // it is the stick for walking
  RotateHero(data.angle);
  if (EntSelf->AnimComp->AniFSMMachine) EntSelf->AnimComp->AniFSMMachine->ChangeState("AttackPrev");
  if (EntSelf->Weapon) EntSelf->Weapon->SetTargEnt(EntSelf->AttackTarget());
  if (EntSelf->WalkCtrl) EntSelf->WalkCtrl->SetMoving(false);  // until its behaviour tree lets it walk again
}

bool AttackControl::GetAttacking() const {
  if (!EntSelf->AnimComp->AniFSMMachine) return false;
  const std::string_view state = EntSelf->AnimComp->AniFSMMachine->CurStateName();
  return state == "AttackPrev" || state == "AttackEnd";
}

// --- heroes

void HeroAttackControl::OnStart() {
  if (CMapMgr* const map = CMapMgr::Get()) map->AddEvent(QVMapEvent::PassRoom, {this, &HeroAttackControl::OnPassRoom});
}

void HeroAttackControl::OnDispose() {
  // This has to name the same object and method as OnStart(), so that the handler added there is
  // the one removed.
  if (CMapMgr* const map = CMapMgr::Get())
    map->RemoveEvent(QVMapEvent::PassRoom, {this, &HeroAttackControl::OnPassRoom});
}

void HeroAttackControl::OnPassRoom(const std::string&, int, const EventArgs&) { EntSelf->SetAttackTarget(nullptr); }

bool HeroAttackControl::GetAttacking() const { return EntSelf->AnimComp->IsAttacking(); }
