#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "battle/skill/passive_spell.h"
#include "battle/skill/skill_util.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/goods.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"

CSpell::CSpell(Row<TSkill_skill> skCfg, Entity& entSrc) : _SkCfg(skCfg), _EntSrc(&entSrc) {}
CSpell::~CSpell() = default;

void CSpell::InstallEffects() {
  RefreshSpellAttrs(1);
  for (const int id : CellNumbers(_SkCfg->sEffects, '|')) AddEffOne(id);
  for (const int id : CellNumbers(_SkCfg->sReplacebuffs, '|')) _EntSrc->RemoveBuff(id);
  for (const int id : CellNumbers(_SkCfg->sBuffs, '|')) _EntSrc->AddBuff(id);
  for (const int id : CellNumbers(_SkCfg->sDebuffs, '|')) _EntSrc->AddDebuff(id);
}

void CSpell::RefreshSpellAttrs(int symbol) {
  std::vector<GoodData> changes;
  CSkillUtil::AddAttrsToList(_SkCfg->sAttributes, changes);
  _EntSrc->DataEntity->ApplyOrRevert(changes, symbol);
}

void CSpell::AddEffOne(int effID) {
  const auto row = CDTMgr::Instance().DT_Skill_Alone.GetItemByID(effID);
  if (!row) return Diagnostic::Error("[CSpell] InstallEffects cfg == null, id = {0}", effID);
  const auto spell = CPassiveSpell::CreateSpell(row->sScriptID);
  spell->Load(*_EntSrc, _SkCfg, row);
  _EffList.push_back(spell);
}

void CSpell::UnLoad() {
  RefreshSpellAttrs(-1);
  for (std::size_t i = _EffList.size(); i-- > 0;) _EffList[i]->UnLoad();
  for (const int id : CellNumbers(_SkCfg->sDebuffs, '|')) _EntSrc->RemoveDebuff(id);
  for (const int id : CellNumbers(_SkCfg->sBuffs, '|')) _EntSrc->RemoveBuff(id);
  _EffList.clear();
}

void CSpell::ModifyAttrServer(const std::string& attrStr) {
  for (const auto& spell : _EffList) spell->ModifyAttrServer(attrStr);
}

CPassiveSpell* CSpell::GetSpellEffByID(int effID) const {
  for (const auto& spell : _EffList) {
    if (spell->SpellRow()->iSkillID == effID) return spell.Get();
  }
  return nullptr;
}
