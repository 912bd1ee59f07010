// A buff on an entity, its owner. While the buff lasts, it changes the owner's attributes, and may stun the owner. It
// also takes or gives HP, at its start and at intervals. A row of the buff table describes all this. If the row names a
// script, a class of buff_scripts.cpp adds to it.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/combat/buff_records.h"
#include "battle/forward.h"
#include "config/good_data.h"
#include "config/row.h"

struct TBuff_alone;

// Takes HP from the buff's owner, or heals. "HP - 1000/50" takes 50 HP every second.
struct HpEffect {
  std::string kind;  // what the amount is a number or a share of: "HP", "Attack%". Empty: the effect does nothing
  FP amount;         // negative for damage. In percent if it is a share
  FP interval;       // s; 0: the effect comes only once
  FP intervalStart;  // of the current interval, on the battle's clock
  int count = 0;     // how often the effect has come since the buff's time began
};
using CBuffEffDat = HpEffect;  // old name

class CBuffEffect : public Object {
 public:
  CBuffEffect() : Object(&worldDeletionList) {}
  // Starts the buff. The source is the entity that gives it, or null. Some buffs need the numbers: see Arg().
  void Initialize(Entity& target, Entity* source, std::vector<FP> numbers, Row<TBuff_alone> buffRow);
  void TimeReset();                                // its time begins again
  void Renew(Entity* source) { OnRenew(source); }  // the source gave the same buff again
  void OnTick();
  void Dispose();  // takes the changes of attributes and the stun back

  int BuffID = 0;
  const Row<TBuff_alone>& Cfg() const { return row; }
  bool IsEnd() const { return isFinished; }   // its time is over, and the buff manager removes it
  FP StartTime() const { return startTime; }  // on the battle's clock; later than now if the row has a delay
  FP EndTime() const { return endTime; }      // means nothing if the row has no time
  void SetFormuModifier(std::shared_ptr<BuffFormuModifier> newModifier) { modifier = std::move(newModifier); }

  // --- levels: only if HasLevels()
  bool HasLevels() const;
  int Level() const { return level; }
  void ApplyLevelData(const BuffLevelData& levelData) { levels = levelData; }
  void IncreaseLevel();
  void DecreaseLevel();

 protected:
  // --- what the scripts change
  virtual void OnBegin() {}
  virtual void OnRenew(Entity*) {}  // the entity that gave the buff again; null: none
  virtual void OnDispose() {}
  virtual void OnFrame() {}
  virtual FP ScaleHpChange(FP hpChange) { return hpChange; }  // of each effect
  virtual void ApplyEffect(const HpEffect& effect);           // each time that an effect comes

  Entity* Source() const { return giver.Get(); }  // the entity that gave the buff; null: none
  // A number that came with the buff, or the default if there are fewer. Number 0 multiplies the damage of lightning,
  // and some scripts use it in their own ways. Number 1 is additional damage of each effect. Number 2 is the time in ms
  // of the area that gave the buff.
  FP Arg(std::size_t index, FP defaultValue) const { return index < args.size() ? args[index] : defaultValue; }
  FP Now() const;    // on the battle's clock, s
  void BeginStun();  // stuns the owner until EndStun() or the end of the buff (stuns.cpp)
  void EndStun();
  enum class Timing { Once, Repeated };
  HpEffect ReadEffect(std::string_view entry, Timing timing);  // "HP - 50", repeated "HP - 1000/50"

  Row<TBuff_alone> row;
  Entity* owner = nullptr;  // has the buff
  FP startTime, endTime;    // on the battle's clock
  FP stunEndTime = -1;      // if the stun ends before the buff; -1: it ends with the buff

 private:
  // --- the start
  void BeginBuff();
  void ApplyFirstEffects();
  void BeginLightning();  // the first effects of a buff with the element lightning
  void ApplyAttributes();
  void ChangeAttributes(const std::vector<GoodData>& changes, int symbol);  // see CEntityData::ApplyOrRevert()

  // --- effects on the HP
  std::vector<std::string> EffectEntries(std::string_view cell) const;  // of sFirstEffects or sEffects
  HpEffect ReadFormula(std::string_view entry);                         // "(100 * 2 + Lv):500"
  void ReadRepeatedEffects();
  std::vector<HpEffect> TakeDueEffects();
  FP GetHPChange(const HpEffect& effect) const;

  // --- after a change of the level
  void ApplyLevelAttributes();
  void ApplyLevelAttribute(const std::string& entry);
  enum class Intervals { GoOn, BeginAgain };
  void RenewEffects(Intervals intervals);

  // --- what the player sees: one effect while the buff lasts, and one at its end
  enum Visual : std::size_t { Lasting, Final };  // their places in the cell sFxId: "4000101|4000102"
  Ref<EffectEntity> Show(Visual visual);         // null: nothing to show
  void RemoveVisuals();
  Ref<EffectEntity> lastingVisual, finalVisual;

  Ref<Entity> giver;
  std::vector<FP> args;
  std::shared_ptr<BuffFormuModifier> modifier;  // null: the row's own effects
  bool isFinished = false;                      // its time is over
  bool isDisposed = false;
  bool isStunning = false;    // this buff counts in the owner's DizzyCount
  bool isFromWeapon = false;  // it began when the owner took a weapon or a part into use
  BuffLevelData levels;
  int level = 0;
  std::vector<HpEffect> repeatedEffects;
  std::vector<GoodData> attributeChanges;  // in force, and the same at each level
  std::vector<GoodData> levelChanges;      // in force, and follow the level
  HiddenLosses hiddenLosses;
};

// Makes the class for a script's name: buff_scripts.cpp.
struct CBuffFactory {
  static Ref<CBuffEffect> CreateBuff(std::string_view typeStr);  // a plain buff for unknown names
};
