// What the next star gives a hero and what it costs. The server decides whether he gets it.
#pragma once

#include "lobby/heroes/hero_widgets.h"
#include "ui/framework/panel.h"
#include "ui/widgets/button_vok.h"

class UpgradeItem : public Component {  // a cost
 public:
  void UpdateUI(int itemId, int needed);

 private:
  Child<Image> ImgQulity{this, "ImgQulity"}, ImgItem{this, "ImgQulity/ImgItem"};
  Child<Text> TextCount{this, "TextCount"};
};

class UpgradePanel : public CPanelBase {
  void OnInitialize() override;
  void OnFill() override;
  void OnControlNotify(const Notification& news) override;

  Child<CButtonVok> BtnBg{this, "BtnBg", "返回"}, BtnUpgrade{this, "BtnUpgrade", "升星"};
  Child<AttributeBars> SliderItems{this, "SliderItems"};
  Child<Text> TextPreView{this, "TextPreView"};
  Cells<UpgradeItem> UpgradeItems{this, "UpgradeItems/item", 4};
  Cells<Node> Stars{this, "Stars/star", 7};
};
