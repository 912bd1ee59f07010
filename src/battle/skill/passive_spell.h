// The passive skills that an entity has learnt, such as the ones that a hero chooses when he rises a level.
//
// A skill is a CSpell, and comes from a row of the table Skill_skill. It consists of spells (CPassiveSpell), which come
// from rows of Skill_alone. A spell changes attributes as long as the entity has the skill. If its row names a script,
// the spell can do more, such as react to events or act at intervals.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "battle/forward.h"
#include "battle/world/event_mgr.h"

struct GoodData;
struct TSkill_alone;
struct TSkill_skill;

class CPassiveSpell : public Object {
 public:
  CPassiveSpell();
  ~CPassiveSpell() override;
  static Ref<CPassiveSpell> CreateSpell(std::string_view scriptID);  // empty or unknown: it only changes attributes

  void Load(Entity& entity, Row<TSkill_skill> skilldata, Row<TSkill_alone> skill);
  void UnLoad();
  void ModifyAttr(int attrIdx, const std::string& attrStr) { OnModifyAttr(attrIdx, attrStr); }  // by a buff
  void LoadAttrs(int symbol);  // 1: adds the changes of attributes, -1: takes them back
  void RemoveEffect();

  const Row<TSkill_alone>& SpellRow() const { return _Dat; }
  const Row<TSkill_skill>& SkillRow() const { return _SkDat; }  // of its skill

  // --- nothing here calls this
  void ModifyAttrServer(const std::string& attrStr) { OnModifyAttrServer(attrStr); }

 protected:
  virtual void OnModifyAttr(int, const std::string&) {}  // replaces one argument
  virtual void OnModifyAttrServer(const std::string&) {}
  virtual void OnLoad() {}
  virtual void OnUnLoad() {}  // only after an OnLoad() without errors. The world may be ending

  // OnLoad() reads the arguments of the row, such as "1500|20", with these. If something is missing, they log an error
  // and return false. Then OnLoad() has to return, and the spell does nothing but change attributes. firstNumber: the
  // arguments from there on have to be numbers.
  bool CheckArgs(std::size_t least, std::string_view tooFew, std::size_t firstNumber = 0);
  bool CheckBulletArg(std::size_t i);  // the argument has to be the id of a bullet
  bool CheckBuffArg(std::size_t i);
  bool FailLoad(std::string_view reason);  // always returns false

  bool ChangeArg(int idx, const std::string& text, std::string_view name);  // false: it has no such argument
  FP Number(std::size_t i) const { return ToNumber(mArgs.at(i)).value_or(0); }
  FP Seconds(std::size_t i) const { return Number(i) / 1000; }
  int Integer(std::size_t i) const;  // for ids, which may be too large for FP

  // These end when the spell ends.
  void ListenToHero(std::string_view event, EventHandle handle);
  void ListenToMap(std::string_view event, EventHandle handle);
  void EachFrame(Handler<FP> update);
  void StopListeningToHero();

  std::vector<std::string> mArgs;  // empty until CheckArgs() reads them
  TimerSystem* mTimerSys = nullptr;

  Ref<EffectEntity> _EffTmp;      // stays where the entity has learnt the skill. Null: the row names none
  bool _HasInited = false;        // between Load() and UnLoad()
  std::vector<GoodData> lstEffs;  // the changes of attributes
  Entity* _EntSrc = nullptr;      // owns this
  Row<TSkill_alone> _Dat;
  Row<TSkill_skill> _SkDat;

 private:
  static std::optional<FP> ToNumber(std::string_view text);
  using Subscriptions = std::vector<std::pair<std::string, EventHandle>>;
  Subscriptions heroEvents, mapEvents;
  std::vector<Handler<FP>> updates;
  bool loadFailed = false;  // by one of the Need functions
};

// The classes of spells, by the name of the script. Each source file adds its own.
class SpellClasses {
 public:
  template <class T>
  void Add(std::string_view script) {
    Add(script, [] { return Ref<CPassiveSpell>(Make<T>()); });
  }
  Ref<CPassiveSpell> Create(std::string_view script) const;

 private:
  using Maker = Ref<CPassiveSpell> (*)();
  void Add(std::string_view script, Maker make);  // throws if there is one already
  std::map<std::string_view, Maker> makers;
};
void RegisterCritSpells(SpellClasses& classes);
void RegisterElementSpells(SpellClasses& classes);
void RegisterKillAndTimeSpells(SpellClasses& classes);
void RegisterShieldSpells(SpellClasses& classes);

// A passive skill that an entity has (installed_skill.cpp).
class CSpell : public Object {
 public:
  CSpell(Row<TSkill_skill> skCfg, Entity& entSrc);
  ~CSpell() override;

  void InstallEffects();
  void UnLoad();
  CPassiveSpell* GetSpellEffByID(int effID) const;  // null: it has no such spell

  // --- nothing here calls this
  void ModifyAttrServer(const std::string& attrStr);

 private:
  void RefreshSpellAttrs(int symbol);
  void AddEffOne(int effID);

  Row<TSkill_skill> _SkCfg;
  std::vector<Ref<CPassiveSpell>> _EffList;
  Entity* _EntSrc = nullptr;  // owns this
};
