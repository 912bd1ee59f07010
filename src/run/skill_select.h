// The choice of a new skill when the hero reaches a level. If he reaches more levels meanwhile, they are queued, and
// each brings a choice of its own.
#pragma once

#include <deque>

#include "core/framework/module.h"
#include "platform/engine/children.h"
#include "run/skill_columns.h"
#include "ui/framework/panel.h"
#include "ui/widgets/button_vok.h"
#include "ui/widgets/ui_helpers.h"

class SkillSelect_Module : public Module<SkillSelect_Module> {
 public:
  struct ModuleData {
    std::deque<int> levels;  // for which the player still has to choose a skill; the first one is shown
  };
  void QueueChoice(int level);
  void ChooseSkill(int skill);
  // The window covers all buttons. So it is hidden while the heroes fight, and then offers the same skills again.
  static void OnFight(bool isFighting);
};

class SkillSelectOnePanel : public Component {
 public:
  void Init(int skill);  // 0: hides the cell
  void SetSelect(bool bSelect) { ImgSelect->GetNode().SetActive(bSelect); }
  int Skill() const { return skillid; }
  Child<Button> mBtn{this};

 private:
  Child<Image> imageBg{this, "imageBg"}, image{this, "image"}, ImgSelect{this, "ImgSelect"};
  int skillid = 0;
};

class SkillSelectColumnPanel : public Component {
 public:
  void PlaceCells(double seconds) const;  // seconds: since the columns have started to turn
  int OfferedSkill() const { return list[std::size_t(SkillColumns::MiddleCell(index))].Skill(); }  // 0: no skill

  int index = 0;  // from the left
  ChildArray<SkillSelectOnePanel> list{this, "columnctrl/cell", SkillColumns::cells};
  Child<Text> text{this, "text"};  // the description of the offered skill, when the column has stopped
  Child<CButtonVok> skillbutton{this, "skillbutton", "确定"};  // "OK". Visible after a press on a cell of the column
};

class SkillSelectPanel : public CPanelBase {
 public:
  // The skills of the nine cells, column by column. If fewer than nine skills were drawn, each column shows one of the
  // first three in all its cells. 0: no skill.
  static std::vector<int> FillCells(std::vector<int> drawn);

 private:
  void OnInitialize() override;
  void OnOpen() override;
  void OnFill() override;
  void OnClose() override;
  void Update() override;
  void OnControlNotify(const Notification& notification) override;
  void ShowNewSkills();
  void SetSelect(int column, int cell);
  void OnBtnAds();

  Child<Text> ChooseDesc{this, "ChooseDesc"}, TextDesc{this, "TextDesc"};
  ChildArray<SkillSelectColumnPanel> columns{this, "column", SkillColumns::count};
  Child<CButtonVok> BtnAds{this, "BtnAds", "换一批"};      // "others": draws other skills after an ad
  Child<RaycastImage> cantclickObj{this, "cantclickObj"};  // catches all touches while the columns turn
  double startedAt = 0;                                    // s, unscaled: when the columns have started to turn
  int stoppedColumns = 0;                                  // how many have stopped
};
