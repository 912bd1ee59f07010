/*
 * Picks the skills that a stage unlocks, keeping only the first row for each icon; the icons come
 * from DT_Skill_Skill.
 */
#include "config/tables/skills.h"

#include <algorithm>

// Two skills with the same icon count as the same.
bool CDT_Skill_Slotin::is_have_same_skill(const std::vector<int>& list, int skillid) const {
  const auto& skills = CDTMgr::Instance().DT_Skill_Skill;
  return std::ranges::any_of(list, [&](int id) {
    const auto one = skills.GetItemByID(id), other = skills.GetItemByID(skillid);
    // An id without a row matches nothing, not even itself, so GetSkillsByStage doesn't drop it.
    return one && other && one->iSkillIcon == other->iSkillIcon;
  });
}
std::vector<int> CDT_Skill_Slotin::GetSkillsByStage(int stage) const {
  std::vector<int> skills;
  for (const auto& row : GetAllItems()) {
    if (row.iUnlockStage == stage && !is_have_same_skill(skills, row.iSkillID)) skills.push_back(row.iSkillID);
  }
  return skills;
}
