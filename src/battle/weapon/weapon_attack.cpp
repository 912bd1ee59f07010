// When the weapons of a hero attack, and what that costs: cooldowns, energy, targets, beams and queued shots.
//
// From the trigger to the bullet:
// 1. While the trigger is held, Player::FrameTick calls Attack(). For a gun, StartShooting() puts the hero into a
//    shooting state, such as "AttackPrev" (entity/shooting_states.cpp).
// 2. For each shot, this state raises "AttackPrevEnd", and QueueShot() queues the shot.
// 3. When the gun has cooled down, TickQueuedShots() calls its HeroWeapon, which makes the bullets (gun_volleys.cpp).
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
  if (BareHands()) TickSwingAndCooldown(*BareHands());
  const auto tick = [this](const Ref<CarriedWeapon> weapon) {  // a reference of its own: a shot may use up the weapon
    if (!weapon) return;
    TickSwingAndCooldown(*weapon);
    TickStoredShots(*weapon);
    TickBeam(*weapon);
    TickQueuedShots(*weapon);
  };
  tick(MainWeapon());
  for (const auto& secondary : std::vector(SecondWeaponDatas)) tick(secondary);
  // Weapons that he only carries do something in each frame, too.
  for (const auto& carried : std::vector(WeaponList())) carried->HeroWeapon->FrameTick();
}

void CWeaponComp::TickSwingAndCooldown(WeaponData& weapon) {
  TickSwing(weapon);
  if (weapon.isOnCD) weapon.UpdateCd();
}

// --- speed, energy, range

FP CWeaponComp::GetAttackSpeed(const WeaponData* weapon) const {
  return IsInHandMode() || !weapon ? FP(0) : weapon->GetAttackSpeed();
}

// The hero's bonus is added, and doesn't multiply: with each weapon, 20 % are 0.2 attacks more per second. However
// large a debuff is, a weapon keeps a tenth of its own speed. Bare hands have no speed of their own.
static FP WithBonus(FP ownSpeed, const Entity& hero) {
  const FP speed = hero.DataEntity->attribute->AttackSpeedPercent.Value() + ownSpeed;
  if (ownSpeed > 0) return Max(speed, ownSpeed / 10);
  return speed > 0 ? speed : FP(1);
}
FP CWeaponComp::GetFinalSpeed(const WeaponData* weapon) const { return WithBonus(GetAttackSpeed(weapon), *EntSelf); }
void CWeaponComp::UpdateFinalSpeed(WeaponData& weapon) const {
  weapon.FinalSpeed = WithBonus(weapon.GetAttackSpeed(), *EntSelf);
}
FP CWeaponComp::GetCD(const WeaponData* weapon) const { return WeaponData::CDTime / GetFinalSpeed(weapon); }

int WeaponData::AddSideBullets(int bullets) const {
  if (!EnableSeparate()) return bullets;  // the attribute changes nothing for this weapon
  const int change = int(EntSelf->DataEntity->attribute->Bullet_ForSide.ValueCount());
  const int least = std::min(bullets, 1);  // a debuff leaves one bullet, but adds none to a gun without bullets
  return std::max(bullets + change, least);
}

int WeaponData::GetMPCost() const {
  constexpr int forEachBullet = 2;
  int cost = EitherCell(&TWeapon_Remote::iAttackCost, &TWeapon_Near::iAttackCost);
  if (GunCell(&TWeapon_Remote::iCostType) == forEachBullet) cost *= AddSideBullets(BulletsPerShot());
  return std::max(cost + int(EntSelf->DataEntity->attribute->MPCostAdd.ValueCount()), 0);
}

bool CWeaponComp::CheckMP(const WeaponData* weapon) const {
  if (BattleContext::Get().mAtkNotNeedMP) return true;
  if (!weapon) return false;
  const int cost = weapon->GetMPCost();
  if (cost > 0 && EntSelf->DataEntity->GetCurrentMPValue() < cost) return false;
  const bool lacksStoredShot = weapon->FiresStoredShotsSingly() && weapon->CumulateVal <= 0;
  return !lacksStoredShot;
}

bool CWeaponComp::CostMP(WeaponData* weapon) {
  if (BattleContext::Get().mAtkNotNeedMP) return true;
  if (!CheckMP(weapon)) return false;
  EntSelf->DataEntity->ChangeMPValue(weapon->GetMPCost());  // subtracts it
  return true;
}

FP CWeaponComp::GetAttackRange(const WeaponData* weapon) const {
  if (IsInHandMode() && BareHands()) return BareHands()->GetAttackRange();
  return weapon ? weapon->GetAttackRange() : 0;
}

void CWeaponComp::SwitchHand(const WeaponData* weapon, Hand hand) {
  SetHandMode(hand == Hand::Bare);
  SwitchSpeed(weapon);
}

// Takes back what the last weapon has added to the speed of the attack clips, and adds what this one gives. In hand
// mode, that is 0.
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
  EntSelf->AttackCtrl->RotateHero(target);  // not RotateUpdate(), which does nothing while he runs
  EntSelf->transform->SetRotation(Rotation::Euler(0, EntSelf->AttackCtrl->GetHeroRotate(), 0));
}

void CWeaponComp::ForceAnim(const char* state) { EntSelf->AnimComp->ForceState(state); }

// --- an attack

// False if the main weapon or a secondary one that shoots along hasn't attacked.
bool CWeaponComp::Attack() {
  const Ref<CarriedWeapon> weapon(MainWeapon());
  if (weapon && !weapon->IsInvisibleWeapon()) EntSelf->ResumeVisible();
  bool allAttacked = AttackWith(weapon.Get(), WeaponGroupType::MainWeapon);
  for (const auto& secondary : std::vector(SecondWeaponDatas)) {
    if (secondary->GetAttackAIType() != WeaponAttackAIType::AttackAI_Trigger_FollowAttack) continue;
    if (AttackWith(secondary.Get(), WeaponGroupType::SecondaryWeapon)) {
      QueueShot(secondary.Get());
    } else {
      allAttacked = false;
    }
  }
  return allAttacked;
}

// Chooses between the weapon and the bare hands, and attacks. The hero uses his bare hands ("hand mode") if he has no
// weapon or too little energy for a shot, and against enemies who are too near to shoot at.
bool CWeaponComp::AttackWith(CarriedWeapon* weapon, WeaponGroupType group) {
  if (EntSelf->IsDead() || !EntSelf->AllowMove() || !EntSelf->AllowAttack) return false;
  if (group == WeaponGroupType::SecondaryWeapon) return weapon->WpType == WeaponType::Gun && StartShooting(*weapon);

  if (!weapon && !IsInHandMode()) SwitchHand(weapon, Hand::Bare);
  const auto findTarget = [&] {  // in hand mode, only as far as his hands reach
    EntSelf->SetAttackTarget(WorldMgr::Get()->FindTargetInRange(*EntSelf, GetAttackRange(weapon)));
  };
  findTarget();
  // In hand mode, he strikes an enemy within his reach. If there is none, he takes his weapon again once he has energy.
  const bool canPunch = IsInHandMode() && EntSelf->AttackTarget();
  if (weapon && weapon->isOnCD && !canPunch) return false;
  if (weapon && IsInHandMode() && !canPunch && CheckMP(weapon)) {
    SwitchHand(weapon, Hand::WithWeapon);
    findTarget();
  }
  FaceTarget();
  if (IsInHandMode()) return Punch();

  if (weapon->WpType == WeaponType::Sword) return StartMeleeAttack(*weapon);
  if (weapon->WpType != WeaponType::Gun) return false;
  const Entity* const target = EntSelf->AttackTarget();
  const bool isTooNear =
      target && BareHands() && EntSelf->Position().DistanceTo(target->Position()) <= BareHands()->GetAttackRange();
  if (!isTooNear) return StartShooting(*weapon);
  // One blow with his bare hands, and then he holds his gun again.
  SwitchHand(weapon, Hand::Bare);
  const bool punched = Punch();
  SwitchHand(weapon, Hand::WithWeapon);
  weapon->isOnCD = false;  // after a blow, the gun is ready at once
  return punched;
}

bool CWeaponComp::CheckAttackHand() const {
  const PlayerInput& input = GetPlayer().Input;
  return input.isInputFire && input.IsPressedDown();
}

// He strikes once for each press of the trigger. If he has a target, the blow doesn't wait for the cooldown.
bool CWeaponComp::Punch() {
  if (!CheckAttackHand()) return false;
  EntSelf->ResumeVisible();
  const bool ignoreCD = EntSelf->AttackTarget() != nullptr;
  return AttackSword(BareHands().Get(), ignoreCD);
}

// For a weapon that charges, begins a charge unless one runs. Returns true if the attack only goes on when the charge
// ends, and false if the caller has to go on.
bool CWeaponComp::StartCharge(WeaponData& weapon) {
  if (!weapon.IsCumulateWeapon() || EntSelf->IsInCumulateState) return false;  // no charge, or it runs
  EntSelf->CumulatedTime = 0;
  EntSelf->IsInCumulateState = true;
  if (weapon.NeedPrepare()) return false;  // the caller plays the clip "Prepare" first
  ForceAnim("Cumulate");
  return true;
}

// Starts the clip in which a gun shoots. If a charge or the clip "Prepare" has to come before it, starts that, and
// returns false. A secondary weapon has no clip: true means that its shot can be queued.
bool CWeaponComp::StartShooting(CarriedWeapon& weapon) {
  const AnimatorComp& anim = *EntSelf->AnimComp;
  // --- he may have to wait
  const bool isBoomerangOut =
      weapon.GetRemoteAttackType() == WeaponRemoteAttackType::Boomerang && !EntSelf->WeaponHolded;
  const bool needsNewPress = !weapon.IsAllowLongPress() && !GetPlayer().Input.isInputFire;
  if (isBoomerangOut || needsNewPress || weapon.isOnCD) return false;
  if (weapon.IsMainWeapon && weapon.IsIgnoreCD() && anim.IsAttacking()) return false;  // its clip goes on shooting

  // --- cooldown and energy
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
    if (EntSelf->IsContinusAttackState) EndBeam(&weapon);
    Punch();
    return false;
  }

  // --- a charge, or the clip "Prepare", comes before the shot
  if (weapon.IsCumulateWeapon() && weapon.IsLaserWeapon() && !weapon.isChargeEffectShown) ShowChargeEffect(weapon);
  if (StartCharge(weapon)) return false;
  const AniFSMMachine_entity& machine = *anim.AniFSMMachine;
  if (weapon.NeedPrepare()) {
    if (!machine.IsPreparing() && !machine.IsShooting() && !machine.IsCumulating()) ForceAnim("Prepare");
    return false;
  }

  // --- the shot
  if (weapon.IsLaserWeapon() && !weapon.IsCumulateWeapon() && !EntSelf->IsContinusAttackState) LightBeam(weapon);
  const std::string walkingState = GetPlayer().GetMoveAttackStateName();
  ForceAnim(machine.CurStateName() == "Run" ? walkingState.c_str() : "AttackPrev");
  return true;
}

void CWeaponComp::ExitAttack(WeaponData* weapon) {
  if (!weapon) return;
  HideChargeEffect(*weapon);
  EndBeam(weapon);
}

// --- lasers
// StartShooting() lights the beam of a plain laser, and OnLongPress() that of a laser with a charge. While a beam
// burns, the hero's IsContinusAttackState is true.

void CWeaponComp::LightBeam(WeaponData& weapon) {
  HideChargeEffect(weapon);
  weapon.beam = CreateBulletByID(weapon.GetBulletID(0), weapon.GetCritFac(),
                                 EntSelf->GetBulletCreatePos(EntSelf->Position(), 0), &weapon);
  weapon.beam->ForceResistBullet = weapon.IsResistBullet();
  EntSelf->IsContinusAttackState = true;
}

// A beam costs as much energy as single shots would in the same time. The times of short beams add up, so a player who
// taps pays, too. A beam ends when the hero has too little energy, and when the trigger is released. (OnLongPress()
// ends beams with a charge.)
void CWeaponComp::TickBeam(WeaponData& weapon) {
  if (!EntSelf->IsContinusAttackState || !weapon.IsLaserWeapon()) return;
  weapon.timeSinceBeamPaid += LogicFrameDeltaFP;
  const FP interval = weapon.ShotInterval();
  if (weapon.timeSinceBeamPaid >= interval) {
    weapon.timeSinceBeamPaid -= interval;
    if (!CostMP(&weapon)) {
      EndBeam(&weapon);
      EntSelf->AnimComp->AniFSMMachine->ResumeHistory();  // he stands or runs again
    }
  }
  if (!GetPlayer().IsTriggerFire() && !weapon.IsCumulateWeapon()) EndBeam(&weapon);
}

void CWeaponComp::EndBeam(WeaponData* weapon) {
  if (!weapon) return;
  EntSelf->IsContinusAttackState = false;
  const auto beam = std::exchange(weapon->beam, nullptr);  // null: the weapon had none
  if (!beam) return;
  beam->DisposeAll();
  if (beam->IsLaserBeam()) HideChargeEffect(*weapon);
}

void CWeaponComp::OnLongPress(WeaponData* weapon, bool isPressing) {
  if (!weapon) return;
  if (weapon->IsLaserWeapon() && weapon->IsCumulateWeapon()) {
    if (isPressing && !EntSelf->IsContinusAttackState && CheckMP(weapon)) LightBeam(*weapon);
    if (weapon->wasTriggerHeld && !isPressing) EndBeam(weapon);
  }
  weapon->wasTriggerHeld = isPressing;
}

Ref<BulletBaseEntity> CWeaponComp::CreateBulletByID(int bulletID, FP critFac, TSVector createPos,
                                                    WeaponData* weaponData) {
  const bool isSkill = !weaponData, faceTarget = !isSkill;
  const auto made = WorldMgr::Get()->CreateEntityByTypeID(
      bulletID, ETypeEntity::Bullet, createPos, EntSelf->transform->GetRotation(),
      {.owner = EntSelf, .weaponData = Ref<WeaponData>(weaponData), .faceTarget = faceTarget});
  const Ref<BulletBaseEntity> bullet(dynamic_cast<BulletBaseEntity*>(made.Get()));  // as each entity of this type is
  bullet->Initialize(true);  // true: with the effect at the muzzle
  bullet->AttrSet(Make<BulletAttack>(BulletAttack::Args{.entity = EntSelf,
                                                        .bulletid = bulletID,
                                                        .critFac = critFac,
                                                        .hitEffectID = bullet->HitEffect(),
                                                        .isSkill = isSkill}));
  return bullet;
}

// --- queued shots

// "AttackPrevEnd": the hero's shooting state releases a shot. The argument is the weapon.
void CWeaponComp::OnShotReleased(const std::string&, int, const EventArgs& args) {
  QueueShot(args.empty() ? nullptr : args[0].Entity<WeaponData>());
}

void CWeaponComp::QueueShot(WeaponData* weapon) {
  if (!weapon || weapon->WpType != WeaponType::Gun || weapon->IsLaserWeapon() || IsInHandMode()) return;
  const auto& behavior = weapon->HeroWeapon;
  if (weapon->IsIgnoreCD()) {  // it never cools down, so it fires at once
    if (behavior->AttackCondition() && CostMP(weapon)) behavior->Attack();
    return;
  }
  const bool isBoomerang = weapon->GetRemoteAttackType() == WeaponRemoteAttackType::Boomerang;
  if (isBoomerang && !EntSelf->WeaponHolded) return;  // it still flies
  const FP leastCharge = weapon->GetCumulateAttackMinTime();
  const bool isChargeTooShort = leastCharge > 0 && EntSelf->LastCumulatedTime < leastCharge;
  if (weapon->IsCumulateWeapon() && isChargeTooShort) return;
  if (behavior->AttackCondition()) ++weapon->queuedShots;
}

// Fires a queued shot as soon as the weapon has cooled down.
void CWeaponComp::TickQueuedShots(WeaponData& weapon) {
  if (!IsShotDue(weapon)) return;
  --weapon.queuedShots;
  weapon.lastShotTime = mTimerSys->AliveTime();
  // The shot before this one may have changed the condition.
  if (weapon.HeroWeapon->AttackCondition() && CostMP(&weapon)) weapon.HeroWeapon->Attack();
}

bool CWeaponComp::IsShotDue(const WeaponData& weapon) const {
  return weapon.queuedShots > 0 && mTimerSys->AliveTime() - weapon.lastShotTime >= GetCD(&weapon);
}
