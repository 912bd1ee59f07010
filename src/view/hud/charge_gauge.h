// How far a hero's weapon is charged: a gauge that fills evenly, or cells that fill one after the other when it is
// forced.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "view/battle_watch.h"

struct LMEvent_CumulateStateChange;

class CumulateIconItem : public Component {  // a cell
 public:
  enum CumulateGridState { NotFill = 1, Filling, Filled };
  void Init(CumulateGridState state);

 private:
  Child<Image> IconItem{this, "IconItem"};
};

class ChargeGauge : public Component {
 public:
  void OnEnterCumulate(const LMEvent_CumulateStateChange& charge);
  void OnExitCumulate(const LMEvent_CumulateStateChange& charge);
  void OnCumulateNumChange(int curNum, int maxNum, bool isShow);
  void Reset();

 private:
  void LateUpdate() override;
  void InitCumulate(float eachTime, int gridNum);
  void RefreshUI(bool showFilling) const;

  Child<Image> ImgCumulateSlider{this, "ImgCumulateSlider"};
  Child<Node> RootCumulate{this, "RootCumulate"};
  Rows<CumulateIconItem> CumulateItems{this, "RootCumulate/CumulateItem"};
  float CumulateEachTime = 0, CumulatePastTime = 0;  // s
  int CurFillingIndex = -1;
  bool NeedUpdateCumulate = false;    // the cells fill with the time
  float deltaCumulateFillAmount = 0;  // of the gauge, a second
  BattleWatch watch;
};
