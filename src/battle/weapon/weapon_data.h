// One weapon: its row of the config, what is asked of it, and its state while it is carried. Times are seconds, ratios
// 1 for the whole.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "battle/forward.h"
#include "battle/weapon/attack_records.h"
#include "config/records.h"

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

// An effect of a swing beside its first one. It hits, too.
struct SwingFx {
  Row<TFx_fx> row;
  int duration = 0, delay = 0;  // ms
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
  static constexpr FP CDTime = 1;  // s: what a shot takes at the speed 1
  FP _cd, LastShootTime;
  bool isOnCD = false;
  FP FinalSpeed = 1;                                                          // shots a second
  FP ShotTime() const { return 1 / (FinalSpeed != 0 ? FinalSpeed : FP(1)); }  // s
  // a laser's beam: weapon_attack.cpp
  Ref<BulletBaseEntity> CurBullet;  // none: it does not burn
  FP LaserContinueTime;             // s, since its hero paid for it
  bool IsLongPress = false;
  // its swings: weapon_swings.cpp
  Row<TFx_fx> mFxBean, mCumulateAtkFxBean;
  std::vector<SwingFx> MoreFxBean;
  std::vector<WeaponBindSkillAct> skillData;
  // its charge: weapon_charge.cpp
  int CumulateVal = 0;    // stored
  FP CumulateBulletTime;  // s, since the last one was stored
  std::shared_ptr<RemoteAttackExtraData_CumulateAttack> AtkData_CumulateAttack;
  bool mXuliInited = false, IsCumulateBulletUIShow = false;
  Ref<PureEffectEntity> mXuliEffect;
  Ref<EffectEntity> CumulateFullEffect;
  // what came with it, and goes with it: weapon_changes.cpp
  std::vector<int> SkillList, PreloadBullets;
  std::vector<Ref<EffectEntity>> ColliderEffect;
  bool IsBeThrow = false;

  void SetCd(FP cd) { _cd = cd; }
  void UpdateCd();  // once a logic frame while it cools
  void UpdateCumulateVal(int v) { CumulateVal = v; }
  void OnActiveCumulate();
  void OnDisableCumulate();
  void OnWeaponUseReviveAct();

  // --- what its row says, cell by cell: weapon_cells.cpp
  // --- kind and behaviour
  WeaponSubType GetSubType() const;
  WeaponRemoteAttackType GetRemoteAttackType() const;
  bool IsLaserWeapon() const;
  bool IsCumulateWeapon() const;
  bool NeedPrepare() const;
  bool IsResistBullet() const;
  bool EnableSeparate() const;
  bool EnableContinue() const;
  bool IsTraceTarget() const;
  bool IsRandomOrder() const;
  bool IsIgnoreCD() const;
  bool GetPickWeaponAttack() const;
  bool NeedAttackEnd() const;
  bool IsReboundBullet() const;
  bool IsAllowMove() const;
  bool IsAttackCanMove() const;
  bool IsAllowLongPress() const;
  bool BulletPosUsePlayerInfo() const;
  bool IsDynamicUseCumulateBulletNum() const;
  bool IsDynamicUseCumulateMinBulletNum() const { return RemoteCfg && DynamicUseCumulateMinBulletNum() >= 0; }
  int DynamicUseCumulateMinBulletNum() const;
  int GetSecondWeaponId() const;
  bool IsSecondWeapon() const { return GetSecondWeaponId() > 0; }
  bool IsElemWeapon() const { return GetDebuffID() > 0; }
  bool IsInvisibleWeapon() const;

  // --- attack
  FP GetAttackValue() const;
  int GetCritValue() const;
  FP GetCritFac() const;
  FP GetAttackSpeed() const;
  int GetAttackRange() const;
  bool TryGetInitAttackRange(int& init, int& max, int& duration) const;
  int GetMaxAttackNum() const;
  FP GetBackRatio() const;
  int GetDebuffID() const;
  int GetCritDebuffID() const;    // may draw
  int GetBulletInterval() const;  // ms
  int GetFireOffset() const;      // hundredths
  int GetReviveHpVal() const;
  int GetMPCost() const;  // weapon_attack.cpp
  int GetShowMpCost() const;
  int GetXuliCostMp() const;

  // --- bullets
  int GetBulletID(int idx) const;         // may draw
  std::vector<int> GetBulletIDs() const;  // may draw
  int GetBulletNum() const;
  int BulletsPerShot() const;  // GetBulletNum(), or as many as the gun has stored
  std::vector<int> GetPreloadBullets() const;
  std::vector<TSVector> GetBulletOffset() const;
  std::vector<TSVector> GetOffsetPos() const;
  std::shared_ptr<ExtraBulletData> GetExtraBulletID() const;
  std::shared_ptr<ExtraBulletData> GetExtraBulletOnCumulateFinish() const;

  // --- charge
  int GetLongPressXuliType() const;
  int GetLongPressXuliFxId() const;
  std::string_view GetRoleXuliAttr() const;
  FP GetCumulateEachTime() const;
  int GetCumulateGridNum() const;
  FP GetCumulateMaxTime() const;
  int GetAttackAdd() const;
  FP GetAttackAddMaxTime() const;
  FP GetCumulateAttackMinTime() const;
  FP GetRangeAdd() const;
  FP GetRangeAddMaxTime() const;
  FP GetAddBackRatioByCumulate() const;
  FP GetDecRandAngleByCumulate() const;
  FP GetScaleByCumulate() const;
  FP GetScaleCumulateInit() const;
  FP GetWeaponScaleFacByCumulate() const;
  FP GetFxScaleByCumulate() const;
  int GetCumulateShowUIMode() const;
  int GetCumulateFxID() const;
  int GetCumulateFullFxID() const;
  int GetCumulateAttackFxID() const;
  FP GetCumulateClipLen(std::string_view stateName) const;
  // What a charge of t seconds is worth (weapon_charge.cpp).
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
  std::optional<FP> GetBulletScaleByTime(FP t) const;  // none: it keeps its size

  // --- presentation
  int GetFxID() const;
  int GetHittedFxID() const;
  int GetPhaseCnt() const;
  int GetNonePhaseFxDuration() const;  // ms
  std::string_view GetMoreFxIDs() const;
  int GetMoreFxIDDurationByIdx(std::size_t idx) const {  // nothing here calls it
    return idx < MoreFxBean.size() ? MoreFxBean[idx].duration : 0;
  }
  int GetMagicCastFxID() const;
  std::vector<std::string> GetAttackBodyFx() const;
  std::vector<std::string> GetPickExFx() const;
  int GetActiveDisableFxId(std::size_t fxIndex) const;
  int GetActiveEffFxId() const { return GetActiveDisableFxId(0); }
  int GetDisableEffFxId() const { return GetActiveDisableFxId(1); }
  std::string GetAnimName(std::string_view sState) const;

  // --- skills, weapon AI, attributes
  std::vector<int> GetAddSkills() const;
  WeaponAttackAIType GetAttackAIType() const;
  std::string GetWeaponAIExtraParamsByType(WeaponAttackAIType aiType) const;
  std::string_view GetExtraParam() const;
  std::string_view GetAttackExtraParam() const;
  std::string_view GetAddAttrStr() const;
  FP GetAddAttrMaxTime() const;
  FP GetAddAttrInterval() const;

  // --- nothing here calls these
  std::shared_ptr<CumulativeData> GetCumulativeData() const;
  int GetShortPressXuliType() const;

 protected:
  void OnCreated() override;  // the hero weapon may ask for everything

  // A value of the weapon's row; 0 or an empty text without one.
  int Gun(int32_t TWeapon_Remote::*field) const;
  int Melee(int32_t TWeapon_Near::*field) const;
  int Both(int32_t TWeapon_Remote::*gun, int32_t TWeapon_Near::*melee) const;
  FP Thousandths(int32_t TWeapon_Remote::*gun, int32_t TWeapon_Near::*melee) const;
  std::string_view GunText(std::string_view TWeapon_Remote::*field) const;
  std::string_view BothText(std::string_view TWeapon_Remote::*gun, std::string_view TWeapon_Near::*melee) const;

 private:
  FP ChargedSteps(FP t) const;
  FP ChargeTimeLeft(FP least) const;
};
