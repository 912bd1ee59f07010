// Weapons that charge: what a charge adds to an attack, how it grows, and how the player sees it. A charge grows while
// the trigger is held, by itself (stored shots), or with each shot. gun_volleys.cpp has what a shot takes from it.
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
int WeaponData::GetCritFacAddByTime(FP t) const {
  return (FP(GunCell(&TWeapon_Remote::iCumulateAttackAddCritDamage)) / 1000 * ChargedSteps(t)).Floor();
}
int WeaponData::GetAttackAddCirtByTime(FP t) const {
  return (FP(GunCell(&TWeapon_Remote::iCumulateAttackAddCirt)) / 10000 * ChargedSteps(t)).Floor();
}
int WeaponData::GetRangeAddByTime(FP t) const { return (GetRangeAdd() * Clamp(t, 0, GetRangeAddMaxTime())).Ceil(); }
FP WeaponData::GetBackRatioAddByTime(FP t) const {
  return (GetAddBackRatioByCumulate() * Clamp(t, 0, GetAttackAddMaxTime())).Ceil();
}
FP WeaponData::GetDecRandAngleByTime(FP t) const { return (GetDecRandAngleByCumulate() * t).Ceil(); }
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

// A gun that stores shots gets another one after each interval, while the hero neither attacks nor holds the trigger.
void CWeaponComp::TickCumulateBullet(WeaponData& weapon) {
  const WeaponRemoteAttackType type = weapon.GetRemoteAttackType();
  const bool firesSingly = type == WeaponRemoteAttackType::CumulateBulletNotAttack_OnceOne;
  const bool storesShots = firesSingly || type == WeaponRemoteAttackType::CumulateBulletNotAttack;
  if (!storesShots) return;
  if (EntSelf->AnimComp->IsAttacking()) return DisposeXuliEffect(weapon);
  if (GetPlayer().IsTriggerFire()) return;
  weapon.CumulateBulletTime += LogicFrameDeltaFP;
  const FP interval = firesSingly ? weapon.GetCumulateEachTime() : weapon.ShotInterval();
  if (weapon.CumulateBulletTime < interval) return;
  weapon.CumulateBulletTime -= interval;
  const int limit = firesSingly ? weapon.GetCumulateGridNum() : weapon.GetBulletNum();
  if (weapon.CumulateVal >= limit) return;
  SetCumulateInfo(weapon, weapon.CumulateVal + 1);
  if (weapon.CumulateVal == limit) CreateXuliEffect(weapon);  // shows that it is full
}

void CWeaponComp::SetCumulateInfo(WeaponData& weapon, int cumulateVal) {
  weapon.UpdateCumulateVal(cumulateVal);
  OnCumulateInfoChange(weapon, weapon.GetCumulateGridNum());
}

// For guns whose charge grows with each shot. A full charge is shown by an effect.
void CWeaponComp::SetCumulateInfoByCumulateAttack(WeaponData& weapon, int cumulateVal) {
  weapon.UpdateCumulateVal(cumulateVal);
  const auto data = weapon.AtkData_CumulateAttack;
  if (!data) return;
  OnCumulateInfoChange(weapon, data->GridNum);
  if (const auto shown = std::exchange(weapon.CumulateFullEffect, nullptr)) EntSelf->DisposeEffect(shown.Get());
  if (data->GridNum == cumulateVal && weapon.GetCumulateFullFxID() > 0) {
    weapon.CumulateFullEffect = EntSelf->CreatePhysicEffectByID(weapon.GetCumulateFullFxID());
  }
}

void CWeaponComp::OnCumulateInfoChange(WeaponData& weapon, int maxGridNum) {
  SendChangeCostMpView(dynamic_cast<CarriedWeapon*>(&weapon));
  X2MBridge::Post(LMEvent_CumulateNumChange{
      .View = EntSelf->EntView, .GridNum = weapon.CumulateVal, .MaxGridNum = maxGridNum, .IsShow = true});
}

void CWeaponComp::SetCumulateBulletUIShow(const WeaponData& weapon, bool show, int fullGrids) {
  if (weapon.GetRemoteAttackType() == WeaponRemoteAttackType::CumulateBulletNotAttack_OnceOne) {
    PostChargeBar(weapon, show, weapon.GetCumulateEachTime(), weapon.GetCumulateGridNum(), fullGrids);
  } else {  // the bar fills one frame early
    PostChargeBar(weapon, show, weapon.ShotInterval() - LogicFrameDeltaFP, weapon.GetBulletNum(), fullGrids);
  }
}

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
  if (isSpellCharging && CurData()) SetSpellCharge(*CurData(), true);
}

// A hero without a weapon or without life gets nothing. RestartSpellCharge() starts the charge again later.
void CWeaponComp::OnCumulateFull(FP) {
  if (CurData() && !EntSelf->IsDead()) EntSelf->DispatchEvent(EntityEvent::CumulateFull, 0);
}

void CWeaponComp::OnCumulateWeaponChange() { X2MBridge::Post(LMEvent_CumulateWeaponChange{.View = EntSelf->EntView}); }

// Xuli: the charge of the weapon. The extra parameter of its row is the id of the effect.
void CWeaponComp::CreateXuliEffect(WeaponData& weapon) {
  const auto id = ParseInt(weapon.GetExtraParam());
  if (!id) return;
  weapon.mXuliInited = true;
  const auto fx = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(*id);
  if (!fx) return;
  weapon.mXuliEffect = WorldMgr::Get()->CreateEffect<PureEffectEntity>(
      {.pos = EntSelf->Position(),
       .rot = EntSelf->transform->GetRotation(),
       .offsetPos = EntSelf->OffsetBullet.empty() ? TSVector() : EntSelf->OffsetBullet[0],
       .effPath = std::string(fx->sPath),
       .caller = EntSelf});
}

void CWeaponComp::DisposeXuliEffect(WeaponData& weapon) {
  if (const auto effect = std::exchange(weapon.mXuliEffect, nullptr)) effect->DisposeAll();
  weapon.mXuliInited = false;
}

// A melee weapon is shown larger while it charges. Every second frame is enough.
void CWeaponComp::OnCumulateTimeUpdate() {
  const auto weapon = GetCurWeaponData();
  if (!weapon || weapon->WpType != WeaponType::Sword || WorldMgr::Get()->CurTick % 2 != 0) return;
  SendChangeWeaponScale(*weapon, weapon->GetWeaponScaleByTime(EntSelf->CumulatedTime).ToFloat() + 1);
}

void CWeaponComp::SendChangeWeaponScale(const WeaponData& weapon, float scale) {
  if (weapon.GetWeaponScaleFacByCumulate() == 0) return;
  X2MBridge::Post(LMEvent_ChangeWeaponScale{.View = EntSelf->EntView, .Scale = scale});
}
