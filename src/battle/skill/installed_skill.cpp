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

// Gives an entity what one row of Skill_skill lists, and takes it back again. InstallEffects()
// changes attributes, loads spells for the ids in sEffects and adds buffs and debuffs. UnLoad()
// reads the same row to undo this, so one call of it belongs to one InstallEffects().
CSpell::CSpell(Row<TSkill_skill> row, Entity& owner) : row(row), owner(&owner) {}
CSpell::~CSpell() = default;

void CSpell::InstallEffects() {
  ChangeAttributes(CEntityData::apply);
  for (const int spell : CellNumbers(row->sEffects, '|')) AddSpell(spell);
  for (const int buff : CellNumbers(row->sReplacebuffs, '|')) owner->RemoveBuff(buff);  // the next ones replace these
  for (const int buff : CellNumbers(row->sBuffs, '|')) owner->AddBuff(buff);
  for (const int buff : CellNumbers(row->sDebuffs, '|')) owner->AddDebuff(buff);  // for those whom his bullets hit
}

void CSpell::ChangeAttributes(int symbol) {
  std::vector<GoodData> changes;
  CSkillUtil::AddAttrsToList(row->sAttributes, changes);
  owner->DataEntity->ApplyOrRevert(changes, symbol);
}

// An id without a row is logged and skipped, and the ids after it still load. The spell joins the
// list only after Load(), so GetSpellEffByID() can't find it while it loads.
void CSpell::AddSpell(int id) {
  const auto spellRow = CDTMgr::Instance().DT_Skill_Alone.GetItemByID(id);
  if (!spellRow) return Diagnostic::Error("[CSpell] InstallEffects cfg == null, id = {0}", id);
  const auto spell = CPassiveSpell::CreateSpell(spellRow->sScriptID);
  spell->Load(*owner, row, spellRow);
  spells.push_back(spell);
}

void CSpell::UnLoad() {
  ChangeAttributes(CEntityData::revert);
  // Backwards, so the spell loaded last ends first. With two spells, i is 1, then 0; an empty list
  // fails the test at once.
  for (std::size_t i = spells.size(); i-- > 0;) spells[i]->UnLoad();
  for (const int buff : CellNumbers(row->sDebuffs, '|')) owner->RemoveDebuff(buff);
  for (const int buff : CellNumbers(row->sBuffs, '|')) owner->RemoveBuff(buff);
  spells.clear();
}

void CSpell::ModifyAttrServer(const std::string& attrStr) {
  for (const auto& spell : spells) spell->ModifyAttrServer(attrStr);
}

CPassiveSpell* CSpell::GetSpellEffByID(int effID) const {
  for (const auto& spell : spells) {
    if (spell->SpellRow()->iSkillID == effID) return spell.Get();
  }
  return nullptr;
}
