// The bar over a hero: hit points with his shield behind them, energy, experience, an honour now and then, what works
// on him, and how far a weapon is charged.
#pragma once

#include <string>

#include "view/hud/buff_icons.h"
#include "view/hud/charge_gauge.h"
#include "view/hud/hp_slider.h"

class HeroHpSlider : public HpSlider {
 public:
  void SetTarget(Node& target, bool isSelf) override;
  void SetProcess(int cur, int max) override;
  void Reset() override;
  void SetSheidldProgress(int cur);
  void SetMPProgress(float share) { ImgMPSlider->SetFill(share); }
  void SetExpLv(int level) { TxtExpLv->text = std::to_string(level); }
  void SetExpProgress(float share) { ExpProg->fillAmount = share; }
  void ShowAchiHonorIcon(int honor);  // for a while, as soon as he is seen
  void OnShowBuffTip(const std::string& text, float seconds);

  Child<BuffIcons> Buffs{this, "BuffListParent"}, FoodBuffs{this, "FoodBuffListParent"};
  Child<ChargeGauge> Charge{this, ""};

 private:
  void OnEnable() override;
  void UpdateHPandShieldUI();
  Routine ShowHonor();

  Child<Image> ExpBg{this, "ExpBg"}, ExpProg{this, "ExpBg/ExpProg"};
  Child<Rectangle> HPandShield{this, "HPandShield"};
  Child<Image> ImgHP{this, "HPandShield/ImgHP"}, ImgSheildSlider{this, "HPandShield/ImgSheildSlider"};
  Child<Image> ImgMPSlider{this, "ImgMPSlider"};
  Child<Text> TxtExpLv{this, "ExpBg/TxtExpLv"}, TxtHpShieldNum{this, "TxtHpShieldNum"}, TxtBuffTip{this, "TxtBuffTip"};
  Child<Image> ImgAchieIcon{this, "ImgAchieIcon"};

  int CurShieldValue = 0;
  int honor = -1;  // to be shown; below 0: none
  Weak<RunningRoutine> honorDisplay;
};

// Over a team mate who lies on the ground, while another one helps him up.
class HeroReviveSlider : public HpSlider {
 protected:
  Vector3 GetUpOffset() const override { return {0, 3, 0}; }
};
