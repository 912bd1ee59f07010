// What a passive skill does while it is installed: a skill of the table holds several spells, and a spell's row may
// name a script with a class of its own.
#pragma once

#include <memory>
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

  void Load(Entity& entity, Row<TSkill_skill> skilldata, Row<TSkill_alone> skill, const EventArgs& args);
  void UnLoad();
  void ModifyAttr(int attrIdx, const std::string& attrStr) { OnModifyAttr(attrIdx, attrStr); }
  void LoadAttrs(int symbol);
  void RemoveEffect();

  const Row<TSkill_alone>& Dat() const { return _Dat; }
  const Row<TSkill_skill>& SkDat() const { return _SkDat; }  // of the skill that holds it

 protected:
  virtual void OnModifyAttr(int, const std::string&) {}
  virtual void OnLoad(const EventArgs&) { OnLoad(); }
  virtual void OnLoad() {}
  virtual void OnUnLoad() {}

  Ref<EffectEntity> _EffTmp;  // shown while it is loaded
  bool _HasInited = false;
  std::vector<GoodData> lstEffs;
  Entity* _EntSrc = nullptr;  // owns this
  Row<TSkill_alone> _Dat;
  Row<TSkill_skill> _SkDat;
};

// One installed skill.
class CSpell : public Object {
 public:
  CSpell(Row<TSkill_skill> skCfg, Entity& entSrc);
  ~CSpell() override;

  void InstallEffects(const EventArgs& args);
  void UnLoad();
  CPassiveSpell* GetSpellEffByID(int effID) const;

 private:
  void RefreshSpellAttrs(int symbol);
  void AddEffOne(int effID, const EventArgs& args);

  Row<TSkill_skill> _SkCfg;
  std::vector<Ref<CPassiveSpell>> _EffList;
  Entity* _EntSrc = nullptr;  // owns this
};
