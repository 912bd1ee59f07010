// The choice of a skill when the hero has risen a level. Levels that come meanwhile wait: each brings a choice of its
// own.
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
    std::deque<int> levels;  // reached, and not chosen for yet
  };
  void Offer(int level);
  void Choose(int skill);
};

class SkillSelectOnePanel : public Component {
 public:
  void Init(int skill);  // 0: there is none
  void SetSelect(bool bSelect) { ImgSelect->GetNode().SetActive(bSelect); }
  int Skill() const { return skillid; }
  Child<Button> mBtn{this, ""};

 private:
  Child<Image> imageBg{this, "imageBg"}, image{this, "image"}, ImgSelect{this, "ImgSelect"};
  int skillid = 0;
};

class SkillSelectColumnPanel : public Component {
 public:
  void Place(double seconds) const;                                                       // since it began to turn
  int Offered() const { return list[std::size_t(SkillColumns::Middle(index))].Skill(); }  // 0: nothing
  int index = 0;
  Cells<SkillSelectOnePanel> list{this, "columnctrl/cell", SkillColumns::cells};
  Child<Text> text{this, "text"};                              // what its skill does, once it rests
  Child<CButtonVok> skillbutton{this, "skillbutton", "确定"};  // of who has chosen it
};

class SkillSelectPanel : public CPanelBase {
 public:
  // What the nine cells show, column by column. With fewer skills the first three come to rest in the middle.
  static std::vector<int> Cells9(std::vector<int> drawn);

 private:
  void OnInitialize() override;
  void OnOpen() override;
  void OnClose() override;
  void Update() override;
  void OnControlNotify(const Notification& news) override;
  void ShowDraw();
  void SetSelect(int column, int cell);
  void OnBtnAds();

  Child<Text> ChooseDesc{this, "ChooseDesc"}, TextDesc{this, "TextDesc"};
  Cells<SkillSelectColumnPanel> columns{this, "column", SkillColumns::count};
  Child<CButtonVok> BtnAds{this, "BtnAds", "换一批"};
  Child<RaycastImage> cantclickObj{this, "cantclickObj"};  // over all as long as they turn
  double startedAt = 0;                                    // s, unscaled
  int resting = 0;                                         // columns
};
