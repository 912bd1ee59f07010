// The hero's buttons: his active skill, the context button and the changes of weapons.
#pragma once

#include <vector>

#include "battle/skill/active_skill.h"

class SkillComp : public BaseComponent {
 public:
  std::vector<Ref<Skill>> SkillList;

  void CallStart() override;
  void CallDestroy() override;
  void FrameTick() override;
  void TriggerSkill(int idx);  // a press of a button: 0 context, 1 skill, 2 to 4 weapons
  void ChangeActiveSkill(int id);
  bool IsSkillInCD() const { return !SkillList.empty() && SkillList[0]->CDTimer > 0; }
  void AddSkillCD(FP time);

 private:
  Player& GetPlayer() const;
  void InitSkills();
  void OnContextButton(Player& player);  // entity/context_button.cpp
};
