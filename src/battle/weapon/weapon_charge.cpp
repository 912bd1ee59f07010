// Weapons that charge: what a charge adds to an attack, how it grows, and how the player sees it. There are three
// kinds:
// - most weapons charge while the trigger is held. The state "Cumulate" measures the time (entity/charge_states.cpp)
// - some guns store shots while the trigger is free: TickStoredShots()
// - some guns charge by shooting: HeroGun::AttackCumulate()
#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/effects.h"
#include "config/tables/weapons.h"
#include "platform/text.h"
#include "shell/events/hud.h"
#include "shell/events/views.h"
#include "shell/post.h"

// --- what a charge of t seconds adds

// 0.7 if the hero's attributes shorten his charges by 30 %. They can't shorten them by more than half.
FP WeaponData::ChargeTimeFactor() const {
  const FP limit = FP(CAttributeBase::MAX_CUMULATE_DUR) / 10000;
  return 1 - Min(EntSelf->DataEntity->attribute->CumulateDur_MinusPercent.Value(), limit);
}

FP WeaponData::GetCumulateEachTime() const {
  return Thousandths(&TWeapon_Remote::iCumulateEachTime, &TWeapon_Near::iCumulateEachTime) * ChargeTimeFactor();
}

FP WeaponData::GetCumulateAttackMinTime() const {
  return Thousandths(&TWeapon_Remote::iCumulateAttackMinTime, &TWeapon_Near::iCumulateAttackMinTime) *
         ChargeTimeFactor();
}

// With fractions: 1.5 in the middle of the second step. The steps stop at GetAttackAddMaxTime() and with the last step.
FP WeaponData::ChargedSteps(FP t) const {
  const FP stepTime = GetCumulateEachTime();  // 0: the charge has no steps
  return stepTime <= 0 ? FP(0) : Min(Clamp(t, 0, GetAttackAddMaxTime()) / stepTime, GetCumulateGridNum());
}

int WeaponData::GetCurCumulateGrid(FP t) const {
  const FP stepTime = GetCumulateEachTime();
  return stepTime <= 0 ? 0 : (t / stepTime).Floor();
}

int WeaponData::GetAttackAddByTime(FP t) const { return (FP(GetAttackAdd()) * ChargedSteps(t)).Floor(); }
FP WeaponData::GetCritFacAddByTime(FP t) const {
  return FP(GunCell(&TWeapon_Remote::iCumulateAttackAddCritDamage)) / 1000 * ChargedSteps(t);
}
FP WeaponData::GetAttackAddCirtByTime(FP t) const {
  return FP(GunCell(&TWeapon_Remote::iCumulateAttackAddCirt)) / 10000 * ChargedSteps(t);
}
int WeaponData::GetRangeAddByTime(FP t) const { return (GetRangeAdd() * Clamp(t, 0, GetRangeAddMaxTime())).Ceil(); }
FP WeaponData::GetBackRatioAddByTime(FP t) const {
  return (GetAddBackRatioByCumulate() * Clamp(t, 0, GetAttackAddMaxTime())).Ceil();
}
FP WeaponData::GetDecRandAngleByTime(FP t) const { return (GetDecRandAngleByCumulate() * t).Ceil(); }

// How much a melee weapon grows, on top of its own size.
FP WeaponData::GetWeaponScaleByTime(FP t) const {
  return WpType == WeaponType::Sword ? GetWeaponScaleFacByCumulate() * Clamp(t, 0, GetAttackAddMaxTime()) : FP(1);
}
FP WeaponData::GetFxScaleByTime(FP t) const { return 1 + GetFxScaleByCumulate() * Clamp(t, 0, GetAttackAddMaxTime()); }

std::optional<FP> WeaponData::GetBulletScaleByTime(FP t) const {
  constexpr FP smallest = 0.2_fp;
  const FP growth = GetScaleByCumulate();
  if (growth <= 0) return {};
  const FP fullTime = GetCumulateEachTime() * GetCumulateGridNum();
  const FP grown = fullTime > 0 ? growth * Clamp(t, 0, fullTime) / fullTime : FP(0);
  return Max(GetScaleCumulateInit() + grown, smallest);
}

FP WeaponData::GetCumulateClipLen(std::string_view stateName) const {
  const struct {
    std::string_view state;
    int length;
  } clips[] = {
      {"Prepare", EitherCell(&TWeapon_Remote::iPrepareClipLen, &TWeapon_Near::iPrepareClipLen)},
      {"Cumulate", EitherCell(&TWeapon_Remote::iCumulateClipLen, &TWeapon_Near::iCumulateClipLen)},
      {"FowardPrepare", EitherCell(&TWeapon_Remote::iPrepareClipLenFoward, &TWeapon_Near::iPrepareClipLenFoward)},
      {"FowardCumulate", EitherCell(&TWeapon_Remote::iCumulateClipLenFoward, &TWeapon_Near::iCumulateClipLenFoward)},
      {"BackPrepare", EitherCell(&TWeapon_Remote::iPrepareClipLenBack, &TWeapon_Near::iPrepareClipLenBack)},
      {"BackCumulate", EitherCell(&TWeapon_Remote::iCumulateClipLenBack, &TWeapon_Near::iCumulateClipLenBack)},
      {"AttackEnd", GunCell(&TWeapon_Remote::iAttackEndClipLen)}};
  for (const auto& clip : clips) {
    if (clip.state == stateName) return FP(clip.length) / 1000;
  }
  return 0;
}

// --- how a charge grows

bool WeaponData::FiresStoredShotsSingly() const {
  return GetRemoteAttackType() == WeaponRemoteAttackType::CumulateBulletNotAttack_OnceOne;
}
bool WeaponData::StoresShots() const {
  return FiresStoredShotsSingly() || GetRemoteAttackType() == WeaponRemoteAttackType::CumulateBulletNotAttack;
}
FP WeaponData::GetStoringTime() const { return FiresStoredShotsSingly() ? GetCumulateEachTime() : ShotInterval(); }
int WeaponData::GetMostStoredShots() const { return FiresStoredShotsSingly() ? GetCumulateGridNum() : GetBulletNum(); }

// Stores shots while the hero neither attacks nor holds the trigger.
void CWeaponComp::TickStoredShots(WeaponData& weapon) {
  if (!weapon.StoresShots()) return;
  if (EntSelf->AnimComp->IsAttacking()) return HideChargeEffect(weapon);
  if (GetPlayer().IsTriggerFire()) return;
  weapon.timeSinceStoredShot += LogicFrameDeltaFP;
  const FP storingTime = weapon.GetStoringTime();
  if (weapon.timeSinceStoredShot < storingTime) return;
  weapon.timeSinceStoredShot -= storingTime;
  const int limit = weapon.GetMostStoredShots();
  if (weapon.CumulateVal >= limit) return;
  SetCumulateInfo(weapon, weapon.CumulateVal + 1);
  if (weapon.CumulateVal == limit) ShowChargeEffect(weapon);  // the player sees that it is full
}

void CWeaponComp::SetCumulateInfo(WeaponData& weapon, int cumulateVal) {
  weapon.UpdateCumulateVal(cumulateVal);
  ShowChargeSteps(weapon, weapon.GetCumulateGridNum());
}

// For guns that charge by shooting. They show a full charge by an effect.
void CWeaponComp::SetCumulateInfoByCumulateAttack(WeaponData& weapon, int cumulateVal) {
  weapon.UpdateCumulateVal(cumulateVal);
  const auto data = weapon.chargeByShooting;
  if (!data) return;
  ShowChargeSteps(weapon, data->GridNum);
  if (const auto shown = std::exchange(weapon.fullChargeEffect, nullptr)) EntSelf->DisposeEffect(shown.Get());
  const bool isFull = cumulateVal == data->GridNum;
  if (isFull && weapon.GetCumulateFullFxID() > 0) {
    weapon.fullChargeEffect = EntSelf->CreatePhysicEffectByID(weapon.GetCumulateFullFxID());
  }
}

void CWeaponComp::ShowChargeSteps(WeaponData& weapon, int maxGridNum) {
  SendChangeCostMpView(dynamic_cast<CarriedWeapon*>(&weapon));
  X2MBridge::Post(LMEvent_CumulateNumChange{
      .View = EntSelf->EntView, .GridNum = weapon.CumulateVal, .MaxGridNum = maxGridNum, .IsShow = true});
}

void CWeaponComp::SetCumulateBulletUIShow(const WeaponData& weapon, bool show) {
  PostChargeBar(weapon, show, weapon.GetStoringTime(), weapon.GetMostStoredShots(), weapon.CumulateVal);
}

// eachTime: s in which a step of the bar fills. fullGrids: steps that are full at the beginning.
void CWeaponComp::PostChargeBar(const WeaponData& weapon, bool show, FP eachTime, int grids, int fullGrids) {
  constexpr int singleGrids = 1;
  X2MBridge::Post(LMEvent_CumulateStateChange{.View = EntSelf->EntView,
                                              .IsEnter = show,
                                              .EachTime = eachTime,
                                              .GridNum = grids,
                                              .IsShow = show,
                                              .ForceSet = weapon.GetCumulateShowUIMode() == singleGrids,
                                              .CurGridNum = fullGrids});
}

// --- a skill's own charge, which grows by itself in the weapon's charge time (skill/shield_spells.cpp)

void CWeaponComp::SetSpellCharge(const WeaponData& weapon, bool on) {
  isSpellCharging = on;
  mTimerSys->RemoveDelay({this, &CWeaponComp::OnCumulateFull});
  const FP eachTime = weapon.GetCumulateEachTime();
  const int grids = weapon.GetCumulateGridNum();
  if (on && grids > 0 && eachTime > 0) {
    mTimerSys->AddDelayToTrrgger({this, &CWeaponComp::OnCumulateFull}, eachTime * grids);
  }
  PostChargeBar(weapon, on, eachTime, grids);
}

// The charge starts again with each weapon that the hero takes in his hand, and after his revival.
void CWeaponComp::RestartSpellCharge() {
  if (isSpellCharging && MainWeapon()) SetSpellCharge(*MainWeapon(), true);
}

// A hero without a weapon or without life gets nothing. RestartSpellCharge() starts the charge again later.
void CWeaponComp::OnCumulateFull(FP) {
  if (MainWeapon() && !EntSelf->IsDead()) EntSelf->DispatchEvent(EntityEvent::CumulateFull, 0);
}

void CWeaponComp::OnCumulateWeaponChange() { X2MBridge::Post(LMEvent_CumulateWeaponChange{.View = EntSelf->EntView}); }

// The extra parameter of the weapon's row is the id of the effect.
void CWeaponComp::ShowChargeEffect(WeaponData& weapon) {
  const auto id = ParseInt(weapon.GetExtraParam());
  if (!id) return;
  HideChargeEffect(weapon);  // a secondary gun that was full stores its shots anew when the main weapon changes
  weapon.isChargeEffectShown = true;
  const auto fx = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(*id);
  if (!fx) return;
  weapon.chargeEffect = WorldMgr::Get()->CreateEffect<PureEffectEntity>(
      {.pos = EntSelf->Position(),
       .rot = EntSelf->transform->GetRotation(),
       .offsetPos = EntSelf->OffsetBullet.empty() ? TSVector() : EntSelf->OffsetBullet[0],
       .effPath = std::string(fx->sPath),
       .caller = EntSelf});
}

void CWeaponComp::HideChargeEffect(WeaponData& weapon) {
  if (const auto effect = std::exchange(weapon.chargeEffect, nullptr)) effect->DisposeAll();
  weapon.isChargeEffectShown = false;
}

// A melee weapon is shown larger while it charges. It is enough if it grows in every second frame.
void CWeaponComp::OnCumulateTimeUpdate() {
  const auto weapon = GetCurWeaponData();
  if (!weapon || weapon->WpType != WeaponType::Sword || WorldMgr::Get()->CurTick % 2 != 0) return;
  SendChangeWeaponScale(*weapon, weapon->GetWeaponScaleByTime(EntSelf->CumulatedTime).ToFloat() + 1);
}

void CWeaponComp::SendChangeWeaponScale(const WeaponData& weapon, float scale) {
  if (weapon.GetWeaponScaleFacByCumulate() == 0) return;
  X2MBridge::Post(LMEvent_ChangeWeaponScale{.View = EntSelf->EntView, .Scale = scale});
}
