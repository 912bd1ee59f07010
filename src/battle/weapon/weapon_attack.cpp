// When the weapons of a hero fire, and what that costs: cooldowns, energy, the target, beams, and shots that wait.
// Charges: weapon_charge.cpp; melee: weapon_swings.cpp; how the bullets of a shot spread: gun_volleys.cpp.
#include <algorithm>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/entity/player.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/weapon/hero_weapon.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_run.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables/weapons.h"

// --- each logic frame

void CWeaponComp::FrameTick() {
  BaseComponent::FrameTick();
  TickWeaponData(HandWeaponData().Get());
  UpdateWeaponData(Ref(CurData()).Get());
  for (const auto& weapon : std::vector(SecondWeaponDatas)) UpdateWeaponData(weapon.Get());
  for (const auto& weapon : std::vector(WeaponList())) weapon->HeroWeapon->FrameTick();
}

void CWeaponComp::UpdateWeaponData(WeaponNormal* weapon) {
  if (!weapon) return;
  const Ref<WeaponNormal> keep(weapon);
  TickWeaponData(weapon);
  TickCumulateBullet(*weapon);
  TickLaserState(*weapon);
  TickShootList(*weapon);
}

void CWeaponComp::TickWeaponData(WeaponData* weapon) {
  if (!weapon) return;
  UpdateWeaponDataAction(*weapon);
  if (weapon->isOnCD) weapon->UpdateCd();
}

// --- speed, energy, range

FP CWeaponComp::GetAttackSpeed(const WeaponData* weapon) const {
  return IsInHandMode() || !weapon ? FP(0) : weapon->GetAttackSpeed();
}

void CWeaponComp::UpdateFinalSpeed(WeaponData& weapon) const {
  weapon.FinalSpeed = EntSelf->DataEntity->attribute->AttackSpeedPercent.Value() + weapon.GetAttackSpeed();
}

FP CWeaponComp::GetCD(const WeaponData* weapon) const {
  const FP speed = EntSelf->DataEntity->attribute->AttackSpeedPercent.Value() + GetAttackSpeed(weapon);
  return WeaponData::CDTime / (speed != 0 ? speed : FP(1));
}

int WeaponData::GetMPCost() const {
  const auto& attribute = *EntSelf->DataEntity->attribute;
  int cost = Both(&TWeapon_Remote::iAttackCost, &TWeapon_Near::iAttackCost);
  if (Gun(&TWeapon_Remote::iCostType) == 2) cost *= BulletsPerShot() + int(attribute.Bullet_ForSide.ValueCount());
  return std::max(cost + int(attribute.MPCostAdd.ValueCount()), 0);
}

bool CWeaponComp::CheckMP(const WeaponData* weapon) const {
  if (BattleRun::Get().mAtkNotNeedMP) return true;
  if (!weapon) return false;
  const int cost = weapon->GetMPCost();
  if (cost > 0 && EntSelf->DataEntity->GetCurrentMPValue() < cost) return false;
  return weapon->GetRemoteAttackType() != WeaponRemoteAttackType::CumulateBulletNotAttack_OnceOne ||
         (CurData() && CurData()->CumulateVal > 0);
}

bool CWeaponComp::CostMP(WeaponData* weapon) {
  if (BattleRun::Get().mAtkNotNeedMP) return true;
  if (!CheckMP(weapon)) return false;
  EntSelf->DataEntity->ChangeMPValue(weapon->GetMPCost());
  return true;
}

FP CWeaponComp::GetAttackRange(const WeaponData* weapon) const {
  if (IsInHandMode() && HandWeaponData()) return HandWeaponData()->GetAttackRange();
  return weapon ? weapon->GetAttackRange() : 0;
}

void CWeaponComp::SwitchHand(const WeaponData* weapon, bool bIn) {
  UseHands(bIn);
  SwitchSpeed(weapon);
}

// Takes back just what the last weapon gave, whatever happened to it since.
void CWeaponComp::SwitchSpeed(const WeaponData* weapon) {
  AniFSMMachine_entity& machine = *EntSelf->AnimComp->AniFSMMachine;
  machine.ChangeAttackSpeedAdd(-animSpeed);
  animSpeed = GetAttackSpeed(weapon);
  machine.ChangeAttackSpeedAdd(animSpeed);
}

void CWeaponComp::UpdateAttackTarget(WeaponData* weapon) {
  EntSelf->SetAttackTarget(WorldMgr::Get()->FindTargetInRange(*EntSelf, GetAttackRange(weapon)));
  FaceTarget();
}

void CWeaponComp::FaceTarget() {
  Entity* const target = EntSelf->AttackTarget();
  if (!target) return;
  EntSelf->AttackCtrl->RotateUpdate(target);
  EntSelf->transform->SetRotation(Rotation::Euler(0, EntSelf->AttackCtrl->GetHeroRotate(), 0));
}

void CWeaponComp::ForceAnim(const char* state) { EntSelf->AnimComp->ForceState(state); }

// --- an attack

bool CWeaponComp::Attack() {
  const Ref<WeaponNormal> weapon(CurData());
  if (weapon && !weapon->IsInvisibleWeapon()) EntSelf->ResumeVisible();
  bool all = AttackByWeaponData(weapon.Get(), true);
  for (const auto& second : std::vector(SecondWeaponDatas)) {
    if (second->GetAttackAIType() != WeaponAttackAIType::AttackAI_Trigger_FollowAttack) continue;
    if (AttackByWeaponData(second.Get(), false)) {
      PushAttackBullet(second.Get());
    } else {
      all = false;
    }
  }
  return all;
}

bool CWeaponComp::AttackByWeaponData(WeaponNormal* weapon, bool isMain) {
  if (EntSelf->IsDead() || !EntSelf->AllowMove() || !EntSelf->AllowAttack) return false;
  if (isMain) {
    if (!weapon && !IsInHandMode()) SwitchHand(weapon, true);
    const auto search = [&] {
      EntSelf->SetAttackTarget(WorldMgr::Get()->FindTargetInRange(*EntSelf, GetAttackRange(weapon)));
    };
    search();
    if (weapon && weapon->isOnCD && !(EntSelf->AttackTarget() && IsInHandMode())) return false;
    if (weapon && !EntSelf->AttackTarget() && IsInHandMode() && CheckMP(weapon)) {
      SwitchHand(weapon, false);
      search();
    }
    FaceTarget();
    if (IsInHandMode()) return AttackNoneWeapon();
  }
  if (!weapon) return false;
  if (weapon->WpType == WeaponType::Sword) return isMain && NearAttack(*weapon);
  if (weapon->WpType != WeaponType::Gun) return false;
  const Entity* const target = isMain ? EntSelf->AttackTarget() : nullptr;
  if (target && HandWeaponData() &&
      EntSelf->Position().DistanceTo(target->Position()) <= HandWeaponData()->GetAttackRange()) {
    SwitchHand(weapon, true);  // too near to shoot
    const bool punched = AttackNoneWeapon();
    SwitchHand(weapon, false);
    weapon->isOnCD = false;
    return punched;
  }
  return Shooting(*weapon);
}

bool CWeaponComp::CheckAttackHand() const {
  const PlayerInput& input = GetPlayer().Input;
  return input.isInputFire && input.IsPressedDown();
}

bool CWeaponComp::AttackNoneWeapon() {
  if (!CheckAttackHand()) return false;
  EntSelf->ResumeVisible();
  const bool ignoreCD = EntSelf->AttackTarget() != nullptr;
  return AttackSword(HandWeaponData().Get(), ignoreCD);
}

void CWeaponComp::AttackNoMP(WeaponData& weapon) {
  if (EntSelf->IsContinusAttackState) ExitLaserAttack(&weapon);
  AttackNoneWeapon();
}

// True: he charges now.
bool CWeaponComp::StartCharge(WeaponData& weapon) {
  if (!weapon.IsCumulateWeapon() || EntSelf->IsInCumulateState) return false;
  EntSelf->CumulatedTime = 0;
  EntSelf->IsInCumulateState = true;
  if (weapon.NeedPrepare()) return false;
  ForceAnim("Cumulate");
  return true;
}

bool CWeaponComp::Shooting(WeaponNormal& weapon) {
  const bool boomerangOut = weapon.GetRemoteAttackType() == WeaponRemoteAttackType::Boomerang && !EntSelf->WeaponHolded;
  const AnimatorComp& anim = *EntSelf->AnimComp;
  if (boomerangOut || (weapon.IsMainWeapon && weapon.IsIgnoreCD() && anim.IsAttacking())) return false;
  if ((!weapon.IsAllowLongPress() && !GetPlayer().Input.isInputFire) || weapon.isOnCD) return false;
  weapon.SetCd(GetCD(&weapon));
  if (!IsInHandMode() && !weapon.IsIgnoreCD()) weapon.isOnCD = true;
  const int cost = weapon.GetMPCost();
  const bool affordable =
      cost < 1 || BattleRun::Get().mAtkNotNeedMP || EntSelf->DataEntity->GetCurrentMPValue() >= cost;
  if (!weapon.IsMainWeapon) return affordable;
  if (!affordable) {
    SwitchHand(&weapon, true);
    if (anim.IsAttacking()) {
      ForceAnim("Idle");
      weapon.isOnCD = false;
    }
    AttackNoMP(weapon);
    return false;
  }
  if (weapon.IsCumulateWeapon() && weapon.IsLaserWeapon() && !weapon.mXuliInited) CreateXuliEffect(weapon);
  if (StartCharge(weapon)) return false;
  const AniFSMMachine_entity& machine = *anim.AniFSMMachine;
  if (weapon.NeedPrepare()) {
    if (!machine.IsPreparing() && !machine.IsShooting() && !machine.IsCumulating()) ForceAnim("Prepare");
    return false;
  }
  if (weapon.IsLaserWeapon() && !weapon.IsCumulateWeapon() && !EntSelf->IsContinusAttackState) EnterLaserAttack(weapon);
  const std::string moving = GetPlayer().GetMoveAttackStateName();
  ForceAnim(machine.CurStateName() == "Run" ? moving.c_str() : "AttackPrev");
  return true;
}

void CWeaponComp::ExitAttack(WeaponData* weapon) {
  if (!weapon) return;
  DisposeXuliEffect(*weapon);
  ExitLaserAttack(weapon);
}

// --- lasers

void CWeaponComp::EnterLaserAttack(WeaponData& weapon) {
  weapon.LaserContinueTime = 0;
  DisposeXuliEffect(weapon);
  CreateBullet(weapon);
  EntSelf->IsContinusAttackState = true;
}

void CWeaponComp::TickLaserState(WeaponData& weapon) {
  if (!EntSelf->IsContinusAttackState || !weapon.IsLaserWeapon()) return;
  weapon.LaserContinueTime += LogicFrameDeltaFP;
  const FP interval = weapon.ShotTime();
  if (weapon.LaserContinueTime >= interval) {
    weapon.LaserContinueTime -= interval;
    if (!CostMP(&weapon)) {
      ExitLaserAttack(&weapon);
      EntSelf->AnimComp->AniFSMMachine->ResumeHistory();
    }
  }
  if (!GetPlayer().IsTriggerFire() && !weapon.IsCumulateWeapon()) ExitLaserAttack(&weapon);
}

void CWeaponComp::ExitLaserAttack(WeaponData* weapon) {
  if (!weapon) return;
  EntSelf->IsContinusAttackState = false;
  const auto beam = std::exchange(weapon->CurBullet, nullptr);
  if (!beam) return;
  beam->DisposeAll();
  if (beam->IsLaserBeam()) DisposeXuliEffect(*weapon);
}

void CWeaponComp::OnLongPress(WeaponData* weapon, bool isPressing) {
  if (!weapon) return;
  if (weapon->IsLaserWeapon() && weapon->IsCumulateWeapon()) {
    if (isPressing && !EntSelf->IsContinusAttackState && CheckMP(weapon)) EnterLaserAttack(*weapon);
    if (weapon->IsLongPress && !isPressing) ExitLaserAttack(weapon);
  }
  weapon->IsLongPress = isPressing;
}

void CWeaponComp::CreateBullet(WeaponData& weapon) {
  weapon.CurBullet = CreateBulletByID(weapon.GetBulletID(0), weapon.GetCritFac(),
                                      EntSelf->GetBulletCreatePos(EntSelf->Position(), 0), &weapon);
  weapon.CurBullet->ForceResistBullet = weapon.IsResistBullet();
  weapon.CurBullet->IsElemBullet = weapon.IsElemWeapon();
}

Ref<BulletBaseEntity> CWeaponComp::CreateBulletByID(int bulletID, FP critFac, TSVector createPos,
                                                    WeaponData* weaponData) {
  const bool faceTarget = weaponData, isSkill = !weaponData;
  const auto made = WorldMgr::Get()->CreateEntityByTypeID(
      bulletID, ETypeEntity::Bullet, createPos, EntSelf->transform->GetRotation(),
      {.owner = EntSelf, .weaponData = Ref<WeaponData>(weaponData), .faceTarget = faceTarget});
  const Ref<BulletBaseEntity> bullet(dynamic_cast<BulletBaseEntity*>(made.Get()));
  bullet->Initialize(true);
  bullet->AttrSet(Make<CBulletAtkData>(CBulletAtkData::Args{.entity = EntSelf,
                                                            .bulletid = bulletID,
                                                            .critFac = critFac,
                                                            .hitEffectID = bullet->HitEffect(),
                                                            .isSkill = isSkill}));
  return bullet;
}

// --- shots: the animation says when one leaves, and it waits until the last one has cooled

void CWeaponComp::OnAttack(const std::string&, int, const EventArgs& args) {
  PushAttackBullet(args.empty() ? nullptr : args[0].Entity<WeaponData>());
}

void CWeaponComp::PushAttackBullet(WeaponData* weapon) {
  if (!weapon || weapon->WpType != WeaponType::Gun || weapon->IsLaserWeapon() || IsInHandMode()) return;
  const auto& hero = weapon->HeroWeapon;
  if (weapon->IsIgnoreCD()) {
    if (hero->AttackCondition() && CostMP(weapon)) hero->Attack();
    return;
  }
  const bool boomerang = weapon->GetRemoteAttackType() == WeaponRemoteAttackType::Boomerang;
  if (boomerang && !EntSelf->WeaponHolded) return;
  const FP leastCharge = weapon->GetCumulateAttackMinTime();
  if (weapon->IsCumulateWeapon() && leastCharge > 0 && EntSelf->LastCumulatedTime < leastCharge) return;
  if (!hero->AttackCondition()) return;
  ShootFuncList.push_back([this, hero, weapon = Ref<WeaponData>(weapon)] {
    if (!hero->AttackCondition()) return;  // the shot before it may have changed that
    if (!CostMP(weapon.Get())) return;
    hero->Attack();
    weapon->LastShootTime = mTimerSys->AliveTime();
  });
}

void CWeaponComp::TickShootList(WeaponData& weapon) {
  const FP now = mTimerSys->AliveTime();
  if (ShootFuncList.empty() || now - weapon.LastShootTime < GetCD(&weapon)) return;
  const auto shoot = ShootFuncList.front();
  ShootFuncList.erase(ShootFuncList.begin());
  weapon.LastShootTime = now;
  shoot();
}
