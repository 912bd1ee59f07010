// How far a hero's weapon is charged. Some weapons show a row of cells that fill one after the other: their events have
// ForceSet. The others show a gauge that fills evenly.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "view/battle_watch.h"

struct LMEvent_CumulateStateChange;

class CumulateIconItem : public Component {  // a cell
 public:
  enum CumulateGridState { NotFill = 1, Filling, Filled };  // also the number of the cell's picture
  void Init(CumulateGridState state);

 private:
  Child<Image> IconItem{this, "IconItem"};
};

class ChargeGauge : public Component {
 public:
  void OnEnterCumulate(const LMEvent_CumulateStateChange& charge);
  void OnExitCumulate(const LMEvent_CumulateStateChange& charge);
  void OnCumulateNumChange(int curNum, int maxNum, bool isShow);  // shows `curNum` full cells, and stops filling them
  void Reset();

 private:
  void LateUpdate() override;
  void InitCumulate(float eachTime, int gridNum);
  void RefreshUI(bool showFilling) const;  // false: the cell behind the full ones is shown as empty

  Child<Image> ImgCumulateSlider{this, "ImgCumulateSlider"};
  Child<Node> RootCumulate{this, "RootCumulate"};
  ChildList<CumulateIconItem> CumulateItems{this, "RootCumulate/CumulateItem"};
  float CumulateEachTime = 0, CumulatePastTime = 0;  // s, for one cell, and since the charge began
  int CurFillingIndex = -1;                          // the cell that fills; all before it are full
  bool NeedUpdateCumulate = false;                   // the cells fill with the time
  float deltaCumulateFillAmount = 0;                 // the share of the gauge that fills in a second
  BattleStopwatch watch;
};
