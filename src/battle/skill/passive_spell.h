// The passive skills that an entity has learnt, such as those that the player chooses when his hero rises a level.
//
// Mind the names: a passive skill is a CSpell, from a row of the table Skill_skill. It consists of passive spells,
// which are objects of CPassiveSpell, from rows of Skill_alone. A spell changes attributes as long as the entity has
// the skill. If its row names a script, the spell can do more, such as react to events or act at intervals.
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

  void Load(Entity& entity, Row<TSkill_skill> skillRow, Row<TSkill_alone> spellRow);  // the entity gets the spell
  void UnLoad();                                                                      // and loses it
  void ModifyAttr(int attrIdx, const std::string& attrStr) { OnModifyAttr(attrIdx, attrStr); }  // a buff does this

  const Row<TSkill_alone>& SpellRow() const { return spellRow; }
  const Row<TSkill_skill>& SkillRow() const { return skillRow; }  // of the skill that has this spell

  // --- nothing here calls this
  void ModifyAttrServer(const std::string& attrStr) { OnModifyAttrServer(attrStr); }

 protected:
  virtual void OnModifyAttr(int, const std::string&) {}  // a new text for the argument with this index
  virtual void OnModifyAttrServer(const std::string&) {}
  virtual void OnLoad() {}    // reads the arguments, and starts what the spell does
  virtual void OnUnLoad() {}  // only after an OnLoad() without errors. The world may be ending

  // --- the arguments, from a cell such as "1500|20". Classes with several arguments name the indexes in an enum.
  // The checks are for OnLoad(). If they find a mistake, they log an error and return false. Then OnLoad() has to
  // return, and the spell does nothing but change attributes.
  // firstNumber: the arguments from this index on have to be numbers.
  static constexpr std::size_t noNumbers = std::string::npos;
  bool CheckArgs(std::size_t minCount, std::string_view errorIfFewer, std::size_t firstNumber = 0);
  bool CheckBulletArg(std::size_t i);      // the argument has to be the id of a bullet
  bool CheckBuffArg(std::size_t i);        // the argument has to be the id of a buff
  bool FailLoad(std::string_view reason);  // always returns false

  // For OnModifyAttr(): sets the argument. False: the text doesn't fit. className: for the log.
  bool ChangeArg(int idx, const std::string& text, std::string_view className);
  FP Number(std::size_t i) const { return ToNumber(mArgs.at(i)).value_or(0); }
  FP Seconds(std::size_t i) const { return Number(i) / 1000; }  // of an argument in ms
  int Integer(std::size_t i) const;                             // for ids, which may be too large for FP

  // --- events and ticks, until the spell ends
  void ListenToHero(std::string_view event, EventHandle handle);
  void ListenToMap(std::string_view event, EventHandle handle);
  void EachFrame(Handler<FP> update);  // the argument is the length of the frame in seconds

  std::vector<std::string> mArgs;  // empty until CheckArgs() reads them
  TimerSystem* mTimerSys = nullptr;

  Entity* hero = nullptr;  // has the spell, and owns this. Only heroes learn spells in this game
  Row<TSkill_alone> spellRow;
  Row<TSkill_skill> skillRow;  // of the skill that has this spell
  bool isLoaded = false;       // between Load() and UnLoad()

 private:
  static std::optional<FP> ToNumber(std::string_view text);
  using Subscriptions = std::vector<std::pair<std::string, EventHandle>>;
  Subscriptions heroEvents, mapEvents;
  std::vector<Handler<FP>> updates;
  std::vector<GoodData> attributeChanges;
  Ref<EffectEntity> effect;  // stays where the hero has learnt the skill. Null: the row names no effect
  bool loadFailed = false;   // FailLoad() was called
};

// The classes of spells, by the name of their script. Each source file adds its own classes.
class SpellClasses {
 public:
  template <class T>
  void Add(std::string_view script) {
    Add(script, [] { return Ref<CPassiveSpell>(Make<T>()); });
  }
  Ref<CPassiveSpell> Create(std::string_view script) const;

 private:
  using Maker = Ref<CPassiveSpell> (*)();
  void Add(std::string_view script, Maker make);  // throws if the script has a class already
  std::map<std::string_view, Maker> makers;
};
void RegisterCritSpells(SpellClasses& classes);
void RegisterElementSpells(SpellClasses& classes);
void RegisterKillAndTimeSpells(SpellClasses& classes);
void RegisterShieldSpells(SpellClasses& classes);

// A passive skill that an entity has (installed_skill.cpp).
class CSpell : public Object {
 public:
  CSpell(Row<TSkill_skill> row, Entity& owner);
  ~CSpell() override;

  void InstallEffects();  // gives the entity all that the skill does: changes of attributes, spells and buffs
  void UnLoad();          // takes all of that back
  CPassiveSpell* GetSpellEffByID(int effID) const;  // the id is the spell's in Skill_alone. Null: no such spell

  // --- nothing here calls this
  void ModifyAttrServer(const std::string& attrStr);

 private:
  void ChangeAttributes(int symbol);  // CEntityData::apply or revert
  void AddSpell(int id);

  Row<TSkill_skill> row;
  std::vector<Ref<CPassiveSpell>> spells;
  Entity* owner = nullptr;  // owns this
};
