// How far a hero's weapon is charged (Cumulate). Some weapons show a row of cells that fill one after the other: their
// events have ForceSet. The others show a gauge that fills evenly.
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
  void InitCumulate(float eachTime, int gridNum);  // shows this number of empty cells
  void RefreshUI() const;                          // shows the state of each cell
  BattleStopwatch watch;

  // --- the gauge
  Child<Image> ImgCumulateSlider{this, "ImgCumulateSlider"};
  float deltaCumulateFillAmount = 0;  // the share of the gauge that fills in a second; 0: it stands still

  // --- the cells
  Child<Node> RootCumulate{this, "RootCumulate"};
  ChildList<CumulateIconItem> CumulateItems{this, "RootCumulate/CumulateItem"};
  bool NeedUpdateCumulate = false;  // the cells are filling
  float CumulateEachTime = 0;       // s, for one cell
  float CumulatePastTime = 0;       // s, since the charge began. Cells that were full then count, too
  int CurFillingIndex = -1;         // the cell that is filling, or would be the next; all before it are full
};
