// The tabs above a list of achievements. They choose a category (TAchiType); the first tab, 0, is for all achievements.
#pragma once

#include "config/tables.h"
#include "config/tables/town.h"
#include "platform/engine/children.h"
#include "ui/widgets/button_vok.h"

class AchievementTabs : public Component {
 public:
  std::function<void()> onChosen;
  void Choose(int category);
  bool Shows(const TMuseum& achievement) const { return chosen == 0 || achievement.iSort == chosen; }

 private:
  struct Tab : Component {
    Child<CButtonVok> button{this, ""};
    Child<Image> mark{this, "own:mark"};
    Child<Text> label{this, "Text"};
  };
  void Awake() override;
  Child<LayoutGroup> row{this, ""};
  ChildArray<Tab> tabs{this, "tab", 6};
  int chosen = 0;
};
