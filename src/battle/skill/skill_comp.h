// The component of a hero that has his active skill. It also gets all presses of the player's action buttons, except
// for the attack button.
#pragma once

#include <vector>

#include "battle/skill/active_skill.h"

class SkillComp : public BaseComponent {
 public:
  std::vector<Ref<Skill>> SkillList;  // never more than one. Empty: the hero has no active skill

  void CallStart() override;
  void CallDestroy() override;
  void FrameTick() override;
  enum Button {       // those of SkillBtns, without Attack
    Interaction,      // the context button
    ActiveSkill,      // starts the hero's active skill
    Weapon,           // changes to the next weapon
    Synthesis,        // combines two weapons
    TransformWeapon,  // changes the weapon to its next form
  };
  void TriggerSkill(int idx);  // the player has pressed this Button. Any other number counts as ActiveSkill
  void ChangeActiveSkill(int id);
  bool IsSkillInCD() const { return !SkillList.empty() && SkillList[0]->CDTimer > 0; }  // its cooldown runs
  void AddSkillCD(FP time);  // s. Below 0: the skill can start earlier

 private:
  Player& GetPlayer() const;                                                          // has this component
  Ref<Skill> GetSkill() const { return SkillList.empty() ? nullptr : SkillList[0]; }  // null: the hero has none
  void InitSkills();                                                                  // fills SkillList
  void TriggerActiveSkill(Player& player);
  void OnContextButton(Player& player);  // entity/context_button.cpp
};
