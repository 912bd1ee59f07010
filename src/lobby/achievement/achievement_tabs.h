// The tabs above a list of achievements. Each tab shows the achievements of a category (TAchiType), the first one all.
#pragma once

#include "config/tables.h"
#include "config/tables/town.h"
#include "platform/engine/children.h"
#include "ui/widgets/button_vok.h"

class AchievementTabs : public Component {
 public:
  static constexpr int all = 0;  // in place of a category
  std::function<void()> onChosen;
  void Choose(int category);
  bool Shows(const TMuseum& achievement) const { return chosen == all || achievement.iSort == chosen; }

 private:
  struct Tab : Component {
    Child<CButtonVok> button{this};
    Child<Image> mark{this, "mark"};
    Child<Text> label{this, "Text"};
  };
  void Awake() override;
  Child<LayoutGroup> row{this};
  ChildArray<Tab> tabs{this, "tab", 6};  // by category
  int chosen = all;
};
