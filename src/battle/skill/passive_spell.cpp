#include "battle/skill/passive_spell.h"

#include "battle/combat/cells.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "battle/skill/effect_entity.h"
#include "battle/skill/skill_util.h"
#include "config/tables.h"
#include "core/log/diagnostic.h"

CPassiveSpell::CPassiveSpell() : Object(&worldLeftovers) {}
CPassiveSpell::~CPassiveSpell() = default;

// No script has a class of its own yet: a plain spell changes attributes and shows its effect.
Ref<CPassiveSpell> CPassiveSpell::CreateSpell(std::string_view) { return Make<CPassiveSpell>(); }

void CPassiveSpell::Load(Entity& entity, Row<TSkill_skill> skilldata, Row<TSkill_alone> skill, const EventArgs& args) {
  _HasInited = true;
  _EntSrc = &entity;
  _Dat = skill;
  _SkDat = skilldata;
  CSkillUtil::AddAttrsToList(skill->sAttributes, lstEffs);
  LoadAttrs(1);
  _EffTmp = CSkillUtil::CreateEffect(skill->iCreateEffectID, entity, TSVector::one, false);
  OnLoad(args);
}

void CPassiveSpell::LoadAttrs(int symbol) {
  for (const GoodData& change : lstEffs) _EntSrc->DataEntity->ExcuteAttributes(change.goodType, change.value * symbol);
}

void CPassiveSpell::RemoveEffect() {
  if (const auto effect = std::exchange(_EffTmp, nullptr)) effect->DisposeAll();
}

void CPassiveSpell::UnLoad() {
  if (!std::exchange(_HasInited, false)) return;
  const Ref<CPassiveSpell> keep(this);
  RemoveEffect();
  LoadAttrs(-1);
  OnUnLoad();
}

// --- an installed skill

CSpell::CSpell(Row<TSkill_skill> skCfg, Entity& entSrc) : _SkCfg(skCfg), _EntSrc(&entSrc) {}
CSpell::~CSpell() = default;

void CSpell::InstallEffects(const EventArgs& args) {
  RefreshSpellAttrs(1);
  for (const int id : CellNumbers(_SkCfg->sEffects, '|')) AddEffOne(id, args);
  for (const int id : CellNumbers(_SkCfg->sReplacebuffs, '|')) _EntSrc->RemoveBuff(id);
  for (const int id : CellNumbers(_SkCfg->sBuffs, '|')) _EntSrc->AddBuff(id);
  for (const int id : CellNumbers(_SkCfg->sDebuffs, '|')) _EntSrc->AddDebuff(id);
}

void CSpell::RefreshSpellAttrs(int symbol) {
  std::vector<GoodData> changes;
  CSkillUtil::AddAttrsToList(_SkCfg->sAttributes, changes);
  for (const GoodData& change : changes) _EntSrc->DataEntity->ExcuteAttributes(change.goodType, change.value * symbol);
}

void CSpell::AddEffOne(int effID, const EventArgs& args) {
  const auto row = CDTMgr::Instance().DT_Skill_Alone.GetItemByID(effID);
  if (!row) return Diagnostic::Error("[CSpell] InstallEffects cfg == null, id = {0}", effID);
  const auto spell = CPassiveSpell::CreateSpell(row->sScriptID);
  spell->Load(*_EntSrc, _SkCfg, row, args);
  _EffList.push_back(spell);
}

void CSpell::UnLoad() {
  RefreshSpellAttrs(-1);
  for (std::size_t i = _EffList.size(); i-- > 0;) _EffList[i]->UnLoad();
  for (const int id : CellNumbers(_SkCfg->sDebuffs, '|')) _EntSrc->RemoveDebuff(id);
  for (const int id : CellNumbers(_SkCfg->sBuffs, '|')) _EntSrc->RemoveBuff(id);
  _EffList.clear();
}

CPassiveSpell* CSpell::GetSpellEffByID(int effID) const {
  for (const auto& spell : _EffList) {
    if (spell->Dat()->iSkillID == effID) return spell.Get();
  }
  return nullptr;
}
