// The skills of an entity: the ids of its active skills, and its passive skills.
#pragma once

#include <map>
#include <mutex>
#include <vector>

#include "battle/forward.h"

class CSkillAgent : public Object {
 public:
  ~CSkillAgent() override;
  void Init(Entity& entity) { mEntity = &entity; }
  void AddInitSkills();  // the active ones, from the row of the character

  // --- passive skills
  void AddSkillInternal(int skillId);  // a skill can't be added twice
  void RemoveSkill(int skillId);
  CSpell* GetSkillByID(int skillID) const;  // null: the entity doesn't have it
  const std::vector<int>& GetSkillList() const { return skillidList; }
  std::vector<int> GetShowSkillList() const;  // those that the pause window shows. Any thread may call this
  void UnLoadAllSkills();

  std::vector<int> ActiveSkillList;  // a hero uses only the first one
  bool isCritSpellActive = false;    // a spell of crit_spells.cpp strikes now. Its own critical hits set off no spell

 private:
  void RemoveSubSkillByMainSkillID(int mainSkillID);
  std::map<int, Ref<CSpell>> skillsList;
  std::map<int, Ref<CSpell>> orphanedSkills;  // skills whose main skill was removed. They still work
  std::vector<int> skillidList;               // in the order in which they were added
  mutable std::mutex lock;                    // guards skillidList, which a window reads on the main thread
  Entity* mEntity = nullptr;                  // owns this
};
