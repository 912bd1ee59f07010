// The skills of an entity: the active ones by id, and the passive ones that are installed on it.
#pragma once

#include <map>
#include <mutex>
#include <vector>

#include "battle/forward.h"

class CSkillAgent : public Object {
 public:
  ~CSkillAgent() override;
  void Init(Entity& entity) { mEntity = &entity; }
  void AddInitSkills();
  void AddSkillInternal(int skillId);
  void RemoveSkill(int skillId);
  CSpell* GetSkillByID(int skillID) const;
  const std::vector<int>& GetSkillList() const { return skillidList; }
  std::vector<int> GetShowSkillList() const;  // any thread
  void UnLoadAllSkills();

  std::vector<int> ActiveSkillList;
  bool CritSpellStrikes = false;  // one of them: the others do not listen meanwhile

 private:
  void RemoveSubSkillByMainSkillID(int mainSkillID);
  std::map<int, Ref<CSpell>> skillsList;
  std::map<int, Ref<CSpell>> dropped;  // sub-skills that stay in force without their main skill
  std::vector<int> skillidList;        // as they came
  mutable std::mutex lock;             // of that list: a window reads it
  Entity* mEntity = nullptr;           // owns this
};
