// CSpell: a passive skill that an entity has.
#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "battle/skill/passive_spell.h"
#include "battle/skill/skill_util.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/goods.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"

CSpell::CSpell(Row<TSkill_skill> row, Entity& owner) : _SkCfg(row), _EntSrc(&owner) {}
CSpell::~CSpell() = default;

void CSpell::InstallEffects() {
  RefreshSpellAttrs(CEntityData::apply);
  for (const int spell : CellNumbers(_SkCfg->sEffects, '|')) AddEffOne(spell);
  for (const int buff : CellNumbers(_SkCfg->sReplacebuffs, '|')) _EntSrc->RemoveBuff(buff);
  for (const int buff : CellNumbers(_SkCfg->sBuffs, '|')) _EntSrc->AddBuff(buff);
  for (const int buff : CellNumbers(_SkCfg->sDebuffs, '|')) _EntSrc->AddDebuff(buff);  // for those whom his bullets hit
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
  RefreshSpellAttrs(CEntityData::revert);
  for (std::size_t i = _EffList.size(); i-- > 0;) _EffList[i]->UnLoad();
  for (const int buff : CellNumbers(_SkCfg->sDebuffs, '|')) _EntSrc->RemoveDebuff(buff);
  for (const int buff : CellNumbers(_SkCfg->sBuffs, '|')) _EntSrc->RemoveBuff(buff);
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
