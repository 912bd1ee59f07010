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
  // From now on, he isn't offered the skill after a level, even if he lacks its main skill and so hasn't got it.
  if (player && player->IsSelf) player->ExcludeSkillInRandList(skillId);
}

void CSkillAgent::InstallSkill(int skillId) {
  const auto row = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skillId);
  if (!row) return;
  const bool isSubSkill = row->iMainSkillID != 0;
  if (isSubSkill && !GetSkillByID(row->iMainSkillID)) {
    return Diagnostic::Warn("[EntityBase] AddSkillInternal mainSkill not exist");
  }
  const auto skill = Make<CSpell>(row, *mEntity);
  skillsList[skillId] = skill;
  {
    const std::lock_guard hold(lock);
    skillidList.push_back(skillId);
  }
  // The last step, since an effect may take the hero's last HP. If a weapon saves his life then, he gets the skills
  // that he lacks from his other weapons, and must not get this one again.
  skill->InstallEffects();
}

void CSkillAgent::RemoveSkill(int skillId) {
  const Ref<CSpell> skill(GetSkillByID(skillId));
  if (!skill) return;
  skill->UnLoad();
  skillsList.erase(skillId);
  const std::lock_guard hold(lock);
  std::erase(skillidList, skillId);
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
  for (const auto& [id, skill] : std::exchange(skillsList, {})) skill->UnLoad();
  ActiveSkillList.clear();
  const std::lock_guard hold(lock);
  skillidList.clear();
}
