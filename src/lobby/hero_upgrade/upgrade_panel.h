// The window in which the player buys a hero's next star: what it adds, and what it costs.
#pragma once

#include "lobby/heroes/hero_widgets.h"
#include "ui/framework/panel.h"
#include "ui/widgets/button_vok.h"

class UpgradeItem : public Component {  // an item of the price
 public:
  void UpdateUI(int itemId, int needed);  // itemId 0: hides this place

 private:
  Child<Image> ImgQulity{this, "ImgQulity"}, ImgItem{this, "ImgQulity/ImgItem"};
  Child<Text> TextCount{this, "TextCount"};
};

class UpgradePanel : public CPanelBase {
  void OnInitialize() override;
  void OnFill() override;
  void OnControlNotify(const Notification& notification) override;

  Child<CButtonVok> BtnBg{this, "BtnBg", "返回"}, BtnUpgrade{this, "BtnUpgrade", "升星"};
  Child<AttributeBars> SliderItems{this, "SliderItems"};
  Child<Text> TextPreView{this, "TextPreView"};
  ChildArray<UpgradeItem> UpgradeItems{this, "UpgradeItems/item", 4};
  ChildArray<Node> Stars{this, "Stars/star", 7};
};
