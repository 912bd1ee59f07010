// When the weapons of a hero attack, and what that costs: cooldowns, energy, targets, beams and queued shots.
//
// From the trigger to the bullet:
// 1. Player::FrameTick calls Attack(), and Shooting() starts a shooting state, such as "AttackPrev"
//    (entity/shooting_states.cpp).
// 2. For each shot, this state raises "AttackPrevEnd", and PushAttackBullet() queues the shot.
// 3. TickShootList() calls the weapon's HeroWeapon, which makes the bullets (gun_volleys.cpp).
//
// Charges are in weapon_charge.cpp, and melee attacks in weapon_swings.cpp.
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
#include "battle/world/battle_context.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables/weapons.h"

// --- each logic frame

void CWeaponComp::FrameTick() {
  BaseComponent::FrameTick();
  if (HandWeaponData()) TickWeaponData(*HandWeaponData());
  const auto tick = [this](const Ref<CarriedWeapon> weapon) {  // a copy: a shot may take the weapon from the hero
    if (!weapon) return;
    TickWeaponData(*weapon);
    TickCumulateBullet(*weapon);
    TickLaserState(*weapon);
    TickShootList(*weapon);
  };
  tick(CurData());
  for (const auto& secondary : std::vector(SecondWeaponDatas)) tick(secondary);
  for (const auto& carried : std::vector(WeaponList())) carried->HeroWeapon->FrameTick();
}

void CWeaponComp::TickWeaponData(WeaponData& weapon) {
  UpdateWeaponDataAction(weapon);
  if (weapon.isOnCD) weapon.UpdateCd();
}

// --- speed, energy, range

FP CWeaponComp::GetAttackSpeed(const WeaponData* weapon) const {
  return IsInHandMode() || !weapon ? FP(0) : weapon->GetAttackSpeed();
}

// With each weapon, a bonus of 20 % is 0.2 attacks more per second.
void CWeaponComp::UpdateFinalSpeed(WeaponData& weapon) const {
  weapon.FinalSpeed = EntSelf->DataEntity->attribute->AttackSpeedPercent.Value() + weapon.GetAttackSpeed();
}

FP CWeaponComp::GetCD(const WeaponData* weapon) const {
  const FP speed = EntSelf->DataEntity->attribute->AttackSpeedPercent.Value() + GetAttackSpeed(weapon);
  return WeaponData::CDTime / (speed != 0 ? speed : FP(1));
}

int WeaponData::GetMPCost() const {
  constexpr int forEachBullet = 2;
  const auto& attribute = *EntSelf->DataEntity->attribute;
  int cost = EitherCell(&TWeapon_Remote::iAttackCost, &TWeapon_Near::iAttackCost);
  if (GunCell(&TWeapon_Remote::iCostType) == forEachBullet)
    cost *= BulletsPerShot() + int(attribute.Bullet_ForSide.ValueCount());
  return std::max(cost + int(attribute.MPCostAdd.ValueCount()), 0);
}

bool CWeaponComp::CheckMP(const WeaponData* weapon) const {
  if (BattleContext::Get().mAtkNotNeedMP) return true;
  if (!weapon) return false;
  const int cost = weapon->GetMPCost();
  if (cost > 0 && EntSelf->DataEntity->GetCurrentMPValue() < cost) return false;
  // A gun that uses up stored shots needs one of them, too.
  return weapon->GetRemoteAttackType() != WeaponRemoteAttackType::CumulateBulletNotAttack_OnceOne ||
         (CurData() && CurData()->CumulateVal > 0);
}

bool CWeaponComp::CostMP(WeaponData* weapon) {
  if (BattleContext::Get().mAtkNotNeedMP) return true;
  if (!CheckMP(weapon)) return false;
  EntSelf->DataEntity->ChangeMPValue(weapon->GetMPCost());  // takes it away
  return true;
}

FP CWeaponComp::GetAttackRange(const WeaponData* weapon) const {
  if (IsInHandMode() && HandWeaponData()) return HandWeaponData()->GetAttackRange();
  return weapon ? weapon->GetAttackRange() : 0;
}

void CWeaponComp::SwitchHand(const WeaponData* weapon, Hand hand) {
  SetHandMode(hand == Hand::Bare);
  SwitchSpeed(weapon);
}

// Takes back what the last weapon has added to the speed of the attack clips, and adds what this one gives.
void CWeaponComp::SwitchSpeed(const WeaponData* weapon) {
  AniFSMMachine_entity& machine = *EntSelf->AnimComp->AniFSMMachine;
  machine.ChangeAttackSpeedAdd(-animSpeedBonus);
  animSpeedBonus = GetAttackSpeed(weapon);
  machine.ChangeAttackSpeedAdd(animSpeedBonus);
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

// False if the main weapon or a secondary one that shoots along hasn't attacked.
bool CWeaponComp::Attack() {
  const Ref<CarriedWeapon> weapon(CurData());
  if (weapon && !weapon->IsInvisibleWeapon()) EntSelf->ResumeVisible();
  bool allAttacked = AttackByWeaponData(weapon.Get(), WeaponGroupType::MainWeapon);
  for (const auto& secondary : std::vector(SecondWeaponDatas)) {
    if (secondary->GetAttackAIType() != WeaponAttackAIType::AttackAI_Trigger_FollowAttack) continue;
    if (AttackByWeaponData(secondary.Get(), WeaponGroupType::SecondaryWeapon)) {
      PushAttackBullet(secondary.Get());
    } else {
      allAttacked = false;
    }
  }
  return allAttacked;
}

// Chooses between the weapon and the bare hands, and attacks. The hero uses his bare hands ("hand mode") if he has no
// weapon or too little energy for a shot, and against enemies who are too near to shoot at.
bool CWeaponComp::AttackByWeaponData(CarriedWeapon* weapon, WeaponGroupType group) {
  if (EntSelf->IsDead() || !EntSelf->AllowMove() || !EntSelf->AllowAttack) return false;
  if (group == WeaponGroupType::SecondaryWeapon) return weapon->WpType == WeaponType::Gun && Shooting(*weapon);

  if (!weapon && !IsInHandMode()) SwitchHand(weapon, Hand::Bare);
  const auto findTarget = [&] {
    EntSelf->SetAttackTarget(WorldMgr::Get()->FindTargetInRange(*EntSelf, GetAttackRange(weapon)));
  };
  findTarget();  // in hand mode, only as far as his hands reach
  const bool canPunch = IsInHandMode() && EntSelf->AttackTarget();
  if (weapon && weapon->isOnCD && !canPunch) return false;
  if (weapon && IsInHandMode() && !canPunch && CheckMP(weapon)) {  // he has energy again
    SwitchHand(weapon, Hand::WithWeapon);
    findTarget();
  }
  FaceTarget();
  if (IsInHandMode()) return AttackNoneWeapon();

  if (weapon->WpType == WeaponType::Sword) return NearAttack(*weapon);
  if (weapon->WpType != WeaponType::Gun) return false;
  const Entity* const target = EntSelf->AttackTarget();
  const bool isTooNear = target && HandWeaponData() &&
                         EntSelf->Position().DistanceTo(target->Position()) <= HandWeaponData()->GetAttackRange();
  if (!isTooNear) return Shooting(*weapon);
  SwitchHand(weapon, Hand::Bare);
  const bool punched = AttackNoneWeapon();
  SwitchHand(weapon, Hand::WithWeapon);
  weapon->isOnCD = false;  // after a blow, the gun is ready at once
  return punched;
}

bool CWeaponComp::CheckAttackHand() const {
  const PlayerInput& input = GetPlayer().Input;
  return input.isInputFire && input.IsPressedDown();
}

// He strikes once for each press of the trigger. If he has a target, the blow doesn't wait for the cooldown.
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

// True if the clip of the charge has started. False without a charge, during one, and if the clip "Prepare" comes
// first.
bool CWeaponComp::StartCharge(WeaponData& weapon) {
  if (!weapon.IsCumulateWeapon() || EntSelf->IsInCumulateState) return false;
  EntSelf->CumulatedTime = 0;
  EntSelf->IsInCumulateState = true;
  if (weapon.NeedPrepare()) return false;
  ForceAnim("Cumulate");
  return true;
}

// Starts the clip in which a gun shoots, or the charge before it. A secondary weapon has no clip: true means that its
// shot can be queued.
bool CWeaponComp::Shooting(CarriedWeapon& weapon) {
  const AnimatorComp& anim = *EntSelf->AnimComp;
  const bool isBoomerangOut =
      weapon.GetRemoteAttackType() == WeaponRemoteAttackType::Boomerang && !EntSelf->WeaponHolded;
  const bool needsNewPress = !weapon.IsAllowLongPress() && !GetPlayer().Input.isInputFire;
  if (isBoomerangOut || needsNewPress || weapon.isOnCD) return false;
  if (weapon.IsMainWeapon && weapon.IsIgnoreCD() && anim.IsAttacking()) return false;  // its clip goes on shooting

  // The cooldown also starts if the hero has too little energy. While he uses his bare hands, a secondary weapon
  // doesn't fire, and so it starts no cooldown.
  weapon.SetCd(GetCD(&weapon));
  if (!IsInHandMode() && !weapon.IsIgnoreCD()) weapon.isOnCD = true;

  const int cost = weapon.GetMPCost();
  const bool isAffordable =
      cost < 1 || BattleContext::Get().mAtkNotNeedMP || EntSelf->DataEntity->GetCurrentMPValue() >= cost;
  if (!weapon.IsMainWeapon) return isAffordable;
  if (!isAffordable) {  // he goes on with his bare hands
    SwitchHand(&weapon, Hand::Bare);
    if (anim.IsAttacking()) {
      ForceAnim("Idle");
      weapon.isOnCD = false;
    }
    AttackNoMP(weapon);
    return false;
  }

  // A charge, or the clip "Prepare", comes before the shot.
  if (weapon.IsCumulateWeapon() && weapon.IsLaserWeapon() && !weapon.mXuliInited) CreateXuliEffect(weapon);
  if (StartCharge(weapon)) return false;
  const AniFSMMachine_entity& machine = *anim.AniFSMMachine;
  if (weapon.NeedPrepare()) {
    if (!machine.IsPreparing() && !machine.IsShooting() && !machine.IsCumulating()) ForceAnim("Prepare");
    return false;
  }

  if (weapon.IsLaserWeapon() && !weapon.IsCumulateWeapon() && !EntSelf->IsContinusAttackState) EnterLaserAttack(weapon);
  const std::string walkingState = GetPlayer().GetMoveAttackStateName();
  ForceAnim(machine.CurStateName() == "Run" ? walkingState.c_str() : "AttackPrev");
  return true;
}

void CWeaponComp::ExitAttack(WeaponData* weapon) {
  if (!weapon) return;
  DisposeXuliEffect(*weapon);
  ExitLaserAttack(weapon);
}

// --- lasers
// Shooting() lights the beam of a plain laser, and OnLongPress() that of a laser with a charge. While a beam burns, the
// hero's IsContinusAttackState is true.

void CWeaponComp::EnterLaserAttack(WeaponData& weapon) {
  weapon.LaserContinueTime = 0;
  DisposeXuliEffect(weapon);
  CreateBullet(weapon);
  EntSelf->IsContinusAttackState = true;
}

// A beam costs as much energy as single shots would in the same time.
void CWeaponComp::TickLaserState(WeaponData& weapon) {
  if (!EntSelf->IsContinusAttackState || !weapon.IsLaserWeapon()) return;
  weapon.LaserContinueTime += LogicFrameDeltaFP;
  const FP interval = weapon.ShotInterval();
  if (weapon.LaserContinueTime >= interval) {
    weapon.LaserContinueTime -= interval;
    if (!CostMP(&weapon)) {  // he has too little energy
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
}

Ref<BulletBaseEntity> CWeaponComp::CreateBulletByID(int bulletID, FP critFac, TSVector createPos,
                                                    WeaponData* weaponData) {
  const bool faceTarget = weaponData, isSkill = !weaponData;
  const auto made = WorldMgr::Get()->CreateEntityByTypeID(
      bulletID, ETypeEntity::Bullet, createPos, EntSelf->transform->GetRotation(),
      {.owner = EntSelf, .weaponData = Ref<WeaponData>(weaponData), .faceTarget = faceTarget});
  const Ref<BulletBaseEntity> bullet(dynamic_cast<BulletBaseEntity*>(made.Get()));  // as each entity of this type is
  bullet->Initialize(true);
  bullet->AttrSet(Make<BulletAttack>(BulletAttack::Args{.entity = EntSelf,
                                                        .bulletid = bulletID,
                                                        .critFac = critFac,
                                                        .hitEffectID = bullet->HitEffect(),
                                                        .isSkill = isSkill}));
  return bullet;
}

// --- queued shots

// "AttackPrevEnd": the hero's shooting state releases a shot. The argument is the weapon.
void CWeaponComp::OnAttack(const std::string&, int, const EventArgs& args) {
  PushAttackBullet(args.empty() ? nullptr : args[0].Entity<WeaponData>());
}

void CWeaponComp::PushAttackBullet(WeaponData* weapon) {
  if (!weapon || weapon->WpType != WeaponType::Gun || weapon->IsLaserWeapon() || IsInHandMode()) return;
  const auto& behavior = weapon->HeroWeapon;
  if (weapon->IsIgnoreCD()) {  // nothing to wait for: it fires at once
    if (behavior->AttackCondition() && CostMP(weapon)) behavior->Attack();
    return;
  }
  const bool isBoomerang = weapon->GetRemoteAttackType() == WeaponRemoteAttackType::Boomerang;
  if (isBoomerang && !EntSelf->WeaponHolded) return;  // it still flies
  const FP leastCharge = weapon->GetCumulateAttackMinTime();
  if (weapon->IsCumulateWeapon() && leastCharge > 0 && EntSelf->LastCumulatedTime < leastCharge) return;
  if (!behavior->AttackCondition()) return;
  ShootFuncList.push_back([this, behavior, weapon = Ref<WeaponData>(weapon)] {
    if (!behavior->AttackCondition()) return;  // again: the shot before this one may have changed it
    if (!CostMP(weapon.Get())) return;
    behavior->Attack();
    weapon->LastShootTime = mTimerSys->AliveTime();
  });
}

// Fires the first queued shot as soon as `weapon` has cooled down, even if it is a shot of another weapon.
void CWeaponComp::TickShootList(WeaponData& weapon) {
  const FP now = mTimerSys->AliveTime();
  const bool isReady = now - weapon.LastShootTime >= GetCD(&weapon);
  if (ShootFuncList.empty() || !isReady) return;
  const auto shoot = ShootFuncList.front();
  ShootFuncList.erase(ShootFuncList.begin());
  weapon.LastShootTime = now;
  shoot();
}
