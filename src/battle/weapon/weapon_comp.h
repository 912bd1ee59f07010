// A hero's weapon component: switching weapons and what follows from it, when they may fire, charges, and queued shots.
// WeaponSlots knows which weapon is in which slot. Monsters and traps have a WpObj_Base instead (monster_weapon.h).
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

// One hit of a melee swing, which is also an effect.
struct SwingHit {
  Row<TFx_fx> fxBean;               // what it looks like, and how far it reaches
  int startTime = 0, duration = 0;  // ms, from now
  FP scale = 1;
  bool isCumulateAtk = false;  // as large as the weapon's effect for charged swings
  std::size_t fxIdx = 0;       // 0: the swing's first effect; from 1: WeaponData::MoreFxBean
};

// How a hero gets a weapon.
struct WeaponPick {
  TSVector createPos;          // if his slots are full, the weapon in his hand drops here
  bool randomPartPos = false;  // the dropped weapon and its part fly to random places nearby
  bool pickOnMap = false;      // he found it on the ground: the charge bar of a gun that stores shots begins full
  bool playSound = false;
};

// "He" is the hero.
class CWeaponComp : public BaseComponent, public WeaponSlots {
 public:
  static constexpr int HandWeaponID = 90006;  // bare hands are a melee weapon

  std::vector<Ref<WeaponNormal>> SecondWeaponDatas;  // the secondary weapon that is in use: none or one
  std::vector<std::function<void()>> ShootFuncList;  // queued shots of all his weapons: see TickShootList
  // A recipe that he can carry out with the weapon on the ground before him. Null: none
  std::shared_ptr<const WeaponComPoseFormula> OfferedFormula;

  void CallAwake() override;
  void CallDestroy() override;
  void FrameTick() override;
  void InitHandData();  // makes his bare hands, which HandWeaponData() then returns

  // --- which weapon
  static Ref<WeaponNormal> HeldBy(const Entity* entity);  // GetCurWeaponData() of a hero; null for all others
  int GetMainWeaponID() const { return CurData() ? CurData()->ID : -1; }
  // What he strikes with: his bare hands while he uses them, also if he has a weapon.
  Ref<WeaponNormal> GetCurNearAttackData() const { return IsInHandMode() ? HandWeaponData() : GetCurWeaponData(); }
  bool IsMainWeapon(const WeaponData* weaponData) const {
    return weaponData && CurData() && weaponData->UID == CurData()->UID;
  }
  std::vector<Ref<TWeapon>> GetWeapons() const;  // what he owns, as the server lists weapons; the main one last
  void ReportWeapons() const;                    // tells the main core what he carries now
  WeaponShown Shown(const WeaponNormal* weapon) const;

  // --- changes (weapon_changes.cpp). While a skill has lent him a weapon, he can't pick up another one or change slots
  WeaponNormal* OnPickWeapon(int id, const WeaponPick& how = {});  // null: a skill has lent him a weapon
  enum class AfterLoss { EmptyHand, NextWeapon };
  void DestroyMainWeapon(TSVector createPos, AfterLoss then = AfterLoss::EmptyHand);  // its part drops at createPos
  void DestroyAllWeapon();
  void ChangeWeapon();                            // to the next slot, by the player's button
  void ChangeWeapon(int index);                   // to this slot
  bool Replace2NewWeapon(int oWpUuid, int wpId);  // in the same slot, with its part. False: he has no such weapon
  void ChangeTransforWeaponNext();                // turns the main weapon into its next form
  void TmpReplaceWeapon(int newWeaponID);         // a skill lends him a weapon in place of the main one
  void TmpResumeWeapon();                         // and takes it back
  void ShowCannotPickTip();
  void KeepSkill(int skill);  // he has learnt it himself now: no weapon takes it away again

  // --- what happens to its hero
  bool LimitDead();  // true: a weapon gave itself for the dying hero's life (entity/hero_death.cpp)
  void OnGotoNextMap();
  void OnRoleDead();
  void BreakOff();          // a stun: ends beams and swings, and forgets queued shots
  void OnFall();            // dead or removed: also ends the areas around him that hurt
  void OnStandUp();         // revived: these areas come back
  void OnRoleReviveSucc();  // a teammate has revived him, or has given up

  // --- weapons at the start (starting_weapons.cpp)
  static int GetRoleInitWeaponId(int charId, int lv);  // -1: no such hero
  void OnChangeHero(int beReplaceRoleLv, int beReplaceCharId, std::vector<Ref<WeaponNormal>> beReplaceWeapons);

  // --- parts (weapon_parts.cpp). A partId of 0 removes the part
  static WeaponPartErr CheckInstallWeaponPartCond(const WeaponNormal* weaponData, int partId);
  WeaponPartErr CheckCurWeaponInstallCond(int partId) const {
    return CheckInstallWeaponPartCond(CurData().Get(), partId);
  }
  WeaponPartErr InstallWeaponPart(WeaponNormal* weaponData, int partId);
  WeaponPartErr OnPickWeaponPart(int partId);  // onto the main weapon
  int GetRandomWeaponPart();                   // that fits the main weapon; 0: none

  // --- synthesis: one new weapon from several (weapon_synthesis.cpp)
  // A recipe for the weapon on the ground and those that he carries. Null: none
  std::shared_ptr<const WeaponComPoseFormula> GetWeaponComPoseFormulas(int weaponId) const;
  void OnSythesisWeapon();  // by OfferedFormula

  // --- attack (weapon_attack.cpp). The hero's tick calls the first three, in this order
  void OnLongPress(WeaponData* weaponData, bool isPressing);  // lights and ends the beams of lasers that charge
  bool Attack();
  void ExitAttack(WeaponData* weaponData);  // the trigger is free again: ends the beam

  FP GetCD(const WeaponData* weaponData) const;           // s between two attacks
  FP GetAttackSpeed(const WeaponData* weaponData) const;  // 0 while he uses his bare hands
  void UpdateFinalSpeed(WeaponData& weaponData) const;    // of a weapon in his hand
  FP GetAttackRange(const WeaponData* weaponData) const;  // of his bare hands while he uses them
  FP GetAttackRangeByCurWeapon() const { return GetAttackRange(GetCurWeaponData().Get()); }
  bool CheckMP(const WeaponData* weaponData) const;  // he has the energy for an attack
  bool CostMP(WeaponData* weaponData);               // takes that energy. False: he has too little, and keeps it
  bool CheckAttackHand() const;                      // he can strike with bare hands: the trigger was pressed just now
  bool IsAllowLongPress(const WeaponData* weaponData) const { return !weaponData || weaponData->IsAllowLongPress(); }
  void UpdateAttackTarget(WeaponData* weaponData);  // finds a target, and turns the hero to it
  Ref<BulletBaseEntity> CreateBulletByID(int bulletID, FP critFac, TSVector createPos,
                                         WeaponData* weaponData = nullptr);  // null: a skill's

  // --- melee (weapon_swings.cpp)
  bool AttackSword(WeaponData* weaponData, bool ignoreCD = false);           // starts a swing or a combo
  std::vector<PhaseData> GetPhaseDatas(const WeaponData* weaponData) const;  // of a combo; empty: single swings
  void AttackFx(WeaponData& weapon, const SwingHit& swingHit);               // adds a hit to the swing
  void ClearHitInfos(WeaponData& weaponData);                                // ends all hits of the swing

  // --- charge (weapon_charge.cpp)
  void SetCumulateInfo(WeaponData& weaponData, int cumulateVal);
  void SetCumulateInfoByCumulateAttack(WeaponData& weaponData, int cumulateVal);  // if it charges by shooting
  void OnCumulateTimeUpdate();
  void SetCumulateBulletUIShow(const WeaponData& weapon, bool bShow, int curGridNum = 0);  // its charge bar
  // A skill of his charges by itself, in the weapon's charge time. A full charge raises "CumulateFull".
  void ChargeForSpell(const WeaponData& weapon, bool on);
  void SendChangeCostMpView(const WeaponNormal* weaponData);
  void SendChangeWeaponScale(const WeaponData& weapon, float scale);

  // --- nothing here calls this
  void OnCumulateWeaponChange();

 private:
  Player& GetPlayer() const;                        // the hero, as EntSelf is
  int SlotCount() const;                            // what he can carry
  void OnceViewExists(std::function<void()> send);  // now, or when the hero's view is bound

  // --- changes: from one call of the player to all that follows
  void OnSelected(const Change& change);                                   // another slot, or another weapon in it
  void OnMainWeaponChanged(const Change& change, bool pickOnMap = false);  // another weapon in his hand, or none
  void OnSecondaryWeaponChanged(bool pickOnMap);                           // another secondary weapon, or none
  void OnWeaponChanged(WeaponNormal* weapon, bool pickOnMap);              // what a weapon brings in both cases
  void OnThrowWeapon(WeaponNormal& old, TSVector createPos, bool bRandPos);
  void ThrowPartByWeapon(WeaponNormal& weapon, TSVector createPos, bool bRandPos);  // only of the main weapon
  void PutAway(WeaponNormal& weapon);      // ends all that it does in his hand; he may still carry it
  static void Lose(WeaponNormal& weapon);  // he no longer carries it: ends the helpers and effects that it has called
  void ChangeAnims(const WeaponNormal* weapon);
  void ClearSecondaryWeapon(WeaponNormal* weapon);
  void SendChangeView(WeaponNormal* old, WeaponNormal* weapon, WeaponGroupType group);
  bool IsLocked();  // a skill has lent him a weapon. Also tells the player so
  void RefreshSkills(WeaponNormal& weapon);
  void RemoveSkills(WeaponNormal& weapon);
  std::vector<Ref<WeaponNormal>> WeaponsInUse() const;  // in his hand, his bare hands, and the secondary one
  void RemoveColliderAI(WeaponNormal& weapon);
  void CreateColliderAI(WeaponNormal& weapon);  // areas around him that hurt, if the weapon has any
  void PlayActiveDisableWeaponEff(const WeaponNormal* weapon, bool isActive);
  void SetFxData(WeaponData& weapon);  // reads the effects of its swings

  // --- each logic frame
  void UpdateWeaponData(WeaponNormal* weapon);      // all of the four below, for weapons in use
  void TickWeaponData(WeaponData* weapon);          // hits of swings, and the cooldown
  void TickCumulateBullet(WeaponData& weapon);      // stored shots
  void TickLaserState(WeaponData& weapon);          // the price of a beam
  void TickShootList(WeaponData& weapon);           // queued shots
  void UpdateWeaponDataAction(WeaponData& weapon);  // starts and ends the hits of swings

  // --- attacks
  bool AttackByWeaponData(WeaponNormal* weapon, bool isMain);
  bool Shooting(WeaponNormal& weapon);
  bool NearAttack(WeaponData& weapon);
  bool AttackNoneWeapon();                              // with bare hands
  void AttackNoMP(WeaponData& weapon);                  // the same, when there is no energy for the weapon
  void SwitchHand(const WeaponData* weapon, bool bIn);  // true: to bare hands; false: to the weapon
  void SwitchSpeed(const WeaponData* weapon);
  bool StartCharge(WeaponData& weapon);  // true: the charge clip runs, and nothing is left to do
  bool AttackNonePhase(WeaponData& weapon, FP attackSpeed, bool ignoreCD);  // a single swing
  bool AttackPhase(WeaponData& weapon);                                     // a combo
  void AttackAllFx(WeaponData& weapon, int startTime, FP scale);
  void PlayAtkBodyEffect();
  void NearAttackBullet(const ExtraBulletData& bulletData, WeaponData& weapon);
  void OnCumulateTriggerAttack(WeaponData& weapon);
  void FaceTarget();
  void ForceAnim(const char* state);
  void OnAttack(const std::string& eventString, int nType, const EventArgs& args);  // the clip releases a shot
  void PushAttackBullet(WeaponData* weapon);                                        // queues it

  // --- beams and charges
  void EnterLaserAttack(WeaponData& weapon);
  void ExitLaserAttack(WeaponData* weapon);
  void CreateBullet(WeaponData& weapon);  // the beam
  void OnCumulateFull(FP);
  void CreateXuliEffect(WeaponData& weapon);  // shows a charge at the muzzle
  void DisposeXuliEffect(WeaponData& weapon);
  void OnCumulateInfoChange(WeaponData& weapon, int maxGridNum);
  void ResumeSpellCharge();
  void PostChargeBar(const WeaponData& weapon, bool show, FP eachTime, int grids, int curGridNum);

  Entity* EntSelf = nullptr;  // the hero. Owns this
  TimerSystem* mTimerSys = nullptr;
  std::vector<EffectShapeData> NearData;  // shapes of the main melee weapon's effects; empty: HandNearData
  std::shared_ptr<EffectShapeData> NearCumulateAtkData;  // of its charged swing; null: like others
  std::shared_ptr<EffectShapeData> HandNearData;         // of the bare hands
  std::map<int, Ref<WeaponNormal>> weaponRelationMap;    // secondary weapons, by the ID of the one that brings them
  FP animSpeed;                         // what the weapon in his hand adds to the speed of his attack clips
  int NearAttackFireBulletCounter = 0;  // swings since the last one that threw bullets
  bool chargesForSpell = false;         // see ChargeForSpell
};
