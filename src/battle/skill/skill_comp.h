// What happens if the player presses one of the hero's buttons, except for the one that attacks.
#pragma once

#include <vector>

#include "battle/skill/active_skill.h"

class SkillComp : public BaseComponent {
 public:
  std::vector<Ref<Skill>> SkillList;  // the active skill, or empty

  void CallStart() override;
  void CallDestroy() override;
  void FrameTick() override;
  void TriggerSkill(int idx);  // the button: 0 context, 1 active skill, 2 to 4 weapons
  void ChangeActiveSkill(int id);
  bool IsSkillInCD() const { return !SkillList.empty() && SkillList[0]->CDTimer > 0; }
  void AddSkillCD(FP time);  // s; below 0: the skill is ready earlier

 private:
  Player& GetPlayer() const;
  void InitSkills();
  void OnContextButton(Player& player);  // entity/context_button.cpp
};
