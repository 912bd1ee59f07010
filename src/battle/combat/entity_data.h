// The combat state of one entity: attributes, HP, MP, shield, level, stuns, and the rules that passive spells switch
// on.
#pragma once

#include <map>
#include <string>

#include "battle/combat/attributes.h"
#include "battle/world/hit.h"

struct BuffFormuModifier;
struct ExpData;
struct TFx_fx;

struct RecoveShield {
  int cfg_RecoveValue = 0, cfg_RecoveSpace = 0, cfg_OutTimeBattle = 0;  // points; ms
  FP curOutBattleTime, curTime;
  void Reset() { curOutBattleTime = curTime = 0; }
};

struct HurtDecreaseData {
  FP HpPer, DecreasePer;  // percent: as fractions they would miss whole numbers
  bool Enable = false;
  void Init(FP hpPer, FP decPer) { HpPer = hpPer, DecreasePer = decPer, Enable = true; }
  void Reset() { *this = {}; }
};

struct KillRateRecoverDataOne {
  FP HpPer, Rate;
  int Num = 0;
};
struct KillRateRecoverData {
  std::vector<KillRateRecoverDataOne> DataList;
  bool Enable = false;
  void Init(const std::vector<std::string>& texts);
  void Reset() { *this = {}; }
  const KillRateRecoverDataOne* FilterDataOne(FP hpPercent) const;
};

struct OverShieldData {
  int OnceNum = 0, MaxNum = 0, FxID = 0, FxIDEnd = 0;
  Row<TFx_fx> FxBean, FxEndBean;
  void Init(int onceNum, int maxNum, int fxID, int fxIDEnd);
  void Reset() { *this = {}; }
};

struct TargetLowHpData {
  FP TargetHpPer, CritAddPer;
  bool Enable = false;
  void Init(FP hpPer, FP critAdd) { SetData(hpPer, critAdd), Enable = true; }
  void SetData(FP hpPer, FP critAdd) { TargetHpPer = hpPer, CritAddPer = critAdd; }
  void Reset() { *this = {}; }
};

// Changes of his attributes for each bullet that hits somebody who took more than so many of such bullets.
struct TargetAttrData {
  int mTargetTimes = 0;
  std::shared_ptr<const std::vector<GoodData>> mAttrData;
  bool mEnable = false;
  void Init(const std::vector<std::string>& args);  // the count, and the changes with ';' between
  void Reset() { *this = {}; }
  bool CheckApplyEff(int times) const { return mEnable && mTargetTimes < times; }
};

// What an entity's freeze buffs do. Times in ms.
struct IceElemExtraData {
  int mInterval = 100000, mDizzyTime = 0;
  std::string mFormuStr;  // the effect of each freeze
  int mCD = 0;
  void Init(const std::vector<std::string>& argArr);
};

// A value of a buff or a bullet, strengthened by what its source adds to an element.
FP ElementBonus(const CAttributeBase& source, std::string_view name, FP v);

class CEntityData : public Object {
 public:
  CEntityData();
  ~CEntityData() override;
  void Init(Entity& entity, int entityID);
  void DeInit();

  Ref<CAttributeBase> attribute;
  int EntityID = 0;
  Entity* EntSelf = nullptr;  // owns this

  // --- HP and MP (life_and_energy.cpp)
  int64_t MaxHP = 0, CurrentHP = 0, MpMax = 0, CurrentMP = 0;
  int64_t GetHpMaxValue() const;
  int64_t GetMPValueMax() const;
  FP GetHPPercent() const;
  int64_t GetCurrentMPValue() const { return CurrentMP; }
  void ChangeMPValue(int64_t cost);
  void Attribute_MP(int64_t value);
  void Attribute_HP(int64_t value);
  void Attribute_HPPercent(int64_t value);
  void Attribute_HPBasePercent(int64_t value);
  void SendChangeHPView();

  // --- shield (shield.cpp)
  int CurrentShield = 0;
  int GetCurrentShield() const { return CurrentShield; }
  int64_t GetMaxShield() const;
  bool NeedUpdateRecoveShield() const;
  void UpdateRecoveShield(FP dt);                   // ms
  int ChangeShieldValue(int damage, bool bRecove);  // the damage that is left
  void ReviveShieldValeToMax();

  // --- level (experience.cpp)
  static const int levelsAtFirst;
  int Level = 1, MaxLevel = levelsAtFirst;
  FP Exp, ExpAdd;
  void InitExp();
  void AddExp(FP value);
  void CanLevelUp();
  int GetLevel() const { return Level; }

  FP GetSpeed() const;  // units a second

  // --- changes by key, of this data or of the attributes
  bool ExcuteAttributes(std::string_view name, int64_t value, bool isUseMedicine = false);  // false: nobody knows it
  bool ExcuteAttributes(const GoodData& good);
  bool ExcuteAttributes(std::string_view text);
  // For as long as a buff, a skill or a charge lasts: 1 puts the changes on, -1 takes them back, but for what happened
  // once, like a heal.
  void Hold(const std::vector<GoodData>& changes, int symbol);
  void ExcuteBuffs(Entity* source, int buffId, std::string_view name, FP value);

  // --- stuns (stuns.cpp) and invincibility
  int DizzyCount = 0, InvincibleCount = 0;
  void UpdateDizzy(int delta);
  bool GetCanDizzy(FP delay);
  void SetDizzyTime(FP t) { mDizzyTime = t; }
  bool GetInvincible() const { return InvincibleCount > 0; }
  void UpdateInvincible(bool on) { InvincibleCount += on ? 1 : -1; }

  // --- attack (damage_formulas.cpp)
  int64_t GetAttackBase(int64_t extra = 0) const;
  int64_t GetAttack(int64_t extra = 0) const;
  int64_t GetBodyHit() const;
  int ChangeDecreaseHurt(int damage) const;
  CAttackData GetHurt(CAttackData record);  // the damage formulas: this entity is the one who is hit
  FP GetBuffValueInternal(std::string_view name, FP value) const;  // less what the entity resists of an element

  // --- what passive spells switch on
  std::shared_ptr<BuffFormuModifier> mBuffFormuModifier;
  IceElemExtraData mIceExtraData;
  HurtDecreaseData DecreaseData;
  KillRateRecoverData KillRateRecData;
  std::shared_ptr<OverShieldData> ShieldOverData;
  TargetLowHpData TargLowHpData;
  TargetAttrData mTargetAttrData;
  int CurOverShieldNum = 0;
  bool EnableElemCrit = false;
  FP accelerateFactor = 1, ExtraRate, BulletSpeed = 1;
  int mElemSkillCnt = 0;
  std::vector<int> mElemTrigBuffs;
  std::unique_ptr<RecoveShield> recoveShield;  // heroes only

  // --- elements
  GameBattleElementEnum ArrowTrailType = GameBattleElementEnum::eNone, ArrowHeadType = GameBattleElementEnum::eNone;
  void AddElement(GameBattleElementEnum e);
  void RemoveElement(GameBattleElementEnum e);

  // --- nothing here calls these
  bool IsMaxLevel() const { return Level >= MaxLevel; }
  void Modify_HP2Attack(FP v) { mHP2AttackRatio += v; }

 private:
  void InitAttribute();
  void AddAttrOnTeamModle();  // team_strength.cpp
  void OnHPUpdate(int64_t before);
  void OnMPMaxUpdate(int64_t before);
  void OnAddCurShield(int64_t value);
  void SendHeal(FP value);
  void SendMPView(int64_t change);
  void SendShieldView();
  bool ModifyAttrByStr(std::string_view name, int64_t value, bool isUseMedicine);
  FP GetHP2HPAddPercent() const;
  void CountElement(GameBattleElementEnum e, int change);

  // The parts of the damage formulas (damage_formulas.cpp).
  const TargetAttrData* AddTargetOnAttackCnt(const CAttackData& record);
  bool GetMiss(const Entity* source) const;
  FP GetAttackToAdjust(CAttackData& record, FP v);
  FP ExcuteElement(const CEntityData& source, const BulletBaseEntity& bullet, FP v, CAttackData& record);
  FP GetHurtFromAdjust(const CAttackData& record, FP& v) const;

  FP mHP2AttackRatio, mDizzyTime;
  int mOnAttackCnt = 0;  // hits that TargetAttrData counts
  std::map<int, FP> explist;
  std::unique_ptr<ExpData> exp_data;
  std::map<GameBattleElementEnum, int> mBuffAttrList;
  TimerSystem* mTimerSys = nullptr;
};
