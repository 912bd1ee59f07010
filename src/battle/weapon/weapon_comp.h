// What a hero does with the weapons that he carries: what follows when another one comes into his hand, when they may
// fire, and the shots that wait. Which one that is, weapon_slots.h knows.
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "battle/skill/area_effects.h"
#include "battle/weapon/weapon_normal.h"
#include "battle/weapon/weapon_slots.h"
#include "battle/world/component.h"
#include "battle/world/event_mgr.h"
#include "shell/events/weapon_shown.h"

struct TWeapon;

// One hit of a melee swing.
struct SwingHit {
  Row<TFx_fx> fxBean;               // what it looks like, and how far it reaches
  int startTime = 0, duration = 0;  // ms
  FP scale = 1;
  bool isCumulateAtk = false;  // with the charge's own effect
  std::size_t fxIdx = 0;       // among the effects of the swing
};

// How a hero gets a weapon.
struct WeaponPick {
  TSVector createPos;          // if his slots are full, the weapon in his hand drops here
  bool randomPartPos = false;  // its part jumps to a random place nearby
  bool pickOnMap = false;      // from the ground: the charge bar of a gun that stores shots begins full
  bool playSound = false;
};

class CWeaponComp : public BaseComponent, public WeaponSlots {
 public:
  static constexpr int HandWeaponID = 90006;

  std::vector<Ref<WeaponNormal>> SecondWeaponDatas;  // the secondary weapon in force, or none
  std::vector<std::function<void()>> ShootFuncList;
  std::shared_ptr<const WeaponComPoseFormula> OfferedFormula;  // by the weapon on the ground that the hero stands at

  void CallAwake() override;
  void CallDestroy() override;
  void FrameTick() override;
  void InitHandData();

  // --- which weapon
  static Ref<WeaponNormal> HeldBy(const Entity* entity);  // or none. Bullets outlive a hero who left the battle
  int GetMainWeaponID() const { return CurData() ? CurData()->ID : -1; }
  Ref<WeaponNormal> GetCurNearAttackData() const { return IsInHandMode() ? HandWeaponData() : GetCurWeaponData(); }
  bool IsMainWeapon(const WeaponData* weaponData) const {
    return weaponData && CurData() && weaponData->UID == CurData()->UID;
  }
  std::vector<Ref<TWeapon>> GetWeapons() const;  // his own, the main one last
  void ReportWeapons() const;
  WeaponShown Shown(const WeaponNormal* weapon) const;

  // --- changes (weapon_changes.cpp)
  WeaponNormal* OnPickWeapon(int id, const WeaponPick& how = {});  // null: a skill has lent him a weapon
  enum class AfterLoss { EmptyHand, NextWeapon };
  void DestroyMainWeapon(TSVector createPos, AfterLoss then = AfterLoss::EmptyHand);  // its part drops at createPos
  void DestroyAllWeapon();
  void ChangeWeapon();  // to the next slot
  void ChangeWeapon(int index);
  bool Replace2NewWeapon(int oWpUuid, int wpId);
  void ChangeTransforWeaponNext();
  void TmpReplaceWeapon(int newWeaponID);
  void TmpResumeWeapon();
  bool LimitDead();  // a weapon gives itself for the hero's life (entity/hero_death.cpp)
  void OnGotoNextMap();
  void OnRoleDead();
  void BreakOff();  // beams, swings and waiting shots
  void OnFall();    // and what hurts around him
  void OnStandUp();
  void OnRoleReviveSucc();
  void ShowCannotPickTip();
  void KeepSkill(int skill);  // he has learnt it himself: it does not go with the weapon that has brought it

  // --- with which a hero begins (starting_weapons.cpp)
  static int GetRoleInitWeaponId(int charId, int lv);  // -1 for no such hero
  void OnChangeHero(int beReplaceRoleLv, int beReplaceCharId, std::vector<Ref<WeaponNormal>> beReplaceWeapons);

  // --- parts (weapon_parts.cpp)
  static WeaponPartErr CheckInstallWeaponPartCond(const WeaponNormal* weaponData, int partId);
  WeaponPartErr CheckCurWeaponInstallCond(int partId) const {
    return CheckInstallWeaponPartCond(CurData().Get(), partId);
  }
  WeaponPartErr InstallWeaponPart(WeaponNormal* weaponData, int partId);
  WeaponPartErr OnPickWeaponPart(int partId);
  int GetRandomWeaponPart();

  // --- making one of several (weapon_synthesis.cpp)
  std::shared_ptr<const WeaponComPoseFormula> GetWeaponComPoseFormulas(int weaponId) const;
  void OnSythesisWeapon();

  // --- attack (weapon_attack.cpp), called by the hero's tick in this order
  void OnLongPress(WeaponData* weaponData, bool isPressing);
  bool Attack();
  void ExitAttack(WeaponData* weaponData);

  FP GetCD(const WeaponData* weaponData) const;
  FP GetAttackSpeed(const WeaponData* weaponData) const;
  void UpdateFinalSpeed(WeaponData& weaponData) const;  // in his hand
  FP GetAttackRange(const WeaponData* weaponData) const;
  FP GetAttackRangeByCurWeapon() const { return GetAttackRange(GetCurWeaponData().Get()); }
  bool CheckMP(const WeaponData* weaponData) const;
  bool CostMP(WeaponData* weaponData);
  bool CheckAttackHand() const;
  bool IsAllowLongPress(const WeaponData* weaponData) const { return !weaponData || weaponData->IsAllowLongPress(); }
  void UpdateAttackTarget(WeaponData* weaponData);
  void ClearHitInfos(WeaponData& weaponData);
  Ref<BulletBaseEntity> CreateBulletByID(int bulletID, FP critFac, TSVector createPos,
                                         WeaponData* weaponData = nullptr);  // null: a skill's

  // --- melee (weapon_swings.cpp)
  bool AttackSword(WeaponData* weaponData, bool ignoreCD = false);
  std::vector<PhaseData> GetPhaseDatas(const WeaponData* weaponData) const;
  void AttackFx(WeaponData& weapon, const SwingHit& swingHit);

  // --- charge (weapon_charge.cpp)
  void SetCumulateInfo(WeaponData& weaponData, int cumulateVal);
  void SetCumulateInfoByCumulateAttack(WeaponData& weaponData, int cumulateVal);
  void OnCumulateTimeUpdate();
  void SetCumulateBulletUIShow(const WeaponData& weapon, bool bShow, int curGridNum = 0);  // its charge bar
  void ChargeForSpell(const WeaponData& weapon, bool on);  // a full charge raises "CumulateFull"
  void SendChangeCostMpView(const WeaponNormal* weaponData);
  void SendChangeWeaponScale(const WeaponData& weapon, float scale);
  void OnCumulateWeaponChange();

 private:
  Player& GetPlayer() const;
  int SlotCount() const;
  void WithView(std::function<void()> send);  // now, or once the view is bound

  void OnThrowWeapon(WeaponNormal& old, TSVector createPos, bool bRandPos);
  void ThrowPartByWeapon(WeaponNormal& weapon, TSVector createPos, bool bRandPos);
  void OnMainWeaponChanged(const Change& change, bool pickOnMap = false);
  void OnSelected(const Change& change);
  void PutAway(WeaponNormal& weapon);      // whatever takes it from the hand
  static void Lose(WeaponNormal& weapon);  // whatever takes it from its hero: helpers and effects of its go along
  void ChangeAnims(const WeaponNormal* weapon);
  void OnSecondaryWeaponChanged(bool pickOnMap);
  void ClearSecondaryWeapon(WeaponNormal* weapon);
  void OnWeaponChanged(WeaponNormal* weapon, bool pickOnMap);
  void SendChangeView(WeaponNormal* old, WeaponNormal* weapon, WeaponGroupType group);
  bool IsLocked();  // by a skill's weapon: and says so
  void RefreshSkills(WeaponNormal& weapon);
  void RemoveSkills(WeaponNormal& weapon);
  std::vector<Ref<WeaponNormal>> InUse() const;
  void RemoveColliderAI(WeaponNormal& weapon);
  void CreateColliderAI(WeaponNormal& weapon);  // where the weapon has such a field
  void PlayActiveDisableWeaponEff(const WeaponNormal* weapon, bool isActive);
  void SetFxData(WeaponData& weapon);

  void TickWeaponData(WeaponData* weapon);
  void UpdateWeaponDataAction(WeaponData& weapon);
  void UpdateWeaponData(WeaponNormal* weapon);
  void TickCumulateBullet(WeaponData& weapon);
  void TickLaserState(WeaponData& weapon);
  bool AttackByWeaponData(WeaponNormal* weapon, bool isMain);
  bool Shooting(WeaponNormal& weapon);
  bool NearAttack(WeaponData& weapon);
  bool AttackNoneWeapon();
  void AttackNoMP(WeaponData& weapon);
  void SwitchHand(const WeaponData* weapon, bool bIn);
  void SwitchSpeed(const WeaponData* weapon);
  bool StartCharge(WeaponData& weapon);  // true: "Cumulate" was entered
  bool AttackNonePhase(WeaponData& weapon, FP attackSpeed, bool ignoreCD);
  bool AttackPhase(WeaponData& weapon);
  void AttackAllFx(WeaponData& weapon, int startTime, FP scale);
  void PlayAtkBodyEffect();
  void NearAttackBullet(const ExtraBulletData& bulletData, WeaponData& weapon);
  void OnCumulateTriggerAttack(WeaponData& weapon);
  void FaceTarget();
  // --- shots that wait
  void OnAttack(const std::string& eventString, int nType, const EventArgs& args);
  void PushAttackBullet(WeaponData* weapon);
  void TickShootList(WeaponData& weapon);

  void EnterLaserAttack(WeaponData& weapon);
  void ExitLaserAttack(WeaponData* weapon);
  void CreateBullet(WeaponData& weapon);
  void OnCumulateFull(FP);
  void CreateXuliEffect(WeaponData& weapon);
  void DisposeXuliEffect(WeaponData& weapon);
  void OnCumulateInfoChange(WeaponData& weapon, int maxGridNum);
  void ResumeSpellCharge();
  void PostChargeBar(const WeaponData& weapon, bool show, FP eachTime, int grids, int curGridNum);
  void ForceAnim(const char* state);

  Entity* EntSelf = nullptr;  // owns this
  TimerSystem* mTimerSys = nullptr;
  std::vector<EffectShapeData> NearData;  // of the main melee weapon, or the bare hands
  std::shared_ptr<EffectShapeData> NearCumulateAtkData, HandNearData;
  std::map<int, Ref<WeaponNormal>> weaponRelationMap;  // the secondary weapon of each carried one
  FP animSpeed;                                        // the weapon's share of the attack animations' speed
  int NearAttackFireBulletCounter = 0;
  bool chargesForSpell = false;
};
