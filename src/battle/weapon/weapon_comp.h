// A hero's weapon component: changes of weapons and what follows from them, attacks, and charges. WeaponSlots knows
// which weapon is in which slot, and each weapon's HeroWeapon knows what the weapon does when it attacks. Monsters and
// traps have a MonsterWeapon instead (monster_weapon.h).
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
  Row<TFx_fx> fx;                   // the effect. Its row also has the size
  int startTime = 0, duration = 0;  // ms, from now
  FP scale = 1;                     // of the effect, and of the area in which it hurts
  bool isCharged = false;           // the swing has an effect of its own for a charge, which also has the size
  std::size_t fxIndex = 0;          // 0: WeaponData::swingFx; from 1: the entries of WeaponData::moreSwingFx
};

// How a hero gets a weapon.
struct WeaponPick {
  TSVector createPos;          // if his slots are full, the weapon in his hand drops here
  bool randomPartPos = false;  // the part of the dropped weapon flies to a random place nearby
  bool playSound = false;
  int part = 0;  // that the weapon has already; 0: none
};

// "He" is the hero. These functions return his weapons; most of them are inherited from WeaponSlots:
// - MainWeapon(): the weapon that is in his hand. Null: his hand is empty
// - BareHands(): his bare hands. They are a melee weapon, too
// - GetCurWeaponData(): the main weapon. If there is none: his bare hands, or null until he uses them
// - GetCurNearAttackData(): what he strikes with: in hand mode his bare hands, and otherwise GetCurWeaponData()
// - WeaponList(): all that he carries, with the main weapon
// - SecondWeaponDatas: the secondary weapon. Some weapons bring it while he carries them, but doesn't hold them
class CWeaponComp : public BaseComponent, public WeaponSlots {
 public:
  static constexpr int HandWeaponID = 90006;  // the bare hands

  std::vector<Ref<CarriedWeapon>> SecondWeaponDatas;  // never more than one entry. It has no slot
  // A recipe that he can carry out with the weapon on the ground before him. Null: none
  std::shared_ptr<const WeaponFormula> OfferedFormula;

  void CallAwake() override;
  void CallDestroy() override;
  void FrameTick() override;
  void InitHandData();  // makes his bare hands

  // --- which weapon: see above
  Ref<CarriedWeapon> GetCurNearAttackData() const { return IsInHandMode() ? BareHands() : GetCurWeaponData(); }
  static Ref<CarriedWeapon> CurWeaponOf(const Entity* entity);  // GetCurWeaponData() of a hero; null for all others
  int GetMainWeaponID() const { return MainWeapon() ? MainWeapon()->ID : -1; }
  bool IsMainWeapon(const WeaponData* weaponData) const {
    return weaponData && MainWeapon() && weaponData->UID == MainWeapon()->UID;
  }
  int SlotCount() const;  // how many weapons he can carry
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
  void KeepSkill(int skill);          // he has learnt it himself now: no weapon takes it away again
  bool BringsSkill(int skill) const;  // he only has it from a weapon, and would lose it with that weapon

  // --- what happens to the hero
  bool LimitDead();         // he would die. True: a weapon has saved him (entity/hero_death.cpp)
  void OnGotoNextMap();     // tells his weapons
  void OnRoleDead();        // tells them, too. Then StopWeapons() follows
  void CancelAttacks();     // a stun: ends beams and swings, and forgets queued shots
  void StopWeapons();       // dead or removed: also ends the areas around him that hurt
  void RestartWeapons();    // revived: these areas come back
  void OnRoleReviveSucc();  // a teammate has revived him, or has given up: shows his secondary weapon again

  // --- weapons at the start (starting_weapons.cpp)
  static int GetRoleInitWeaponId(int charId, int lv);  // lv: his stars. -1: no such hero
  // The player has chosen another hero, who takes over the weapons of the old one.
  void OnChangeHero(int oldHeroLevel, int oldHeroID, std::vector<Ref<CarriedWeapon>> weapons);

  // --- parts (weapon_parts.cpp). The partId may be noPart. Succ: done, or possible
  static WeaponPartErr CheckInstallWeaponPartCond(const CarriedWeapon* weaponData, int partId);
  WeaponPartErr CheckCurWeaponInstallCond(int partId) const {
    return CheckInstallWeaponPartCond(MainWeapon().Get(), partId);
  }
  WeaponPartErr InstallWeaponPart(CarriedWeapon* weaponData, int partId);
  WeaponPartErr OnPickWeaponPart(int partId);  // onto the main weapon
  int GetRandomWeaponPart();                   // that fits the main weapon; 0: none

  // --- synthesis: one new weapon from several (weapon_synthesis.cpp)
  // A recipe for the weapon on the ground and those that he carries. Null: none
  std::shared_ptr<const WeaponFormula> GetWeaponComPoseFormulas(int weaponId) const;
  void OnSythesisWeapon();  // by OfferedFormula

  // --- attack (weapon_attack.cpp). In each logic frame, the hero calls OnLongPress(), and then Attack() or
  // ExitAttack()
  void OnLongPress(WeaponData* weaponData, bool isPressing);  // lights and ends the beams of lasers that charge
  bool Attack();                                              // also with a secondary weapon that shoots along
  void ExitAttack(WeaponData* weaponData);                    // ends the beam, and the effect of a charge

  FP GetCD(const WeaponData* weaponData) const;           // s between two attacks
  FP GetAttackSpeed(const WeaponData* weaponData) const;  // attacks per second; 0 while he uses his bare hands
  FP GetFinalSpeed(const WeaponData* weaponData) const;   // the same with the hero's bonus; always above 0
  void UpdateFinalSpeed(WeaponData& weaponData) const;    // computes WeaponData::FinalSpeed again
  FP GetAttackRange(const WeaponData* weaponData) const;  // of his bare hands while he uses them
  FP GetAttackRangeByCurWeapon() const { return GetAttackRange(GetCurWeaponData().Get()); }
  bool CheckMP(const WeaponData* weaponData) const;  // he has the energy, and the stored shot, for an attack
  bool CostMP(WeaponData* weaponData);               // takes that energy. False: he has too little, and keeps it
  bool IsShotDue(const WeaponData& weapon) const;    // a queued shot leaves when this weapon ticks next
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
  // Shows or hides the bar with the stored shots.
  void SetCumulateBulletUIShow(const WeaponData& weapon, bool show);
  // A skill of his charges by itself, in the weapon's charge time. A full charge raises "CumulateFull".
  void SetSpellCharge(const WeaponData& weapon, bool on);
  void SendChangeCostMpView(const CarriedWeapon* weaponData);         // shows what an attack costs now
  void SendChangeWeaponScale(const WeaponData& weapon, float scale);  // shows a melee weapon larger; 1: as it is

  // --- nothing here calls this
  void OnCumulateWeaponChange();

 private:
  Player& GetPlayer() const;                        // the hero, as EntSelf is
  void OnceViewExists(std::function<void()> send);  // sends now, or when the hero's view is bound

  // --- what follows a change (weapon_changes.cpp). OnMainWeaponChanged() and OnSecondaryWeaponChanged() end the use of
  // the old weapon by Deactivate(), and begin that of the new one by Activate(). If the hero no longer carries a
  // weapon, NotifyLost() is called, too.
  void OnSelected(const Change& change);           // another slot, or another weapon in it
  void OnMainWeaponChanged(const Change& change);  // `before` or `now` is null: an empty hand
  void OnSecondaryWeaponChanged();
  void Activate(CarriedWeapon* weapon);                     // gives him what the weapon brings while it is in use
  void ResetCharge(CarriedWeapon& weapon);                  // a part of Activate()
  void Deactivate(CarriedWeapon& weapon);                   // takes it from him, and ends its attacks
  static void NotifyLost(CarriedWeapon& weapon);            // the weapon ends its helpers and effects
  void Drop(CarriedWeapon& weapon, const WeaponPick& how);  // it makes room for a new weapon
  void DropPart(CarriedWeapon& weapon, TSVector createPos, bool randomPos);  // beside createPos
  void ForgetSecondaryWeapon(CarriedWeapon* weapon);                         // that this weapon has brought
  void ChangeAnims(const CarriedWeapon* weapon);                             // his clips; null: without a weapon
  bool CheckWeaponLocked();  // true: he can't change weapons, since a skill has lent him one. Also tells the player
  std::vector<Ref<CarriedWeapon>> WeaponsInUse() const;  // in his hand, his bare hands, and the secondary one
  void GiveSkills(CarriedWeapon& weapon);
  void TakeSkillsBack(CarriedWeapon& weapon);
  void CreateHurtingAreas(CarriedWeapon& weapon);  // around him, for weapons with AttackAI_Auto_Collider
  void RemoveHurtingAreas(CarriedWeapon& weapon);
  void PostWeaponChange(CarriedWeapon* old, CarriedWeapon* weapon, WeaponGroupType group);  // tells the views
  enum class Use { Begins, Ends };
  void ShowUseEffect(const CarriedWeapon* weapon, Use use);  // some weapons have an effect for one or both

  // --- each logic frame
  void TickSwingAndCooldown(WeaponData& weapon);
  void TickSwing(WeaponData& weapon);        // starts and ends the hits of the swing
  void TickStoredShots(WeaponData& weapon);  // a gun that stores shots gets another one
  void TickBeam(WeaponData& weapon);         // a beam costs energy
  void TickQueuedShots(WeaponData& weapon);  // fires the next one

  // --- attacks (weapon_attack.cpp, weapon_swings.cpp). Attack() calls AttackWith(), which chooses:
  // - a gun: StartShooting()
  // - a melee weapon: StartMeleeAttack(), and then AttackSword()
  // - bare hands: Punch(), and then AttackSword()
  // AttackSword() starts a combo by StartCombo(), or a single swing by StartSwing().
  bool AttackWith(CarriedWeapon* weapon, WeaponGroupType group);
  bool StartShooting(CarriedWeapon& weapon);
  bool StartMeleeAttack(WeaponData& weapon);
  bool Punch();
  bool StartCharge(WeaponData& weapon);
  enum class Hand { Bare, WithWeapon };
  void SwitchHand(const WeaponData* weapon, Hand hand);
  void SwitchSpeed(const WeaponData* weapon);  // sets the speed of his attack clips

  // --- swings (weapon_swings.cpp)
  bool StartCombo(WeaponData& weapon);
  bool StartSwing(WeaponData& weapon, FP attackSpeed, bool ignoreCD);
  void AddSwingHits(WeaponData& weapon, int startTime, FP scale);            // by AttackFx(). Not for combos
  void ShowSwingOnHero();                                                    // some weapons have an effect for it
  void ThrowBullets(const ExtraBulletData& bulletData, WeaponData& weapon);  // some swings do that
  void ThrowBulletsOfLongCharge(WeaponData& weapon);
  void ReadSwingEffects(WeaponData& weapon);  // from its row

  // --- aim, clips and shots (weapon_attack.cpp)
  void FaceTarget();
  void ForceAnim(const char* state);
  void OnShotReleased(const std::string& eventString, int nType, const EventArgs& args);  // by his shooting state
  void QueueShot(WeaponData* weapon);  // fires at once if the weapon has no cooldown

  // --- beams (weapon_attack.cpp)
  void LightBeam(WeaponData& weapon);
  void EndBeam(WeaponData* weapon);

  // --- charges (weapon_charge.cpp)
  void OnCumulateFull(FP);                    // of a skill: see SetSpellCharge
  void ShowChargeEffect(WeaponData& weapon);  // at the muzzle
  void HideChargeEffect(WeaponData& weapon);
  void ShowChargeSteps(WeaponData& weapon, int maxGridNum);
  void RestartSpellCharge();
  void PostChargeBar(const WeaponData& weapon, bool show, FP eachTime, int grids, int fullGrids = 0);

  Entity* EntSelf = nullptr;  // the hero. Owns this
  TimerSystem* mTimerSys = nullptr;
  std::map<int, Ref<CarriedWeapon>> secondaryOf;  // by the ID of the weapon that brings the secondary one
  FP animSpeedBonus;                              // what the weapon in his hand adds to the speed of his attack clips
  int swingsSinceBullets = 0;                     // since the last swing that threw bullets
  bool isSpellCharging = false;                   // see SetSpellCharge
  // Where swings hurt.
  std::vector<EffectShapeData> swingShapes;            // for each effect of the main melee weapon; empty: he has none
  std::shared_ptr<EffectShapeData> chargedSwingShape;  // of its charged swing; null: like others
  std::shared_ptr<EffectShapeData> punchShape;         // of the bare hands
};
