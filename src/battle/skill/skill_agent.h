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
  void AddInitSkills();  // fills ActiveSkillList from the row of the character

  // --- passive skills. A sub-skill extends another one, its main skill. It is only added if the entity has the main
  // skill, and stays when that is removed. Entity::AddPassiveSkill() calls these
  void AddSkillInternal(int skillId);
  void RemoveSkill(int skillId);
  CSpell* GetSkillByID(int skillID) const;  // a CSpell is a passive skill. Null: the entity doesn't have it
  const std::vector<int>& GetSkillList() const { return skillidList; }
  std::vector<int> GetShowSkillList() const;  // those that the pause window shows. Any thread may call this
  void UnLoadAllSkills();

  std::vector<int> ActiveSkillList;  // a hero uses only the first one
  bool isCritSpellActive = false;    // a spell of crit_spells.cpp hurts enemies now: see there

 private:
  void InstallSkill(int skillId);

  std::map<int, Ref<CSpell>> skillsList;  // by their id
  std::vector<int> skillidList;           // the ids in skillsList, in the order in which they were added
  mutable std::mutex lock;                // guards skillidList, which a window reads on the main thread
  Entity* mEntity = nullptr;              // owns this
};
