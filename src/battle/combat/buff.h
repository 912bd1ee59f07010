// A buff on an entity. While it lasts, it changes attributes, and it may stun its owner. It has effects on HP at its
// start and again and again. A row of the buff table describes all this. If the row names a script, a class of
// buff_scripts.cpp adds to it.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/combat/buff_records.h"
#include "battle/forward.h"
#include "config/good_data.h"
#include "config/row.h"

struct TBuff_alone;

// An effect on the owner's HP. "HP - 1000/50" takes 50 HP every second.
struct CBuffEffDat {
  std::string m_HurtTp;  // what m_Num is a number or a share of: "HP", "Attack%". Empty: no effect
  FP m_Num;              // negative for damage
  FP m_RefreshTime;      // s from one time to the next; 0: only once
  FP m_NowTime;          // when its present interval began, on the battle's clock
  int m_HitCnt = 0;      // how often it came since the buff's time began
};

class CBuffEffect : public Object {
 public:
  CBuffEffect() : Object(&worldDeletionList) {}
  // Starts the buff. The source is the entity that gave it, or null. args[0] multiplies the damage of lightning, and
  // the scripts use it in their own ways. args[1] is additional damage of each effect.
  void Initialize(Entity& owner, Entity* source, std::vector<FP> args, Row<TBuff_alone> row);
  void TimeReset();                                // its time begins again
  void Renew(Entity* source) { OnRenew(source); }  // the source gave the same buff again
  void OnTick();
  void Dispose();  // takes the changes of attributes and the stun back

  int BuffID = 0;
  const Row<TBuff_alone>& Cfg() const { return _BuffCfg; }
  bool IsEnd() const { return _isFinish; }   // its time is over, and the buff manager removes it
  FP StartTime() const { return _TmStart; }  // on the battle's clock; later than now if the row has a delay
  FP EndTime() const { return _TmEnd; }      // means nothing if the row has no time
  void SetFormuModifier(std::shared_ptr<BuffFormuModifier> modifier) { _FormuModifier = std::move(modifier); }

  // --- for buffs with levels
  int Level() const { return _Level; }
  void ApplyLevelData(const BuffLevelData& levelData) { levels = levelData; }
  void IncreaseLevel();
  void DecreaseLevel();

 protected:
  // --- what the scripts change
  virtual void OnBegin() {}
  virtual void OnRenew(Entity*) {}
  virtual void OnDispose() {}
  virtual void OnCheckDizzy() {}                   // each frame
  virtual FP OnValue(FP value) { return value; }   // of each effect
  virtual void ApplyBuff(const CBuffEffDat& dat);  // each time that an effect comes

  Entity* Source() const { return _EntTarg.Get(); }  // the entity that gave the buff; null: none
  FP Now() const;                                    // on the battle's clock, s
  void BeginStun();  // stuns the owner until EndStun() or the end of the buff (stuns.cpp)
  void EndStun();
  enum class Timing { Once, Repeated };
  CBuffEffDat ReadEffect(std::string_view entry, Timing timing);  // "HP - 50", repeated "HP - 1000/50"

  Row<TBuff_alone> _BuffCfg;
  Entity* _EntSelf = nullptr;  // the entity that has the buff, and owns it
  Ref<Entity> _EntTarg;        // see Source(), in spite of the name
  std::vector<FP> _ArgCfgs;    // see Initialize()
  FP _TmStart, _TmEnd;
  FP mNextIceRemoveTime = -1;  // when the stun ends, if it ends before the buff; -1: with the buff

 private:
  std::vector<std::string> EffectEntries(std::string_view cell) const;  // of sFirstEffects or sEffects
  CBuffEffDat ReadFormula(std::string_view entry);                      // "(100 * 2 + Lv):500"
  void BeginBuff();                                                     // the whole start: stun, effects, attributes
  void ApplyFirstEffects();                                             // those of sFirstEffects
  void ApplyAttributes();
  void RefreshDynamicAttrs();  // after a change of the level
  void ApplyDynamicAttr(const std::string& entry);
  void BeginLightning();
  void BeginEffs();  // reads the repeated effects of sEffects
  enum class Intervals { GoOn, BeginAgain };
  void RenewEffs(Intervals intervals);  // reads the repeated effects again
  FP GetHPChange(const CBuffEffDat& dat) const;
  Ref<EffectEntity> ShowEffect(std::size_t place);  // an effect of the cell sFxId. null: nothing to show
  void RemoveVisuals();

  BuffLevelData levels;
  int _Level = 0;
  std::shared_ptr<BuffFormuModifier> _FormuModifier;  // null: the row's own effects
  bool _isForever = false, _isFinish = false, disposed = false, isStunning = false;
  std::vector<GoodData> _AttDatList, mDynamicAttrs;  // the changes now in force; the dynamic ones follow the level
  std::vector<CBuffEffDat> _Effs;
  std::vector<Ref<EffectEntity>> _TmpEff;  // shown while the buff lasts
  Ref<EffectEntity> _ExtraEff;             // shown at its end
};

// Makes the class for a script's name: buff_scripts.cpp.
struct CBuffFactory {
  static Ref<CBuffEffect> CreateBuff(std::string_view typeStr);  // a plain buff for unknown names
};
