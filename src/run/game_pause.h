// The pause window of a run. It shows the stage and the hero's skills, and has the button that leaves the run. The
// battle and its music stand still while it is open.
#pragma once

#include <vector>

#include "platform/engine/children.h"
#include "ui/framework/panel.h"
#include "ui/widgets/button_vok.h"

std::vector<int> SkillsOfOwnHero();  // the ids of those that this window shows

class GamePauseSkill_Panel : public Component {  // one skill
 public:
  void Init(int skill);
  void SetSelect(bool bSelect) { imageSelect->GetNode().SetActive(bSelect); }
  int mSkillID = 0;

 private:
  void OnClick() const;
  Child<Image> imageBg{this, "imageBg"}, imageIcon{this, "imageIcon"}, imageSelect{this, "imageSelect"};
  Child<Button> mSkillBtn{this};
};

class GamePause_Panel : public CPanelBase {
 public:
  static bool IsAllowed();  // false: a run in a team or with the tutorial has no pause

 private:
  void OnInitialize() override;
  void OnOpen() override;
  void OnClose() override;
  void OnControlNotify(const Notification& notification) override;
  void ShowSkills();
  void SelectSkill(int skill);
  void ShowTheme();
  void OnBtnHome();

  Child<Text> Text_used_time{this, "Text_used_time"}, Text_Stage_Name{this, "Text_Stage_Name"};
  Child<Image> ThemeIcon{this, "ThemeIcon"};
  Child<Node> Skill_Contents{this, "Skill_Contents"};
  ChildList<GamePauseSkill_Panel> listSkillItems{this, "Skill_Contents/item_skill"};
  Child<Text> Text_select_skill_name{this, "Text_select_skill_name"},
      Text_select_skill_des{this, "Text_select_skill_des"};
  Child<CButtonVok> Button_Sound{this, "Button_Sound", "设置"};        // "settings". It does nothing: there are none
  Child<CButtonVok> Button_Continue{this, "Button_Continue", "继续"};  // "continue"
  Child<CButtonVok> Button_Home{this, "Button_Home", "返回大厅"};      // "back to the town"
  bool isLeaving = false;  // the player has pressed Button_Home: ignores further presses
};
