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

void ChargeGauge::InitCumulate(float eachTime, int gridNum) {
  CumulateItems.Clear();
  CumulateEachTime = eachTime;
  CumulatePastTime = 0;
  CurFillingIndex = 0;
  for (int i = 0; i < gridNum; ++i) CumulateItems.Add().Init(CumulateIconItem::NotFill);
  RootCumulate->Require<LayoutGroup>().axis = LayoutAxis::Horizontal;
}

void ChargeGauge::RefreshUI(bool showFilling) const {
  for (int i = 0; i < int(CumulateItems.size()); ++i) {
    const bool fills = i == CurFillingIndex && showFilling;
    CumulateItems[std::size_t(i)].Init(i < CurFillingIndex ? CumulateIconItem::Filled
                                       : fills             ? CumulateIconItem::Filling
                                                           : CumulateIconItem::NotFill);
  }
}

void ChargeGauge::OnEnterCumulate(const LMEvent_CumulateStateChange& charge) {
  watch.LapSeconds();
  RootCumulate->SetActive(charge.ForceSet && charge.IsShow);
  const float eachTime = charge.EachTime.ToFloat();
  if (charge.ForceSet) {
    InitCumulate(eachTime, charge.GridNum);
    NeedUpdateCumulate = true;
    return;
  }
  const float whole = float(charge.GridNum) * eachTime;
  deltaCumulateFillAmount = whole > 0 ? 1 / whole : 0;
  if (charge.GridNum > 0) ImgCumulateSlider->SetFill(double(charge.CurGridNum) / charge.GridNum);
}

void ChargeGauge::OnExitCumulate(const LMEvent_CumulateStateChange& charge) {
  RootCumulate->SetActive(charge.ForceSet && charge.IsShow);
  if (!charge.ForceSet) {
    ImgCumulateSlider->SetFill(0);
    deltaCumulateFillAmount = 0;
    return;
  }
  NeedUpdateCumulate = false;
  if (charge.GridNum > 0) InitCumulate(charge.EachTime.ToFloat(), charge.GridNum);
  CurFillingIndex = 0;
  RefreshUI(false);
}

void ChargeGauge::OnCumulateNumChange(int curNum, int maxNum, bool isShow) {
  NeedUpdateCumulate = false;
  RootCumulate->SetActive(isShow);
  if (!isShow) return;
  if (maxNum != int(CumulateItems.size())) InitCumulate(0, maxNum);
  CurFillingIndex = curNum;
  RefreshUI(false);
}

void ChargeGauge::LateUpdate() {
  const float passed = watch.LapSeconds();
  if (deltaCumulateFillAmount > 0) {
    ImgCumulateSlider->SetFill(ImgCumulateSlider->fillAmount + deltaCumulateFillAmount * passed);
  }
  if (!NeedUpdateCumulate) return;
  const int before = CurFillingIndex, all = int(CumulateItems.size());
  CumulatePastTime += passed;
  // Cells that need no time are full at once. The first frame also shows which cell fills.
  CurFillingIndex = CumulateEachTime > 0 ? std::min(int(CumulatePastTime / CumulateEachTime), all) : all;
  if (CurFillingIndex != before || CumulatePastTime == passed) RefreshUI(true);
}
