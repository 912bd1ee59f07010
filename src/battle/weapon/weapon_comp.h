// A hero's weapon component: changes of weapons and what follows from them, attacks, and charges. WeaponSlots knows
// which weapon is in which slot. Monsters and traps have a MonsterWeapon instead (monster_weapon.h).
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "battle/skill/area_effects.h"
#include "battle/weapon/weapon_normal.h"
#include "battle/weapon/weapon_slots.h"
#include "battle/world/component.h"
#include "battle/world/event_mgr.h"
#include "shell/events/weapon_view_data.h"

struct TWeapon;

// One hit of a melee swing: an effect that is shown, and hurts the enemies in it.
struct SwingHit {
  Row<TFx_fx> fxBean;               // the effect. Its row also has the size
  int startTime = 0, duration = 0;  // ms, from now
  FP scale = 1;                     // of the effect, and of the area in which it hurts
  bool isCharged = false;           // true: the size is that of the weapon's effect for charged swings
  std::size_t fxIndex = 0;          // 0: the first effect of a swing; from 1: those of WeaponData::MoreFxBean
};

// How a hero gets a weapon.
struct WeaponPick {
  TSVector createPos;          // if his slots are full, the weapon in his hand drops here
  bool randomPartPos = false;  // the dropped weapon and its part fly to random places nearby
  bool pickOnMap = false;      // he found it on the ground: the charge bar of a gun that stores shots begins full
  bool playSound = false;
};

// "He" is the hero. These functions return his weapons; most of them are inherited from WeaponSlots:
// - CurData(): the main weapon, which is in his hand. Null: his hand is empty
// - HandWeaponData(): his bare hands. They are a melee weapon, too
// - GetCurWeaponData(): the main weapon. If there is none: his bare hands, or null until he uses them
// - GetCurNearAttackData(): what he strikes with: in hand mode his bare hands, and otherwise GetCurWeaponData()
// - WeaponList(): all that he carries, with the main weapon
// - SecondWeaponDatas: the secondary weapon. Some weapons bring it while he carries them, but doesn't hold them
class CWeaponComp : public BaseComponent, public WeaponSlots {
 public:
  static constexpr int HandWeaponID = 90006;  // the bare hands

  std::vector<Ref<CarriedWeapon>> SecondWeaponDatas;  // never more than one entry. It has no slot
  std::vector<std::function<void()>> ShootFuncList;   // queued shots of all his weapons: see TickShootList
  // A recipe that he can carry out with the weapon on the ground before him. Null: none
  std::shared_ptr<const WeaponFormula> OfferedFormula;

  void CallAwake() override;
  void CallDestroy() override;
  void FrameTick() override;
  void InitHandData();  // makes his bare hands

  // --- which weapon: see above
  Ref<CarriedWeapon> GetCurNearAttackData() const { return IsInHandMode() ? HandWeaponData() : GetCurWeaponData(); }
  static Ref<CarriedWeapon> CurWeaponOf(const Entity* entity);  // GetCurWeaponData() of a hero; null for all others
  int GetMainWeaponID() const { return CurData() ? CurData()->ID : -1; }
  bool IsMainWeapon(const WeaponData* weaponData) const {
    return weaponData && CurData() && weaponData->UID == CurData()->UID;
  }
  // The server's records of what he owns. The main weapon comes last.
  std::vector<Ref<TWeapon>> GetWeapons() const;
  void ReportWeapons() const;  // tells the main core what the player's own hero carries
  WeaponViewData GetViewState(const CarriedWeapon* weapon) const;  // what the views know of a weapon

  // --- changes (weapon_changes.cpp). While a skill has lent him a weapon, he can't pick up, switch or combine any
  CarriedWeapon* OnPickWeapon(int id, const WeaponPick& how = {});  // the new main weapon; null: he has a lent one
  enum class AfterLoss { EmptyHand, NextWeapon };                   // NextWeapon: he takes that of the first slot
  // The weapon is gone, and its part drops near createPos.
  void DestroyMainWeapon(TSVector createPos, AfterLoss then = AfterLoss::EmptyHand);
  void DestroyAllWeapon();                        // nothing drops
  void ChangeWeapon();                            // to the next slot, by the player's button
  void ChangeWeapon(int index);                   // to this slot
  bool Replace2NewWeapon(int oldUID, int newID);  // in the same slot, with its part. False: he has no such weapon
  void ChangeTransforWeaponNext();                // turns the main weapon into its next form
  void TmpReplaceWeapon(int newWeaponID);         // a skill lends him a weapon in place of the main one
  void TmpResumeWeapon();                         // and takes it back
  void ShowCannotPickTip();
  void KeepSkill(int skill);  // he has learnt it himself now: no weapon takes it away again

  // --- what happens to the hero
  bool LimitDead();         // he would die. True: a weapon gave itself for his life (entity/hero_death.cpp)
  void OnGotoNextMap();     // tells his weapons
  void OnRoleDead();        // tells them, too. Then StopWeapons() follows
  void CancelAttacks();     // a stun: ends beams and swings, and forgets queued shots
  void StopWeapons();       // dead or removed: also ends the areas around him that hurt
  void RestartWeapons();    // revived: these areas come back
  void OnRoleReviveSucc();  // a teammate has revived him, or has given up: shows his secondary weapon again

  // --- weapons at the start (starting_weapons.cpp)
  static int GetRoleInitWeaponId(int charId, int lv);  // -1: no such hero
  // The player has chosen another hero, who takes over the weapons of the old one.
  void OnChangeHero(int oldHeroLevel, int oldHeroID, std::vector<Ref<CarriedWeapon>> oldWeapons);

  // --- parts (weapon_parts.cpp). The partId may be noPart. Succ: done, or possible
  static WeaponPartErr CheckInstallWeaponPartCond(const CarriedWeapon* weaponData, int partId);
  WeaponPartErr CheckCurWeaponInstallCond(int partId) const {
    return CheckInstallWeaponPartCond(CurData().Get(), partId);
  }
  WeaponPartErr InstallWeaponPart(CarriedWeapon* weaponData, int partId);
  WeaponPartErr OnPickWeaponPart(int partId);  // onto the main weapon
  int GetRandomWeaponPart();                   // that fits the main weapon; 0: none

  // --- synthesis: one new weapon from several (weapon_synthesis.cpp)
  // A recipe for the weapon on the ground and those that he carries. Null: none
  std::shared_ptr<const WeaponFormula> GetWeaponComPoseFormulas(int weaponId) const;
  void OnSythesisWeapon();  // by OfferedFormula

  // --- attack (weapon_attack.cpp). The hero's tick calls OnLongPress(), and then Attack() or ExitAttack()
  void OnLongPress(WeaponData* weaponData, bool isPressing);  // lights and ends the beams of lasers that charge
  bool Attack();                                              // also with a secondary weapon that shoots along
  void ExitAttack(WeaponData* weaponData);                    // ends the beam, and the effect of a charge

  FP GetCD(const WeaponData* weaponData) const;           // s between two attacks
  FP GetAttackSpeed(const WeaponData* weaponData) const;  // attacks per second; 0 while he uses his bare hands
  void UpdateFinalSpeed(WeaponData& weaponData) const;    // computes WeaponData::FinalSpeed again
  FP GetAttackRange(const WeaponData* weaponData) const;  // of his bare hands while he uses them
  FP GetAttackRangeByCurWeapon() const { return GetAttackRange(GetCurWeaponData().Get()); }
  bool CheckMP(const WeaponData* weaponData) const;  // he has the energy, and the stored shot, for an attack
  bool CostMP(WeaponData* weaponData);               // takes that energy. False: he has too little, and keeps it
  bool CheckAttackHand() const;                      // he can strike with bare hands: the trigger was pressed just now
  bool IsAllowLongPress(const WeaponData* weaponData) const { return !weaponData || weaponData->IsAllowLongPress(); }
  void UpdateAttackTarget(WeaponData* weaponData);  // finds a target, and turns the hero to it
  // The beam of a weapon, or without weaponData the bullet of a skill.
  Ref<BulletBaseEntity> CreateBulletByID(int bulletID, FP critFac, TSVector createPos,
                                         WeaponData* weaponData = nullptr);

  // --- melee (weapon_swings.cpp)
  bool AttackSword(WeaponData* weaponData, bool ignoreCD = false);           // starts a swing or a combo
  std::vector<PhaseData> GetPhaseDatas(const WeaponData* weaponData) const;  // of a combo; empty: single swings
  void AttackFx(WeaponData& weapon, const SwingHit& swingHit);               // adds a hit to the swing
  void ClearHitInfos(WeaponData& weaponData);                                // ends all hits of the swing

  // --- charge, also "Cumulate" or "Xuli" (weapon_charge.cpp)
  // Both set the weapon's CumulateVal, and show it to the player. The second one is for guns that charge by shooting.
  void SetCumulateInfo(WeaponData& weaponData, int cumulateVal);
  void SetCumulateInfoByCumulateAttack(WeaponData& weaponData, int cumulateVal);
  void OnCumulateTimeUpdate();  // shows how a melee weapon grows with its charge
  // Shows or hides the charge bar, with so many full steps.
  void SetCumulateBulletUIShow(const WeaponData& weapon, bool show, int fullGrids = 0);
  // A skill of his charges by itself, in the weapon's charge time. A full charge raises "CumulateFull".
  void SetSpellCharge(const WeaponData& weapon, bool on);
  void SendChangeCostMpView(const CarriedWeapon* weaponData);         // shows what an attack costs now
  void SendChangeWeaponScale(const WeaponData& weapon, float scale);  // shows a melee weapon larger; 1: as it is

  // --- nothing here calls this
  void OnCumulateWeaponChange();

 private:
  Player& GetPlayer() const;                        // the hero, as EntSelf is
  int SlotCount() const;                            // how many weapons he can carry
  void OnceViewExists(std::function<void()> send);  // sends now, or when the hero's view is bound

  // --- what follows a change. Each change of the main weapon calls OnMainWeaponChanged()
  void OnSelected(const Change& change);                                   // another slot, or another weapon in it
  void OnMainWeaponChanged(const Change& change, bool pickOnMap = false);  // another weapon in his hand, or none
  void OnSecondaryWeaponChanged(bool pickOnMap = false);                   // another secondary weapon, or none
  void OnWeaponChanged(CarriedWeapon* weapon, bool pickOnMap);             // what the new weapon brings in both cases
  void OnThrowWeapon(CarriedWeapon& old, TSVector createPos, bool randomPos);         // it made room for a new one
  void ThrowPartByWeapon(CarriedWeapon& weapon, TSVector createPos, bool randomPos);  // only of the main weapon
  void Deactivate(CarriedWeapon& weapon);  // ends all that it does while in use; he may still carry it
  // He no longer carries the weapon: it ends its helpers and effects.
  static void NotifyLost(CarriedWeapon& weapon);
  void ChangeAnims(const CarriedWeapon* weapon);     // his clips with this weapon; null: with none
  void ClearSecondaryWeapon(CarriedWeapon* weapon);  // forgets the secondary weapon that this one has brought
  void SendChangeView(CarriedWeapon* old, CarriedWeapon* weapon, WeaponGroupType group);
  bool CheckWeaponLocked();  // true: a skill has lent him a weapon. Then it also tells the player so
  void RefreshSkills(CarriedWeapon& weapon);
  void RemoveSkills(CarriedWeapon& weapon);
  std::vector<Ref<CarriedWeapon>> WeaponsInUse() const;  // in his hand, his bare hands, and the secondary one
  void CreateColliderAI(CarriedWeapon& weapon);          // the areas around him that hurt, of AttackAI_Auto_Collider
  void RemoveColliderAI(CarriedWeapon& weapon);
  enum class Use { Begins, Ends };
  void PlayActiveDisableWeaponEff(const CarriedWeapon* weapon, Use use);  // the weapon's effect for that, if it has one
  void SetFxData(WeaponData& weapon);                                     // reads the effects of its swings

  // --- each logic frame
  void TickWeaponData(WeaponData& weapon);          // its swing, and its cooldown
  void UpdateWeaponDataAction(WeaponData& weapon);  // starts and ends the hits of its swing
  void TickCumulateBullet(WeaponData& weapon);      // stored shots
  void TickLaserState(WeaponData& weapon);          // the price of a beam
  void TickShootList(WeaponData& weapon);           // queued shots

  // --- attacks (weapon_attack.cpp, weapon_swings.cpp). Attack() calls AttackByWeaponData(), which chooses:
  // - a gun: Shooting()
  // - a melee weapon: NearAttack(), and then AttackSword()
  // - bare hands: AttackNoneWeapon(), and then AttackSword()
  // AttackSword() starts a combo by AttackPhase(), or a single swing by AttackNonePhase().
  bool AttackByWeaponData(CarriedWeapon* weapon, WeaponGroupType group);
  bool Shooting(CarriedWeapon& weapon);
  bool NearAttack(WeaponData& weapon);
  bool AttackNoneWeapon();
  void AttackNoMP(WeaponData& weapon);   // AttackNoneWeapon(), since he lacks the energy for the weapon
  bool StartCharge(WeaponData& weapon);  // true: the charge clip runs, and nothing is left to do
  enum class Hand { Bare, WithWeapon };
  void SwitchHand(const WeaponData* weapon, Hand hand);
  void SwitchSpeed(const WeaponData* weapon);  // sets the speed of his attack clips

  // --- swings (weapon_swings.cpp)
  bool AttackPhase(WeaponData& weapon);
  bool AttackNonePhase(WeaponData& weapon, FP attackSpeed, bool ignoreCD);
  void AttackAllFx(WeaponData& weapon, int startTime, FP scale);  // adds all hits of a single swing by AttackFx()
  void PlayAtkBodyEffect();
  void NearAttackBullet(const ExtraBulletData& bulletData, WeaponData& weapon);  // bullets that a swing throws
  void OnCumulateTriggerAttack(WeaponData& weapon);                              // those after a long charge

  // --- aim, clips and shots (weapon_attack.cpp)
  void FaceTarget();
  void ForceAnim(const char* state);
  void OnAttack(const std::string& eventString, int nType, const EventArgs& args);  // his state releases a shot
  void PushAttackBullet(WeaponData* weapon);                                        // queues the shot, or fires at once

  // --- beams (weapon_attack.cpp)
  void EnterLaserAttack(WeaponData& weapon);  // lights the beam
  void ExitLaserAttack(WeaponData* weapon);   // ends it
  void CreateBullet(WeaponData& weapon);      // the beam itself

  // --- charges (weapon_charge.cpp)
  void OnCumulateFull(FP);                     // of a skill: see SetSpellCharge
  void CreateXuliEffect(WeaponData& weapon);   // shows a charge at the muzzle
  void DisposeXuliEffect(WeaponData& weapon);  // hides it
  void OnCumulateInfoChange(WeaponData& weapon, int maxGridNum);
  void RestartSpellCharge();
  void PostChargeBar(const WeaponData& weapon, bool show, FP eachTime, int grids, int fullGrids = 0);

  Entity* EntSelf = nullptr;  // the hero. Owns this
  TimerSystem* mTimerSys = nullptr;
  std::vector<EffectShapeData> NearData;  // shapes of the main melee weapon's effects; empty: HandNearData
  std::shared_ptr<EffectShapeData> NearCumulateAtkData;  // of its charged swing; null: like others
  std::shared_ptr<EffectShapeData> HandNearData;         // of the bare hands
  std::map<int, Ref<CarriedWeapon>> weaponRelationMap;   // secondary weapons, by the ID of the one that brings them
  FP animSpeedBonus;                    // what the weapon in his hand adds to the speed of his attack clips
  int NearAttackFireBulletCounter = 0;  // swings since the last one that threw bullets
  bool isSpellCharging = false;         // see SetSpellCharge
};
