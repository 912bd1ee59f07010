// The getters of WeaponData and CarriedWeapon that return one cell of the weapon's row. They have a source of their
// own, so that a new column of the table compiles only this one.
#include "battle/weapon/weapon_normal.h"
#include "config/tables/weapons.h"

// In names, "Cumulate" and "Xuli" both mean the charge of a weapon, and "Grid" is a step of a charge.

WeaponSubType WeaponData::GetSubType() const { return WeaponSubType(GunCell(&TWeapon_Remote::iWeaponSubType)); }
// The cast doesn't check the number, and a weapon without a gun row gets the enumerator for 0.
// ResetCharge() compares the result with CummulateBulletAttack to choose how the charge is set up.
WeaponRemoteAttackType WeaponData::GetRemoteAttackType() const {
  return WeaponRemoteAttackType(GunCell(&TWeapon_Remote::iAttackType));
}
// Without a gun row the cell reads as 0, so a melee weapon is never a laser. ChangeAnims() counts
// a laser as a gun without single shots and stops a hero who is shooting when he gets one.
bool WeaponData::IsLaserWeapon() const {
  constexpr int laser = 2;
  return GunCell(&TWeapon_Remote::iBulletType) == laser;
}
// Only exactly 1 means yes, so a weapon without either row has no charge.
bool WeaponData::IsCumulateWeapon() const {
  return EitherCell(&TWeapon_Remote::iCumulate, &TWeapon_Near::iCumulate) == 1;
}
bool WeaponData::NeedPrepare() const { return EitherCell(&TWeapon_Remote::iPrepare, &TWeapon_Near::iPrepare) == 1; }
bool WeaponData::IsResistBullet() const {
  return EitherCell(&TWeapon_Remote::iResistBullet, &TWeapon_Near::iResistBullet) == 1;
}
bool WeaponData::EnableSeparate() const { return GunCell(&TWeapon_Remote::iSeparate) == 1; }
// Any positive number means yes here, while EnableSeparate() takes only 1: a cell with 2 would be
// on here and off there.
bool WeaponData::EnableContinue() const { return GunCell(&TWeapon_Remote::iEnableContinue) > 0; }
// WeaponCreateBullet() then hands the bullet the player's current attack target, which may be
// null.
bool WeaponData::IsTraceTarget() const { return GunCell(&TWeapon_Remote::iTraceTarget) == 1; }
bool WeaponData::IsRandomOrder() const { return GunCell(&TWeapon_Remote::iRandomOrder) == 1; }
bool WeaponData::IsIgnoreCD() const { return GunCell(&TWeapon_Remote::iIgnoreCD) == 1; }
bool WeaponData::GetPickWeaponAttack() const { return GunCell(&TWeapon_Remote::iPickAutoAttack) > 0; }
bool WeaponData::NeedAttackEnd() const { return !GunText(&TWeapon_Remote::sAttackEnd).empty(); }
bool WeaponData::IsReboundBullet() const { return MeleeCell(&TWeapon_Near::iReboundBullet) == 1; }
// A missing row means yes here, unlike in the flags above. MeleeCell() can't serve, since its 0
// for a missing row would forbid a gun's owner to move.
bool WeaponData::IsAllowMove() const { return !NearCfg || NearCfg->iAlllowMove == 1; }
// The same default for the other kind: without a gun row nothing is restricted, but a gun row with
// 0 says no.
bool WeaponData::IsAttackCanMove() const { return !RemoteCfg || RemoteCfg->iAttackCanMove == 1; }
bool WeaponData::IsAllowLongPress() const { return !RemoteCfg || RemoteCfg->iAllowLongPress == 1; }
// A melee row decides this alone, whatever the gun column says. If true, WeaponCreateBullet()
// leaves the bullet where it was created; if false, it moves the bullet to the muzzle position
// worked out from the start of the volley.
bool WeaponData::BulletPosUsePlayerInfo() const { return NearCfg || GunCell(&TWeapon_Remote::iUseEntPosAsCreate) == 1; }
bool WeaponData::IsDynamicUseCumulateBulletNum() const {
  return GunCell(&TWeapon_Remote::iDynamicUseCumulateBulletNum) > 0;
}
int WeaponData::DynamicUseCumulateMinBulletNum() const {
  return GunCell(&TWeapon_Remote::iDynamicUseCumulateMinBulletNum);
}
// 0 means that the weapon brings no secondary weapon: OnSecondaryWeaponChanged() skips it and
// looks at the next slot.
int WeaponData::GetSecondWeaponId() const {
  return EitherCell(&TWeapon_Remote::iSecondaryWeaponID, &TWeapon_Near::iSecondaryWeaponID);
}
// The cell is used as it is, whereas the crit factor below is stored in thousandths: 1500 there
// becomes 1.5.
FP WeaponData::GetAttackValue() const { return EitherCell(&TWeapon_Remote::iAttack, &TWeapon_Near::iAttack); }
int WeaponData::GetCritValue() const { return EitherCell(&TWeapon_Remote::iCrit, &TWeapon_Near::iCrit); }
FP WeaponData::GetCritFac() const { return Thousandths(&TWeapon_Remote::iCritDamage, &TWeapon_Near::iCritDamage); }
FP WeaponData::GetAttackSpeed() const {
  return Thousandths(&TWeapon_Remote::iAttackSpeed, &TWeapon_Near::iAttackSpeed);
}
int WeaponData::GetAttackRange() const {
  return EitherCell(&TWeapon_Remote::iAttackRange, &TWeapon_Near::iAttackRange);
}
int WeaponData::GetMaxAttackNum() const { return GunCell(&TWeapon_Remote::iMaxAttackNum); }
// The conversion to FP comes before the division, as 250 / 1000 in integers would be 0 instead of
// 0.25. WeaponCreateBullet() adds the charge bonus and the share from the bullet's own row to
// this.
FP WeaponData::GetBackRatio() const { return FP(GunCell(&TWeapon_Remote::iBackRatio)) / 1000; }
// WeaponCreateBullet() adds a debuff and marks the attack as elemental only from 1 upwards.
int WeaponData::GetDebuffID() const { return EitherCell(&TWeapon_Remote::iDebuffID, &TWeapon_Near::iDebuffID); }
int WeaponData::GetBulletInterval() const { return GunCell(&TWeapon_Remote::iBulletInterval); }
// In hundredths of a metre, since WeaponCreateBullet() divides it by 100: 30 pushes the hero 0.3 m
// forward, -30 pushes him 0.3 m back, and this for each bullet.
int WeaponData::GetFireOffset() const { return GunCell(&TWeapon_Remote::iFireOffset); }
int WeaponData::GetReviveHpVal() const {
  return EitherCell(&TWeapon_Remote::iReviveHpVal, &TWeapon_Near::iReviveHpVal);
}
int WeaponData::GetXuliCostMp() const { return EitherCell(&TWeapon_Remote::iXuliCostMp, &TWeapon_Near::iXuliCostMp); }
int WeaponData::GetShortPressXuliType() const {
  return EitherCell(&TWeapon_Remote::iShortPressXuliType, &TWeapon_Near::iShortPressXuliType);
}
int WeaponData::GetLongPressXuliType() const {
  return EitherCell(&TWeapon_Remote::iLongPressXuliType, &TWeapon_Near::iLongPressXuliType);
}
int WeaponData::GetLongPressXuliFxId() const {
  return EitherCell(&TWeapon_Remote::iLongPressXuliFxId, &TWeapon_Near::iLongPressXuliFxId);
}
std::string_view WeaponData::GetRoleXuliAttr() const {
  return EitherText(&TWeapon_Remote::sXuliAttr, &TWeapon_Near::sXuliAttr);
}
int WeaponData::GetCumulateGridNum() const {
  return EitherCell(&TWeapon_Remote::iCumulateGridNum, &TWeapon_Near::iCumulateGridNum);
}
FP WeaponData::GetCumulateMaxTime() const {
  return Thousandths(&TWeapon_Remote::iCumulateMaxTime, &TWeapon_Near::iCumulateMaxTime);
}
int WeaponData::GetAttackAdd() const { return EitherCell(&TWeapon_Remote::iAttackAdd, &TWeapon_Near::iAttackAdd); }
FP WeaponData::GetAttackAddMaxTime() const {
  return Thousandths(&TWeapon_Remote::iAttackAddMaxTime, &TWeapon_Near::iAttackAddMaxTime);
}
// The bonus is a plain number, but the time that belongs to it, in the next getter, is stored in
// thousandths.
FP WeaponData::GetRangeAdd() const { return GunCell(&TWeapon_Remote::iRangeAdd); }
FP WeaponData::GetRangeAddMaxTime() const { return FP(GunCell(&TWeapon_Remote::iRangeAddMaxTime)) / 1000; }
FP WeaponData::GetAddBackRatioByCumulate() const {
  return Thousandths(&TWeapon_Remote::iAddBackRatioByCumulate, &TWeapon_Near::iAddBackRatioByCumulate);
}
FP WeaponData::GetDecRandAngleByCumulate() const { return GunCell(&TWeapon_Remote::iDecRandAngleByCumulate); }
FP WeaponData::GetScaleByCumulate() const {
  return Thousandths(&TWeapon_Remote::iScaleByCumulate, &TWeapon_Near::iScaleByCumulate);
}
FP WeaponData::GetScaleCumulateInit() const {
  return Thousandths(&TWeapon_Remote::iScaleCumulateInit, &TWeapon_Near::iScaleCumulateInit);
}
FP WeaponData::GetWeaponScaleFacByCumulate() const {
  return FP(MeleeCell(&TWeapon_Near::iWeaponScaleByCumulate)) / 1000;
}
FP WeaponData::GetFxScaleByCumulate() const { return FP(MeleeCell(&TWeapon_Near::iFxScaleByCumulate)) / 1000; }
int WeaponData::GetCumulateShowUIMode() const {
  return EitherCell(&TWeapon_Remote::iCumulateShowUIMode, &TWeapon_Near::iCumulateShowUIMode);
}
int WeaponData::GetCumulateFxID() const {
  return EitherCell(&TWeapon_Remote::iCumulateFxID, &TWeapon_Near::iCumulateFxID);
}
int WeaponData::GetCumulateFullFxID() const { return GunCell(&TWeapon_Remote::iCumulateFullFxID); }
int WeaponData::GetCumulateAttackFxID() const { return MeleeCell(&TWeapon_Near::iCumulateAttackFxID); }
int WeaponData::GetFxID() const { return MeleeCell(&TWeapon_Near::iFxID); }
int WeaponData::GetHittedFxID() const { return MeleeCell(&TWeapon_Near::iHitFxID); }
// Deactivate() sees a combo only if this is above 1. A gun has 0 here, so changing it never ends a
// combo.
int WeaponData::GetPhaseCnt() const { return MeleeCell(&TWeapon_Near::iPhaseCnt); }
int WeaponData::GetNonePhaseFxDuration() const { return MeleeCell(&TWeapon_Near::iFxDuration); }
std::string_view WeaponData::GetMoreFxIDs() const { return NearCfg ? NearCfg->sMoreFxID : std::string_view(); }
int WeaponData::GetMagicCastFxID() const { return GunCell(&TWeapon_Remote::iMagicCastFxID); }
WeaponAttackAIType WeaponData::GetAttackAIType() const {
  return WeaponAttackAIType(EitherCell(&TWeapon_Remote::iWeaponAttackAIType, &TWeapon_Near::iWeaponAttackAIType));
}
std::string_view WeaponData::GetExtraParam() const {
  return EitherText(&TWeapon_Remote::sExtraParam, &TWeapon_Near::sExtraParam);
}
std::string_view WeaponData::GetAttackExtraParam() const { return GunText(&TWeapon_Remote::sExtraAttackParam); }
std::string_view WeaponData::GetAddAttrStr() const { return GunText(&TWeapon_Remote::sAddAttrPerSec); }
FP WeaponData::GetAddAttrMaxTime() const { return FP(GunCell(&TWeapon_Remote::iAddAttrMaxTime)) / 1000; }
FP WeaponData::GetAddAttrInterval() const { return FP(GunCell(&TWeapon_Remote::iAddAttrInterval)) / 1000; }
// Returns 0 if the weapon has no gun row, so the getters built on it can be called for a melee
// weapon, too. A caller can't tell a missing row from a cell that holds 0.
int WeaponData::GunCell(int32_t TWeapon_Remote::*field) const { return RemoteCfg ? RemoteCfg.Get()->*field : 0; }
int WeaponData::MeleeCell(int32_t TWeapon_Near::*field) const { return NearCfg ? NearCfg.Get()->*field : 0; }
// The gun row wins if there is one, even if its cell is 0. With neither row the result is 0, by
// way of MeleeCell().
int WeaponData::EitherCell(int32_t TWeapon_Remote::*gun, int32_t TWeapon_Near::*melee) const {
  return RemoteCfg ? GunCell(gun) : MeleeCell(melee);
}
// EitherCell() returns an int, so it has to become FP before the division: 1250 gives 1.25, not 1.
FP WeaponData::Thousandths(int32_t TWeapon_Remote::*gun, int32_t TWeapon_Near::*melee) const {
  return FP(EitherCell(gun, melee)) / 1000;
}
// The view doesn't own its characters, so it is valid only as long as the text behind the row's
// cell. A missing row gives an empty view, just like an empty cell.
std::string_view WeaponData::GunText(std::string_view TWeapon_Remote::*field) const {
  return RemoteCfg ? RemoteCfg.Get()->*field : std::string_view();
}
// This asks for the melee row first, while EitherCell() asks for the gun row first. The order
// makes no difference as long as a weapon has at most one of the two.
std::string_view WeaponData::EitherText(std::string_view TWeapon_Remote::*gun,
                                        std::string_view TWeapon_Near::*melee) const {
  return NearCfg ? NearCfg.Get()->*melee : GunText(gun);
}

int CarriedWeapon::GetTransforSuperiorWeapon() const {
  return EitherCell(&TWeapon_Remote::iTransforSuperiorWeapon, &TWeapon_Near::iTransforSuperiorWeapon);
}
// ChangeTransforWeaponNext() passes this ID to Replace2NewWeapon(). Below 1 there is no next form,
// and it logs an error and keeps the weapon.
int CarriedWeapon::GetTransforNextWeapon() const {
  return EitherCell(&TWeapon_Remote::iTransforNextWeapon, &TWeapon_Near::iTransforNextWeapon);
}
