// The bar over a hero: hit points with his shield behind them, energy, experience, an honour now and then, what works
// on him, and how far a weapon is charged.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "core/framework/game_object_pool.h"
#include "view/hud/hp_slider.h"

// What works on a hero. Food says for how long.
class BuffIconItem : public Component {
 public:
  void Init(int buffId, int level);
  void StartCountdown(int seconds);
  void Reset(int seconds) { Countdown = seconds; }
  void StopCoundDown();
  int BuffId = 0;

 private:
  void OnEnable() override;
  void OnDisable() override;
  void OnUpdateCountdown();
  Child<Image> bg{this, "bg"}, buffIconItem{this, "buffIconItem"};
  Child<Text> TxtCountdown{this, "TxtCountdown"};
  bool bShowCountdown = false;
  int Countdown = 0;  // s
};

// A cell of the charge.
class CumulateIconItem : public Component {
 public:
  enum CumulateGridState { NotFill = 1, Filling, Filled };
  void Init(CumulateGridState state);

 private:
  Child<Image> IconItem{this, "IconItem"};
};

class HeroHpSlider : public HpSlider {
 public:
  void SetTarget(Node& target, bool isSelf) override;
  void SetProcess(int cur, int max) override;
  void Reset() override;
  void SetSheidldProgress(int cur, int max);
  void SetMPProgress(float share) { ImgMPSlider->SetFill(share); }
  void SetExpLv(int level) { TxtExpLv->text = std::to_string(level); }
  void SetExpProgress(float share) { ExpProg->fillAmount = share; }
  void ShowAchiHonorIcon(int honor);  // for a while, as soon as the bar is seen

  // --- what works on him
  void OnAddBuff(int buffID, int level);
  void OnRemoveBuff(int buffID, int level);
  void OnAddFoodBuff(int buffID, int countdown);  // s
  void OnRemoveFoodBuff(int buffID);
  void OnShowBuffTip(const std::string& text, float seconds);

  // --- the charge: a gauge that fills evenly, or cells that fill one after the other when it is forced
  void OnEnterCumulate(float eachTime, int gridNum, bool isShow, bool forceSet, int curGridNum);
  void OnExitCumulate(float eachTime, int gridNum, bool isShow, bool forceSet);
  void OnCumulateNumChange(int curNum, int maxNum, bool isShow);
  void OnCumulateWeaponChange() {}

 private:
  void OnEnable() override;
  void LateUpdate() override;
  void UpdateHPandShieldUI();
  Routine ShowHonor(int honor);
  GameObjectPool& Pool();
  BuffIconItem& AddIcon(std::vector<Weak<BuffIconItem>>& row, Node& parent, int buffID, int level);
  void RemoveIcons(std::vector<Weak<BuffIconItem>>& row, int buffID);
  void InitCumulate(float eachTime, int gridNum);
  void RefreshUI(bool showFilling);

  Child<Image> ExpBg{this, "ExpBg"}, ExpProg{this, "ExpBg/ExpProg"};
  Child<Rectangle> HPandShield{this, "HPandShield"};
  Child<Image> ImgHP{this, "HPandShield/ImgHP"}, ImgSheildSlider{this, "HPandShield/ImgSheildSlider"};
  Child<Image> ImgMPSlider{this, "ImgMPSlider"}, ImgCumulateSlider{this, "ImgCumulateSlider"};
  Child<Text> TxtExpLv{this, "ExpBg/TxtExpLv"}, TxtHpShieldNum{this, "TxtHpShieldNum"}, TxtBuffTip{this, "TxtBuffTip"};
  Child<Node> BuffListParent{this, "BuffListParent"}, FoodBuffListParent{this, "FoodBuffListParent"},
      RootCumulate{this, "RootCumulate"};
  Child<Image> ImgAchieIcon{this, "ImgAchieIcon"};
  Child<BuffIconItem> IconItem{this, "IconItem"};
  Child<CumulateIconItem> CumulateItem{this, "CumulateItem"};

  Weak<GameObjectPool> mPool;
  int CurShieldValue = 0;
  std::optional<int> honorToShow;  // until it has been seen
  Weak<RunningRoutine> honorDisplay;
  std::vector<Weak<BuffIconItem>> buffDataItems, foodBuffDataItems;
  std::vector<Weak<CumulateIconItem>> CumulateItems;
  float CumulateEachTime = 0, CumulatePastTime = 0;  // s
  int CurFillingIndex = -1;
  bool NeedUpdateCumulate = false;    // the cells fill with the time
  bool mCumulateInited = false;       // the cells show a number
  float deltaCumulateFillAmount = 0;  // of the gauge, a second
};

// Over a team mate who lies on the ground, while another one helps him up.
class HeroReviveSlider : public HpSlider {
 protected:
  Vector3 GetUpOffset() const override { return {0, 3, 0}; }
};
