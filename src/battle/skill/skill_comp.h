// The component of a hero that has his active skill. It also gets all presses of the player's action buttons, except
// for the attack button.
#pragma once

#include <vector>

#include "battle/skill/active_skill.h"

class SkillComp : public BaseComponent {
 public:
  std::vector<Ref<Skill>> SkillList;  // only the active skill. Empty: the hero has none

  void CallStart() override;
  void CallDestroy() override;
  void FrameTick() override;
  enum Button { Interaction, ActiveSkill, Weapon, Synthesis, TransformWeapon };  // as in SkillBtns, but without Attack
  void TriggerSkill(int idx);  // the player has pressed this Button. Any other number counts as ActiveSkill
  void ChangeActiveSkill(int id);
  bool IsSkillInCD() const { return !SkillList.empty() && SkillList[0]->CDTimer > 0; }
  void AddSkillCD(FP time);  // s. Below 0: the skill can start earlier

 private:
  Player& GetPlayer() const;  // has this component
  void InitSkills();
  void OnContextButton(Player& player);  // entity/context_button.cpp
};
