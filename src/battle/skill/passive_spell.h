// What a passive skill does while it is installed: a skill of the table holds several spells, and a spell's row may
// name a script with a class of its own.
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
  static Ref<CPassiveSpell> CreateSpell(std::string_view scriptID);  // a plain one for a script without a class

  void Load(Entity& entity, Row<TSkill_skill> skilldata, Row<TSkill_alone> skill);
  void UnLoad();
  void ModifyAttr(int attrIdx, const std::string& attrStr) { OnModifyAttr(attrIdx, attrStr); }
  void ModifyAttrServer(const std::string& attrStr) { OnModifyAttrServer(attrStr); }  // a change that the server tells
  void LoadAttrs(int symbol);
  void RemoveEffect();

  const Row<TSkill_alone>& Dat() const { return _Dat; }
  const Row<TSkill_skill>& SkDat() const { return _SkDat; }  // of the skill that holds it

 protected:
  virtual void OnModifyAttr(int, const std::string&) {}
  virtual void OnModifyAttrServer(const std::string&) {}
  virtual void OnLoad() {}
  virtual void OnUnLoad() {}  // not when its arguments were missing. The world may be ending: then nothing is made

  // The arguments of its row. Without what it needs it is an error record, and the spell does nothing.
  bool NeedArgs(std::size_t least, std::string_view tooFew, std::size_t firstNumber = 0);
  bool NeedBullet(std::size_t i);  // the one that this argument names
  bool NeedBuff(std::size_t i);
  bool Refuse(std::string_view reason);                                     // likewise; false
  bool ChangeArg(int idx, const std::string& text, std::string_view name);  // false: it has no such argument
  FP Number(std::size_t i) const { return ToNumber(mArgs.at(i)).value_or(0); }
  FP Seconds(std::size_t i) const { return Number(i) / 1000; }
  int Whole(std::size_t i) const;  // an id is too long for a decimal

  // What it listens to ends with it.
  void ListenToHero(std::string_view event, EventHandle handle);
  void ListenToMap(std::string_view event, EventHandle handle);
  void EachFrame(Handler<FP> update);
  void StopListeningToHero();

  std::vector<std::string> mArgs;
  TimerSystem* mTimerSys = nullptr;

  Ref<EffectEntity> _EffTmp;  // shown while it is loaded
  bool _HasInited = false;
  std::vector<GoodData> lstEffs;
  Entity* _EntSrc = nullptr;  // owns this
  Row<TSkill_alone> _Dat;
  Row<TSkill_skill> _SkDat;

 private:
  static std::optional<FP> ToNumber(std::string_view text);
  using Listening = std::vector<std::pair<std::string, EventHandle>>;
  Listening heroEvents, mapEvents;
  std::vector<Handler<FP>> updates;
  bool refused = false;
};

// The spells with a class of their own, by the name of their script. Each source lists its own.
class SpellClasses {
 public:
  template <class T>
  void Add(std::string_view script) {
    Add(script, [] { return Ref<CPassiveSpell>(Make<T>()); });
  }
  Ref<CPassiveSpell> Create(std::string_view script) const;

 private:
  using Maker = Ref<CPassiveSpell> (*)();
  void Add(std::string_view script, Maker make);  // fails when there is one already
  std::map<std::string_view, Maker> makers;
};
void ListCritSpells(SpellClasses& classes);
void ListElementSpells(SpellClasses& classes);
void ListKillAndTimeSpells(SpellClasses& classes);
void ListShieldSpells(SpellClasses& classes);

// One installed skill (installed_skill.cpp).
class CSpell : public Object {
 public:
  CSpell(Row<TSkill_skill> skCfg, Entity& entSrc);
  ~CSpell() override;

  void InstallEffects();
  void UnLoad();
  CPassiveSpell* GetSpellEffByID(int effID) const;
  void ModifyAttrServer(const std::string& attrStr);  // of all its spells

 private:
  void RefreshSpellAttrs(int symbol);
  void AddEffOne(int effID);

  Row<TSkill_skill> _SkCfg;
  std::vector<Ref<CPassiveSpell>> _EffList;
  Entity* _EntSrc = nullptr;  // owns this
};
