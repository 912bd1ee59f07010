// The bar over a hero: hit points and shield side by side, energy, level and experience, buffs, and how far a
// weapon is charged. When the hero appears, it also shows the player's highest achievement for 3 s.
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
  void SetSheidldProgress(int cur);                                 // the shield's points
  void SetMPProgress(float share) { ImgMPSlider->SetFill(share); }  // energy, 0 to 1
  void SetExpLv(int level) { TxtExpLv->text = std::to_string(level); }
  void SetExpProgress(float share) { ExpProg->fillAmount = share; }  // 0 to 1
  void ShowAchiHonorIcon(int honor);  // a Player::nMaxCupID. Waits until the hero is visible

  Child<BuffIcons> Buffs{this, "BuffListParent"}, FoodBuffs{this, "FoodBuffListParent"};
  Child<ChargeGauge> Charge{this};

  // --- nothing here calls these
  void OnShowBuffTip(const std::string& text, float seconds);  // a text on the bar itself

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
  int pendingHonor = -1;  // the achievement that is still to be shown; -1: none
  Weak<RunningRoutine> honorDisplay;
};

// The bar over a dead hero of a team. It fills while a friend revives him.
class HeroReviveSlider : public HpSlider {
 protected:
  Vector3 GetUpOffset() const override { return {0, 3, 0}; }
};
