/*
 * Shows the progress of a charge, either as a row of cells or as one continuous bar; ForceSet in
 * the event chooses between them. Entering and leaving a charge set up the state, and LateUpdate()
 * advances it by the stopwatch. OnCumulateNumChange() sets the number of full cells directly and
 * stops their timer.
 */
#include "view/hud/charge_gauge.h"

#include <algorithm>

#include "shell/events/hud.h"
#include "view/marl_game_view_mgr.h"

void CumulateIconItem::Init(CumulateGridState state) {
  IconItem->sprite = MarlGameViewMgr::GetSpriteBattleInUI("icon_energy_0" + std::to_string(state));
}

void ChargeGauge::Reset() {
  CumulateItems.Clear();
  ImgCumulateSlider->SetFill(0);
  NeedUpdateCumulate = false;
  deltaCumulateFillAmount = 0;
}

// Sets the time back to 0, so a charge that starts with full cells must set CumulatePastTime
// afterwards.
void ChargeGauge::InitCumulate(float eachTime, int gridNum) {
  CumulateItems.Clear();
  CumulateEachTime = eachTime;
  CumulatePastTime = 0;
  CurFillingIndex = 0;
  for (int i = 0; i < gridNum; ++i) CumulateItems.Add().Init(CumulateIconItem::NotFill);
  RootCumulate->Require<LayoutGroup>().axis = LayoutAxis::Horizontal;
}

// An index equal to the number of cells shows all of them as filled.
void ChargeGauge::RefreshUI() const {
  for (int i = 0; i < int(CumulateItems.size()); ++i) {
    CumulateIconItem& cell = CumulateItems[std::size_t(i)];
    if (i < CurFillingIndex)
      cell.Init(CumulateIconItem::Filled);
    else if (i == CurFillingIndex && NeedUpdateCumulate)
      cell.Init(CumulateIconItem::Filling);
    else
      cell.Init(CumulateIconItem::NotFill);
  }
}

void ChargeGauge::OnEnterCumulate(const LMEvent_CumulateStateChange& charge) {
  const bool hasCells = charge.ForceSet;
  watch.Restart();
  RootCumulate->SetActive(hasCells && charge.IsShow);
  const float eachTime = charge.EachTime.ToFloat();
  if (hasCells) {
    InitCumulate(eachTime, charge.GridNum);
    // Two full cells of 0.5 s start the time at 1 s, from which LateUpdate() gets index 2.
    CumulatePastTime = float(charge.CurGridNum) * eachTime;  // these cells are full already
    NeedUpdateCumulate = true;
    return;
  }
  // Four steps of 0.5 s take 2 s, so the bar grows by 0.5 a second.
  const float wholeTime = float(charge.GridNum) * eachTime;
  deltaCumulateFillAmount = wholeTime > 0 ? 1 / wholeTime : 0;
  if (charge.GridNum > 0) ImgCumulateSlider->SetFill(double(charge.CurGridNum) / charge.GridNum);
}

void ChargeGauge::OnExitCumulate(const LMEvent_CumulateStateChange& charge) {
  const bool hasCells = charge.ForceSet;
  RootCumulate->SetActive(hasCells && charge.IsShow);
  if (!hasCells) {
    ImgCumulateSlider->SetFill(0);
    deltaCumulateFillAmount = 0;
    return;
  }

  // The cells are empty again, and stay visible for the next charge if the event says so (IsShow).
  NeedUpdateCumulate = false;
  if (charge.GridNum > 0) InitCumulate(charge.EachTime.ToFloat(), charge.GridNum);
  CurFillingIndex = 0;
  RefreshUI();
}

void ChargeGauge::OnCumulateNumChange(int curNum, int maxNum, bool isShow) {
  NeedUpdateCumulate = false;
  RootCumulate->SetActive(isShow);
  if (!isShow) return;
  // The 0 is never divided by: NeedUpdateCumulate is false, so LateUpdate() returns earlier.
  if (maxNum != int(CumulateItems.size())) InitCumulate(0, maxNum);
  CurFillingIndex = curNum;
  RefreshUI();
}

void ChargeGauge::LateUpdate() {
  const float elapsed = watch.LapSeconds();
  if (deltaCumulateFillAmount > 0) {
    ImgCumulateSlider->SetFill(ImgCumulateSlider->fillAmount + deltaCumulateFillAmount * elapsed);
  }

  if (!NeedUpdateCumulate) return;
  const int oldIndex = CurFillingIndex, cellCount = int(CumulateItems.size());
  CumulatePastTime += elapsed;
  // From 0, the index may not change yet, but the first cell must be drawn as filling.
  const bool isFirstFrame = CumulatePastTime == elapsed;
  const bool isInstant = CumulateEachTime <= 0;  // all cells are full at once
  // At 0.5 s a cell, 1.2 s gives index 2.
  CurFillingIndex = isInstant ? cellCount : std::min(int(CumulatePastTime / CumulateEachTime), cellCount);
  if (CurFillingIndex != oldIndex || isFirstFrame) RefreshUI();
}
