#include "battle/skill/skill_agent.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/skill/passive_spell.h"
#include "battle/weapon/weapon_comp.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"

CSkillAgent::~CSkillAgent() = default;

void CSkillAgent::AddInitSkills() {
  if (!mEntity->Data_table) return;
  const auto ids = CellNumbers(mEntity->Data_table->sSkills, '|');
  ActiveSkillList.insert(ActiveSkillList.end(), ids.begin(), ids.end());
}

CSpell* CSkillAgent::GetSkillByID(int skillID) const {
  const auto found = skillsList.find(skillID);
  return found == skillsList.end() ? nullptr : found->second.Get();
}

void CSkillAgent::AddSkillInternal(int skillId) {
  if (GetSkillByID(skillId)) {
    // His weapon may have brought the skill. Now he keeps it when he changes the weapon.
    if (mEntity->WeaponComp) mEntity->WeaponComp->KeepSkill(skillId);
    return;
  }
  InstallSkill(skillId);
  auto* const player = dynamic_cast<Player*>(mEntity);
  if (player && player->IsSelf) player->ExcludeSkillInRandList(skillId);  // even if it wasn't installed
}

void CSkillAgent::InstallSkill(int skillId) {
  const auto row = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skillId);
  if (!row) return;
  const int mainSkill = row->iMainSkillID;  // 0: none
  const bool hasMainSkill = mainSkill == 0 || (mainSkill > 0 && GetSkillByID(mainSkill));
  if (!hasMainSkill) return Diagnostic::Warn("[EntityBase] AddSkillInternal mainSkill not exist");
  if (const auto orphan = orphanedSkills.extract(skillId)) orphan.mapped()->UnLoad();  // otherwise it would work twice
  const auto spell = Make<CSpell>(row, *mEntity);
  spell->InstallEffects();
  skillsList[skillId] = spell;
  const std::lock_guard hold(lock);
  skillidList.push_back(skillId);
}

void CSkillAgent::RemoveSkill(int skillId) {
  const auto found = skillsList.find(skillId);
  if (found == skillsList.end()) return;
  const Ref<CSpell> spell = found->second;
  spell->UnLoad();
  skillsList.erase(skillId);
  {
    const std::lock_guard hold(lock);
    if (const auto id = std::ranges::find(skillidList, skillId); id != skillidList.end()) skillidList.erase(id);
  }
  RemoveSubSkillByMainSkillID(skillId);
}

void CSkillAgent::RemoveSubSkillByMainSkillID(int mainSkillID) {
  const std::lock_guard hold(lock);
  std::erase_if(skillidList, [&](int id) {
    const auto row = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(id);
    if (!row || row->iMainSkillID != mainSkillID) return false;
    orphanedSkills.insert(skillsList.extract(id));
    return true;
  });
}

std::vector<int> CSkillAgent::GetShowSkillList() const {
  const std::lock_guard hold(lock);
  std::vector<int> shown;
  for (const int id : skillidList) {
    const auto row = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(id);
    if (row && row->iShowUI > 0) shown.push_back(id);
  }
  return shown;
}

void CSkillAgent::UnLoadAllSkills() {
  const auto installed = std::exchange(skillsList, {});
  for (const auto& [id, spell] : installed) spell->UnLoad();
  for (const auto& [id, spell] : std::exchange(orphanedSkills, {})) spell->UnLoad();
  ActiveSkillList.clear();
  const std::lock_guard hold(lock);
  skillidList.clear();
}
