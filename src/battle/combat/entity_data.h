// The combat state of an entity: attributes, HP, energy ("MP"), shield, level and stuns, and the rules that passive
// spells switch on.
#pragma once

#include <map>
#include <string>
#include <utility>

#include "battle/combat/attributes.h"
#include "battle/world/hit.h"

struct BuffFormuModifier;
struct ExpData;
struct HiddenLosses;
struct TFx_fx;

// How a hero's shield grows again: first he must not be hit or healed for cfg_OutTimeBattle, then he gets
// cfg_RecoveValue points every cfg_RecoveSpace.
struct RecoveShield {
  int cfg_RecoveValue = 0, cfg_RecoveSpace = 0, cfg_OutTimeBattle = 0;  // points, ms, ms
  FP curOutBattleTime, curTime;                                         // ms since the last hit and the last points
  void Reset() { curOutBattleTime = curTime = 0; }                      // at each hit and heal, but not at life steal
};

// A hit that takes at least HpPer percent of the maximum HP does DecreasePer percent less damage.
struct HurtDecreaseData {
  FP HpPer, DecreasePer;  // 0 to 100, since fractions such as 0.1 would be inexact
  bool Enable = false;
  void Init(FP hpPer, FP decPer) { HpPer = hpPer, DecreasePer = decPer, Enable = true; }
  void Reset() { *this = {}; }
};

// A kill may heal the killer. There are several bands, and each holds while the killer has less than HpPer of the HP.
struct KillRateRecoverDataOne {
  FP HpPer;     // 0 to 1
  FP Rate;      // the chance of the heal, 0 to 1
  int Num = 0;  // HP
};
struct KillRateRecoverData {
  std::vector<KillRateRecoverDataOne> DataList;
  void Init(const std::vector<std::string>& texts);  // "50;20;100": below 50 % of the HP, with a chance of 20 %, 100 HP
  const KillRateRecoverDataOne* FilterDataOne(FP hpPercent) const;  // the last band that fits, or null
};

// Each heal beyond the maximum HP adds a layer to the over-shield, and each layer stops one hit completely.
struct OverShieldData {
  int OnceNum = 0;                // nothing reads it
  int MaxNum = 0;                 // layers; 0: the rule is off
  int FxID = 0, FxIDEnd = 0;      // effects of the shield, and of a layer that is used up
  Row<TFx_fx> FxBean, FxEndBean;  // their rows
  void Init(int onceNum, int maxNum, int fxID, int fxIDEnd);
  void Reset() { *this = {}; }
};

// Wounded targets are easier to hit critically: the chance rises by CritAddPer for each TargetHpPer of the HP that the
// target has lost.
struct TargetLowHpData {
  FP TargetHpPer, CritAddPer;  // 0 to 1
  bool Enable = false;
  void Init(FP hpPer, FP critAdd) { SetData(hpPer, critAdd), Enable = true; }
  void SetData(FP hpPer, FP critAdd) { TargetHpPer = hpPer, CritAddPer = critAdd; }
  void Reset() { *this = {}; }
};

// Bullets are stronger against a target that has already taken mTargetTimes of them. Nothing here switches it on.
struct TargetAttrData {
  int mTargetTimes = 0;
  std::shared_ptr<const std::vector<GoodData>> mAttrData;  // changes of the shooter's attributes, for that hit alone
  bool mEnable = false;
  void Init(const std::vector<std::string>& args);  // {"2", "HitToGround + 10;HitVampire + 5"}
  void Reset() { *this = {}; }
  bool CheckApplyEff(int times) const { return mEnable && mTargetTimes < times; }
};

// What the buffs of the script "Freeze" do that this entity gives.
struct IceElemExtraData {
  int mInterval = 100000;                             // ms between two freezes
  int mDizzyTime = 0;                                 // ms that each of them lasts
  std::string mFormuStr;                              // its effect: "HP - 0/5" takes 5 HP. Empty: nothing is frozen
  int mCD = 0;                                        // ms; the victim isn't frozen so soon after another stun
  void Init(const std::vector<std::string>& argArr);  // the four values in this order
};

// What an entity has of a maximum, such as its energy, while weapons change the maximum. It keeps its share: 50 of 100
// become 75 of 150.
class KeptShare {
 public:
  // The maximum changes from `before` to `after`. Returns what the entity has then, instead of `current`, but not less
  // than `least`.
  int64_t Follow(int64_t current, int64_t before, int64_t after, int64_t least = 0);
  void AddTo(StateHasher& hash) const;

 private:
  // Weapons may change the maximum many times in a row. Each result is computed from what the entity had before the
  // first of these changes, so roundings don't add up. After anything else that changes the value, such as a hit, the
  // next change counts as the first.
  int64_t first = 0, firstMax = 0;  // before the first of the changes
  int64_t last = -1, lastMax = 0;   // after the last one; -1: there was none
};

// Adds the source's bonuses for an element to damage, which is a change of HP below 0. Heals stay as they are. The name
// is "Att_Fire" or another element; with any other name, only the bonus for all elements counts.
FP AddElementBonus(const CAttributeBase& source, std::string_view name, FP hpChange);

class CEntityData : public Object {
 public:
  CEntityData();
  ~CEntityData() override;
  void Init(Entity& entity, int entityID);
  void DeInit();  // before the entity is destroyed

  Ref<CAttributeBase> attribute;
  int EntityID = 0;
  Entity* EntSelf = nullptr;  // owns this

  // --- HP and MP (life_and_energy.cpp)
  int64_t MaxHP = 0, CurrentHP = 0, MpMax = 0, CurrentMP = 0;
  int64_t GetHpMaxValue() const;  // computes MaxHP from the attributes. Their sum may also be below 1
  int64_t GetMPValueMax() const;  // computes MpMax in the same way
  FP GetHPPercent() const;        // 0 to 1
  int64_t GetCurrentMPValue() const { return CurrentMP; }
  void ChangeMPValue(int64_t cost);             // takes energy away; a negative cost gives energy
  void Attribute_MP(int64_t value);             // gives energy
  void Attribute_HP(int64_t value);             // heals
  void Attribute_HPPercent(int64_t value);      // heals by ten-thousandths of the maximum HP
  void Attribute_HPBasePercent(int64_t value);  // the same, but HP2HPAddPercent doesn't add to it
  void SendChangeHPView();                      // shows a hero's HP again

  // --- changes of the maximum HP, energy and shield. If a maximum rises, the entity also gets as much of its HP,
  // energy or shield: 50 of 100 HP become 100 of 150. There are two exceptions:
  // - A weapon changes the maximum. The hero keeps his share, and has 75 of 150 HP: see KeepShares.
  // - A buff that has lowered the maximum ends. Its owner only gets back what the buff has cut off. With a maximum of
  //   400 instead of 800, he has 400 of his 800 HP, and then 800 again. But 100 HP stay 100: see HiddenLosses.
  bool keepsShares = false;  // true while a weapon changes a maximum
  KeptShare hpShare, energyShare, shieldShare;
  HiddenLosses* hiddenByBuff = nullptr;  // of the buff that changes attributes now; null: something else does

  // In a larger team, monsters are stronger (team_strength.cpp). A second call takes account of friends who have left.
  void AddAttrOnTeamModle();

  // --- shield (shield.cpp)
  int CurrentShield = 0;
  int GetCurrentShield() const { return CurrentShield; }
  int64_t GetMaxShield() const;
  bool NeedUpdateRecoveShield() const;
  void UpdateRecoveShield(FP dt);     // ms
  int ChangeShieldValue(int damage);  // takes damage off the shield. Returns the damage that the shield didn't stop
  void ReviveShieldValeToMax();       // makes the shield whole again

  // --- level (experience.cpp)
  static const int initialMaxLevel;
  int Level = 1, MaxLevel = initialMaxLevel;
  FP Exp;     // within the level
  FP ExpAdd;  // gained in this fight; counts when the room is passed
  void InitExp();
  void AddExp(FP value);
  void GainLevels();  // turns ExpAdd into levels
  int GetLevel() const { return Level; }

  FP GetSpeed() const;  // m a second

  // --- changes by key. Excute... applies those of CAttributeBase, and others such as "HPRecover". false: unknown key
  bool ExcuteAttributes(std::string_view name, int64_t value);
  bool ExcuteAttributes(const GoodData& good);
  bool ExcuteAttributes(std::string_view text);  // "Attack + 30"
  // Changes that hold as long as a buff, a skill or a charge. Heals, and other changes that happen only once, aren't
  // taken back.
  static constexpr int apply = 1, revert = -1;  // symbols for the next function
  void ApplyOrRevert(const std::vector<GoodData>& changes, int symbol);
  // A buff changes the HP: hpChange is negative for damage. The element is "Att_Fire" or another one, or empty.
  void ExcuteBuffs(Entity* source, int buffId, std::string_view element, FP hpChange);

  // --- stuns (stuns.cpp) and invincibility
  int DizzyCount = 0, InvincibleCount = 0;  // how many causes stun or protect the entity now
  void UpdateDizzy(int delta);              // 1: a stun begins; -1: it ends
  // Whether the last stun began at least "delay" seconds ago. If so, the next stun counts as begun. Below 0: the delay
  // is Monster_DizzyDelay.
  bool GetCanDizzy(FP delay);
  void SetDizzyTime(FP t) { mDizzyTime = t; }  // when the last stun began
  bool GetInvincible() const { return InvincibleCount > 0; }
  void UpdateInvincible(bool on) { InvincibleCount += on ? 1 : -1; }

  // --- attack (damage_formulas.cpp)
  int64_t GetAttackBase(int64_t extra = 0) const;  // extra: added before the percentages, such as a weapon's attack
  int64_t GetAttack(int64_t extra = 0) const;      // the same with all factors. Nothing here calls it
  int64_t GetBodyHit() const;                      // damage by touch
  int ChangeDecreaseHurt(int damage) const;        // applies DecreaseData
  // The damage formulas. This entity is hit; the result has attack_Real, and the type may have become Crit, Block or
  // Miss.
  CAttackData GetHurt(CAttackData hit);

  // --- what passive spells switch on
  std::shared_ptr<BuffFormuModifier> mBuffFormuModifier;  // nothing here sets it
  IceElemExtraData mIceExtraData;                         // nothing here sets it
  HurtDecreaseData DecreaseData;
  std::shared_ptr<OverShieldData> ShieldOverData;  // null: off
  TargetLowHpData TargLowHpData;
  TargetAttrData mTargetAttrData;
  std::vector<CPassiveSpell*> ruleSpells;  // that have set DecreaseData, ShieldOverData or TargLowHpData
  int CurOverShieldNum = 0;                // layers of the over-shield
  int EnableElemCrit = 0;  // spells by which BulletAttack::CritFac also counts for hits that give a debuff
  FP ExtraRate;            // added to CritFac if there is such a spell
  std::vector<const CPassiveSpell*> bombSpells;  // that can throw bombs. Only the first one, the oldest, does so
  std::vector<int> mElemTrigBuffs;               // the buffs of all bombs, one for each of these spells; 0: none

  FP accelerateFactor = 1;                     // of the speed; monsters change it for a run-up
  FP BulletSpeed = 1;                          // nothing reads it
  std::unique_ptr<RecoveShield> recoveShield;  // null: not a hero

  // --- elements of the entity's bullets. Nothing shows these
  GameBattleElementEnum ArrowTrailType = GameBattleElementEnum::eNone, ArrowHeadType = GameBattleElementEnum::eNone;
  void AddElement(GameBattleElementEnum e);
  void RemoveElement(GameBattleElementEnum e);

  // --- nothing here calls these
  bool IsMaxLevel() const { return Level >= MaxLevel; }
  void Modify_HP2Attack(FP v) { mHP2AttackRatio += v; }  // a wounded entity attacks harder

 private:
  void InitAttribute();
  void OnHPUpdate(int64_t before);  // the maximum before the change
  void OnMPMaxUpdate(int64_t before);
  void OnAddCurShield(int64_t value);
  void OnAddMaxShield(int64_t value);
  void SendHeal(FP value, FP extraShare = 0);  // extraShare 0.5: 50 % more
  void SendMPView(int64_t change);
  void SendShieldView();
  bool ExcuteOtherKey(std::string_view name, int64_t value);  // false: unknown key
  FP GetHP2HPAddPercent() const;
  void ChangeElementCount(GameBattleElementEnum e, int change);

  // --- the steps of the damage formulas, in their order (damage_formulas.cpp). hpChange is what the hit does so far,
  // and negative. The result is the new hpChange
  FP ApplyAttackerBonuses(CAttackData& hit, FP hpChange) const;  // also adds debuffs to the hit
  FP ApplyElements(const CAttributeBase& bonuses, const BulletBaseEntity& bullet, CAttackData& hit, FP hpChange) const;
  bool IsMissedBy(const Entity& attacker) const;  // makes a random draw
  FP ApplyResistances(const CAttackData& hit, FP hpChange) const;
  // The resistance to one element: "Att_Fire". With any other name, hpChange is only rounded up.
  FP ResistElement(std::string_view name, FP hpChange) const;

  int heroesOfBonus = 0;  // the team's size at the last call of AddAttrOnTeamModle()
  FP mHP2AttackRatio;     // 0 unless Modify_HP2Attack() is called
  FP mDizzyTime;          // when the last stun began
  int mOnAttackCnt = 0;   // hits that TargetAttrData counts
  std::unique_ptr<ExpData> exp_data;
  std::map<GameBattleElementEnum, int> mBuffAttrList;  // how often AddElement() was called for each element
  TimerSystem* mTimerSys = nullptr;
};

// While this exists, the hero keeps his share of the maximum HP, energy and shield when they change. For the bonuses of
// weapons: if he also got as much as they add, each change of weapons would heal him.
class KeepShares {
 public:
  explicit KeepShares(CEntityData& hero) : hero(hero), before(std::exchange(hero.keepsShares, true)) {}
  ~KeepShares() { hero.keepsShares = before; }
  KeepShares(const KeepShares&) = delete;
  KeepShares& operator=(const KeepShares&) = delete;

 private:
  CEntityData& hero;
  bool before;
};
