#include "battle/entity/attack_script.h"

#include "battle/entity/entity.h"
#include "battle/entity/facing.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"

void CAttackBase::Initialize(Entity& entity, int AttackID) {
  _DataMgr.DataAtk.name = "AttackJoy";
  _DataMgr.AtkID = AttackID;
  EntSelf = &entity;
  const bool hasTarget = OnInitialize();
  if (!hasTarget || std::exchange(IsActAddFinish, true)) return;
  if (EntSelf->Weapon) EntSelf->Weapon->DataMgr().ActionData.Act_FightEnd.Add({this, &CAttackBase::OnAttackActionEnd});
}

void CAttackBase::UnLoad() {
  UnregistAttackEnd();
  OnUnLoad();
}

void CAttackBase::OnAttackActionEnd() { UnregistAttackEnd(); }

void CAttackBase::UnregistAttackEnd() {
  if (!std::exchange(IsActAddFinish, false) || !EntSelf->Weapon) return;
  EntSelf->Weapon->DataMgr().ActionData.Act_FightEnd.Remove({this, &CAttackBase::OnAttackActionEnd});
}

void CAttackBase::RefreshAtkAng() {
  const Entity* const target = EntSelf->AttackTarget();
  if (!target) return;
  JoyData& stick = _DataMgr.DataAtk;
  const TSVector toTarget = target->Position() - EntSelf->Position();
  stick.direction = TSVector{toTarget.x, stick.direction.y, toTarget.z}.Normalized();
  stick.angle = MathUtils::getAngle(stick.direction);
}

void CAttackBase::UpdateEntityAngle() {
  if (EntSelf->AttackCtrl) EntSelf->AttackCtrl->RotateHero(EntSelf->AttackTarget());
}

void CAttackBase::AttackStart() {
  JoyData& stick = _DataMgr.DataAtk;
  if (_DataMgr.IsRotate) {
    RefreshAtkAng();
  } else {
    stick.angle = EntSelf->transform->GetAngle();
    stick.direction = {Sin(stick.angle), 0, Cos(stick.angle)};
  }
  if (EntSelf->AttackCtrl) EntSelf->AttackCtrl->OnMoveStart(stick);
  if (EntSelf->Weapon) EntSelf->Weapon->SetTargEnt(EntSelf->AttackTarget());
}

bool CAttack::OnInitialize() {
  if (!EntSelf->AttackTarget()) return false;
  EntSelf->ChangeWeapon(_DataMgr.AtkID);
  AttackStart();
  return true;
}
