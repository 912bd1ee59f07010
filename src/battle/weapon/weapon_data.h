// One weapon: its row of the config, what is asked of it, and its state while it is carried. Times are seconds, ratios
// 1 for the whole.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "battle/forward.h"
#include "battle/weapon/attack_records.h"
#include "config/tables/weapons.h"

enum class WeaponType { None, Sword, Gun };
enum class WeaponRemoteAttackType {
  Bullet,
  Magic,
  Boomerang,
  CumulateBulletNotAttack,
  CummulateBulletAttack,
  CustomBullets,
  CumulateBulletNotAttack_OnceOne,
  CenterSeparateBullet,
  CenterAroundCumulate,
  SpecialAction,
  CallBullet
};
enum class WeaponSubType { None, Gun, Bow, Fazhang, Boomerang, Cast };
enum class LongPressXuliType { CumulateCompleteNoEmit = 2 };
enum class WeaponAttackAIType { None, AttackAI_Trigger_FollowAttack, AttackAI_Auto_Collider, AttackAI_Auto_AttackOne };

// One hit of a melee swing that is still to come or running: it starts and ends by the world's time.
struct WeaponBindSkillAct {
  FP mStartTime = -1, mEndTime = -1;
  Ref<SkillHitAction> mHitAction;
};

class WeaponData : public Object {
 public:
  WeaponData(int id, Player& owner);
  ~WeaponData() override;

  const int ID;
  const int UID;  // of this one weapon, in this process
  const WeaponType WpType;
  const Row<TWeapon_Remote> RemoteCfg;  // of a gun
  const Row<TWeapon_Near> NearCfg;      // of a melee weapon
  const Weak<Player> EntSelf;
  Ref<::HeroWeapon> HeroWeapon;  // how it fires

  static WeaponType GetTypeByID(int id);
  static bool IsWeapon(int id) { return id >= 80001 && id <= 99999; }
  static bool IsWeaponPart(int id) { return id >= 70001 && id <= 79999; }
  static std::vector<std::string> GetModelPath(int wpID);
  static int GetBulletIdByWeaponId(int wpID);

  // --- state, kept by the weapon component
  FP CDTime = 1, _cd;
  bool isOnCD = false;
  FP FinalSpeed = 1;  // shots a second
  FP LastShootTime, LaserContinueTime, CumulateBulletTime;
  std::vector<WeaponBindSkillAct> skillData;
  Row<TFx_fx> mFxBean, mCumulateAtkFxBean;
  std::vector<Row<TFx_fx>> MoreFxBean;
  std::vector<int> MoreFxDelayFireTime, MoreFxBeanDuration;  // ms
  bool mXuliInited = false, IsLongPress = false, IsCumulateBulletUIShow = false, IsBeThrow = false;
  Ref<BulletBaseEntity> CurBullet;  // the running laser
  Ref<PureEffectEntity> mXuliEffect;
  Ref<EffectEntity> CumulateFullEffect;
  std::vector<Ref<EffectEntity>> ColliderEffect;
  int CumulateVal = 0;  // stored charge
  std::shared_ptr<RemoteAttackExtraData_CumulateAttack> AtkData_CumulateAttack;
  std::vector<int> SkillList, PreloadBullets;

  void SetCd(FP cd) { _cd = cd; }
  void UpdateCd();  // once a logic frame while it cools
  void UpdateCumulateVal(int v) { CumulateVal = v; }
  void OnActiveCumulate();
  void OnDisableCumulate();
  void OnWeaponUseReviveAct();

  // --- kind and behaviour
  WeaponSubType GetSubType() const { return WeaponSubType(Gun(&TWeapon_Remote::iWeaponSubType)); }
  WeaponRemoteAttackType GetRemoteAttackType() const {
    return WeaponRemoteAttackType(Gun(&TWeapon_Remote::iAttackType));
  }
  bool IsLaserWeapon() const { return Gun(&TWeapon_Remote::iBulletType) == 2; }
  bool IsCumulateWeapon() const { return Both(&TWeapon_Remote::iCumulate, &TWeapon_Near::iCumulate) == 1; }
  bool NeedPrepare() const { return Both(&TWeapon_Remote::iPrepare, &TWeapon_Near::iPrepare) == 1; }
  bool IsResistBullet() const { return Both(&TWeapon_Remote::iResistBullet, &TWeapon_Near::iResistBullet) == 1; }
  bool EnableSeparate() const { return Gun(&TWeapon_Remote::iSeparate) == 1; }
  bool EnableContinue() const { return Gun(&TWeapon_Remote::iEnableContinue) > 0; }
  bool IsTraceTarget() const { return Gun(&TWeapon_Remote::iTraceTarget) == 1; }
  bool IsRandomOrder() const { return Gun(&TWeapon_Remote::iRandomOrder) == 1; }
  bool IsIgnoreCD() const { return Gun(&TWeapon_Remote::iIgnoreCD) == 1; }
  bool GetPickWeaponAttack() const { return Gun(&TWeapon_Remote::iPickAutoAttack) > 0; }
  bool NeedAttackEnd() const { return !GunText(&TWeapon_Remote::sAttackEnd).empty(); }
  bool IsReboundBullet() const { return Melee(&TWeapon_Near::iReboundBullet) == 1; }
  bool IsAllowMove() const { return !NearCfg || NearCfg->iAlllowMove == 1; }
  bool IsAttackCanMove() const { return !RemoteCfg || RemoteCfg->iAttackCanMove == 1; }
  bool IsAllowLongPress() const { return !RemoteCfg || RemoteCfg->iAllowLongPress == 1; }
  bool BulletPosUsePlayerInfo() const { return NearCfg || Gun(&TWeapon_Remote::iUseEntPosAsCreate) == 1; }
  bool IsDynamicUseCumulateBulletNum() const { return Gun(&TWeapon_Remote::iDynamicUseCumulateBulletNum) > 0; }
  bool IsDynamicUseCumulateMinBulletNum() const { return RemoteCfg && DynamicUseCumulateMinBulletNum() >= 0; }
  int DynamicUseCumulateMinBulletNum() const { return Gun(&TWeapon_Remote::iDynamicUseCumulateMinBulletNum); }
  int GetSecondWeaponId() const { return Both(&TWeapon_Remote::iSecondaryWeaponID, &TWeapon_Near::iSecondaryWeaponID); }
  bool IsSecondWeapon() const { return GetSecondWeaponId() > 0; }
  bool IsElemWeapon() const { return GetDebuffID() > 0; }
  bool IsInvisibleWeapon() const;

  // --- attack
  FP GetAttackValue() const { return Both(&TWeapon_Remote::iAttack, &TWeapon_Near::iAttack); }
  int GetCritValue() const { return Both(&TWeapon_Remote::iCrit, &TWeapon_Near::iCrit); }
  FP GetCritFac() const { return Thousandths(&TWeapon_Remote::iCritDamage, &TWeapon_Near::iCritDamage); }
  FP GetAttackSpeed() const { return Thousandths(&TWeapon_Remote::iAttackSpeed, &TWeapon_Near::iAttackSpeed); }
  int GetAttackRange() const { return Both(&TWeapon_Remote::iAttackRange, &TWeapon_Near::iAttackRange); }
  bool TryGetInitAttackRange(int& init, int& max, int& duration) const;
  int GetMaxAttackNum() const { return Gun(&TWeapon_Remote::iMaxAttackNum); }
  FP GetBackRatio() const { return FP(Gun(&TWeapon_Remote::iBackRatio)) / 1000; }
  int GetDebuffID() const { return Both(&TWeapon_Remote::iDebuffID, &TWeapon_Near::iDebuffID); }
  int GetCritDebuffID() const;                                                     // may draw
  int GetBulletInterval() const { return Gun(&TWeapon_Remote::iBulletInterval); }  // ms
  int GetFireOffset() const { return Gun(&TWeapon_Remote::iFireOffset); }          // hundredths
  int GetReviveHpVal() const { return Both(&TWeapon_Remote::iReviveHpVal, &TWeapon_Near::iReviveHpVal); }
  int GetMPCost(bool isInCumulateState) const;
  int GetShowMpCost() const;
  int GetXuliCostMp() const { return Both(&TWeapon_Remote::iXuliCostMp, &TWeapon_Near::iXuliCostMp); }

  // --- bullets
  int GetBulletID(int idx) const;         // may draw
  std::vector<int> GetBulletIDs() const;  // may draw
  int GetBulletNum(bool bDynamic) const;
  std::vector<int> GetPreloadBullets() const;
  std::vector<TSVector> GetBulletOffset() const;
  std::vector<TSVector> GetOffsetPos() const;
  std::shared_ptr<ExtraBulletData> GetExtraBulletID() const;
  std::shared_ptr<ExtraBulletData> GetExtraBulletOnCumulateFinish() const;
  std::shared_ptr<CumulativeData> GetCumulativeData() const;

  // --- charge
  int GetShortPressXuliType() const {
    return Both(&TWeapon_Remote::iShortPressXuliType, &TWeapon_Near::iShortPressXuliType);
  }
  int GetLongPressXuliType() const {
    return Both(&TWeapon_Remote::iLongPressXuliType, &TWeapon_Near::iLongPressXuliType);
  }
  int GetLongPressXuliFxId() const {
    return Both(&TWeapon_Remote::iLongPressXuliFxId, &TWeapon_Near::iLongPressXuliFxId);
  }
  std::string_view GetRoleXuliAttr() const { return BothText(&TWeapon_Remote::sXuliAttr, &TWeapon_Near::sXuliAttr); }
  FP GetCumulateEachTime(bool ignoreMinus) const;
  int GetCumulateGridNum() const { return Both(&TWeapon_Remote::iCumulateGridNum, &TWeapon_Near::iCumulateGridNum); }
  FP GetCumulateMaxTime() const {
    return Thousandths(&TWeapon_Remote::iCumulateMaxTime, &TWeapon_Near::iCumulateMaxTime);
  }
  int GetAttackAdd() const { return Both(&TWeapon_Remote::iAttackAdd, &TWeapon_Near::iAttackAdd); }
  FP GetAttackAddMaxTime() const {
    return Thousandths(&TWeapon_Remote::iAttackAddMaxTime, &TWeapon_Near::iAttackAddMaxTime);
  }
  FP GetCumulateAttackMinTime() const;
  FP GetRangeAdd() const { return Gun(&TWeapon_Remote::iRangeAdd); }
  FP GetRangeAddMaxTime() const { return FP(Gun(&TWeapon_Remote::iRangeAddMaxTime)) / 1000; }
  FP GetAddBackRatioByCumulate() const {
    return Thousandths(&TWeapon_Remote::iAddBackRatioByCumulate, &TWeapon_Near::iAddBackRatioByCumulate);
  }
  FP GetDecRandAngleByCumulate() const { return Gun(&TWeapon_Remote::iDecRandAngleByCumulate); }
  FP GetScaleByCumulate() const {
    return Thousandths(&TWeapon_Remote::iScaleByCumulate, &TWeapon_Near::iScaleByCumulate);
  }
  FP GetScaleCumulateInit() const {
    return Thousandths(&TWeapon_Remote::iScaleCumulateInit, &TWeapon_Near::iScaleCumulateInit);
  }
  FP GetWeaponScaleFacByCumulate() const { return FP(Melee(&TWeapon_Near::iWeaponScaleByCumulate)) / 1000; }
  FP GetFxScaleByCumulate() const { return FP(Melee(&TWeapon_Near::iFxScaleByCumulate)) / 1000; }
  int GetCumulateShowUIMode() const {
    return Both(&TWeapon_Remote::iCumulateShowUIMode, &TWeapon_Near::iCumulateShowUIMode);
  }
  int GetCumulateFxID() const { return Both(&TWeapon_Remote::iCumulateFxID, &TWeapon_Near::iCumulateFxID); }
  int GetCumulateFullFxID() const { return Gun(&TWeapon_Remote::iCumulateFullFxID); }
  int GetCumulateAttackFxID() const { return Melee(&TWeapon_Near::iCumulateAttackFxID); }
  FP GetCumulateClipLen(std::string_view stateName) const;
  // What a charge of t seconds is worth.
  bool ReachCumulateMaxTime(FP t) const { return GetCumulateMaxTime() != 0 && t >= GetCumulateMaxTime(); }
  bool ReachCumulateFullTime(FP t) const { return GetAttackAddMaxTime() != 0 && t >= GetAttackAddMaxTime(); }
  int GetCurCumulateGrid(FP t) const;
  int GetAttackAddByTime(FP t) const;
  int GetCritFacAddByTime(FP t) const;
  int GetAttackAddCirtByTime(FP t) const;
  int GetRangeAddByTime(FP t) const;
  FP GetBackRatioAddByTime(FP t) const;
  FP GetDecRandAngleByTime(FP t) const;
  FP GetWeaponScaleByTime(FP t) const;  // on top of its size
  FP GetFxScaleByTime(FP t) const;

  // --- presentation
  int GetFxID() const { return Melee(&TWeapon_Near::iFxID); }
  int GetHittedFxID() const { return Melee(&TWeapon_Near::iHitFxID); }
  int GetPhaseCnt() const { return Melee(&TWeapon_Near::iPhaseCnt); }
  int GetNonePhaseFxDuration() const { return Melee(&TWeapon_Near::iFxDuration); }  // ms
  std::string_view GetMoreFxIDs() const { return NearCfg ? NearCfg->sMoreFxID : std::string_view(); }
  int GetMoreFxIDDurationByIdx(std::size_t idx) const {
    return idx < MoreFxBeanDuration.size() ? MoreFxBeanDuration[idx] : 0;
  }
  int GetMagicCastFxID() const { return Gun(&TWeapon_Remote::iMagicCastFxID); }
  std::vector<std::string> GetAttackBodyFx() const;
  std::vector<std::string> GetPickExFx() const;
  int GetActiveDisableFxId(std::size_t fxIndex) const;
  int GetActiveEffFxId() const { return GetActiveDisableFxId(0); }
  int GetDisableEffFxId() const { return GetActiveDisableFxId(1); }
  std::string GetAnimName(std::string_view sState) const;

  // --- skills, weapon AI, attributes
  std::vector<int> GetAddSkills() const;
  WeaponAttackAIType GetAttackAIType() const {
    return WeaponAttackAIType(Both(&TWeapon_Remote::iWeaponAttackAIType, &TWeapon_Near::iWeaponAttackAIType));
  }
  std::string GetWeaponAIExtraParamsByType(WeaponAttackAIType aiType) const;
  std::string_view GetExtraParam() const { return BothText(&TWeapon_Remote::sExtraParam, &TWeapon_Near::sExtraParam); }
  std::string_view GetAttackExtraParam() const { return GunText(&TWeapon_Remote::sExtraAttackParam); }
  std::string_view GetAddAttrStr() const { return GunText(&TWeapon_Remote::sAddAttrPerSec); }
  FP GetAddAttrMaxTime() const { return FP(Gun(&TWeapon_Remote::iAddAttrMaxTime)) / 1000; }
  FP GetAddAttrInterval() const { return FP(Gun(&TWeapon_Remote::iAddAttrInterval)) / 1000; }

 protected:
  void OnCreated() override;  // the hero weapon may ask for everything

  // A value of the weapon's row; 0 or an empty text without one.
  int Gun(int32_t TWeapon_Remote::*field) const { return RemoteCfg ? RemoteCfg.Get()->*field : 0; }
  int Melee(int32_t TWeapon_Near::*field) const { return NearCfg ? NearCfg.Get()->*field : 0; }
  int Both(int32_t TWeapon_Remote::*gun, int32_t TWeapon_Near::*melee) const {
    return RemoteCfg ? Gun(gun) : Melee(melee);
  }
  FP Thousandths(int32_t TWeapon_Remote::*gun, int32_t TWeapon_Near::*melee) const {
    return FP(Both(gun, melee)) / 1000;
  }
  std::string_view GunText(std::string_view TWeapon_Remote::*field) const {
    return RemoteCfg ? RemoteCfg.Get()->*field : std::string_view();
  }
  std::string_view BothText(std::string_view TWeapon_Remote::*gun, std::string_view TWeapon_Near::*melee) const {
    return NearCfg ? NearCfg.Get()->*melee : GunText(gun);
  }

 private:
  FP ChargedSteps(FP t) const;
  FP ChargeTimeLeft(FP least) const;
};
