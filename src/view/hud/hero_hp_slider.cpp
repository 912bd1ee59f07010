#include "view/hud/hero_hp_slider.h"

#include <algorithm>

#include "config/tables.h"
#include "config/tables/skills.h"
#include "platform/engine/engine.h"
#include "platform/text.h"
#include "view/marl_game_view_mgr.h"

// --- bars

void HeroHpSlider::SetTarget(Node& target, bool isSelf) {
  HpSlider::SetTarget(target, false);
  ImgHP->sprite = MarlGameViewMgr::GetSpriteBattleInUI(isSelf ? "progress_05" : "progress_01");
}

void HeroHpSlider::SetProcess(int cur, int max) {
  HpSlider::SetProcess(cur, max);
  UpdateHPandShieldUI();
}

void HeroHpSlider::SetSheidldProgress(int cur, int /*max*/) {
  CurShieldValue = cur;
  UpdateHPandShieldUI();
}

// The whole width stands for all his hit points and the shield that he has; the shield begins where they end.
void HeroHpSlider::UpdateHPandShieldUI() {
  TxtHpShieldNum->text = Format("{0}+{1}", CurHPValue, CurShieldValue);
  const int all = CurShieldValue + MaxHPValue;
  if (all <= 0) return;
  const float unit = HPandShield->Size().x / float(all);
  Rectangle &hp = ImgHP->GetNode().Require<Rectangle>(), &shield = ImgSheildSlider->GetNode().Require<Rectangle>();
  hp.SetSize({unit * float(MaxHPValue), hp.Size().y});
  ImgHP->SetFill(MaxHPValue > 0 ? double(CurHPValue) / MaxHPValue : 0);
  shield.SetSize({unit * float(CurShieldValue), hp.Size().y});
  shield.SetAnchoredPosition({unit * float(CurHPValue), 0});
  ImgSheildSlider->fillAmount = 1;
}

void HeroHpSlider::Reset() {
  HpSlider::Reset();
  SetExpLv(1);
  SetExpProgress(0);
  ImgCumulateSlider->SetFill(0);
  GameObjectPool& pool = Pool();  // which hides the patterns
  pool.Collect<BuffIconItem>();
  pool.Collect<CumulateIconItem>();
  buffDataItems.clear();
  foodBuffDataItems.clear();
  CumulateItems.clear();
}

void HeroHpSlider::ShowAchiHonorIcon(int honor) {
  honorToShow = honor;
  if (GetNode().ActiveInScene()) OnEnable();
}

// The bar may be hidden before it was really seen, with all that runs on it.
void HeroHpSlider::OnEnable() {
  if (honorDisplay) honorDisplay->Stop();
  if (honorToShow) honorDisplay = Run(ShowHonor(*honorToShow));
}

Routine HeroHpSlider::ShowHonor(int honor) {
  ImgAchieIcon->GetNode().SetActive(false);
  co_await Seconds(1);
  ImgAchieIcon->GetNode().SetActive(true);
  ImgAchieIcon->sprite = MarlGameViewMgr::GetTrophyIcon(Format("icon_honor_S_{0:D2}", honor));
  co_await Seconds(3);
  ImgAchieIcon->GetNode().SetActive(false);
  honorToShow.reset();
}

GameObjectPool& HeroHpSlider::Pool() {
  if (!mPool) {
    GameObjectPool& pool = GameObjectPool::Create(GetNode());
    IconItem->GetNode().SetActive(false);
    CumulateItem->GetNode().SetActive(false);
    pool.CreateCache<BuffIconItem>(IconItem->GetNode());
    pool.CreateCache<CumulateIconItem>(CumulateItem->GetNode());
    mPool = &pool;
  }
  return *mPool;
}

// --- icons

BuffIconItem& HeroHpSlider::AddIcon(std::vector<Weak<BuffIconItem>>& row, Node& parent, int buffID, int level) {
  BuffIconItem& icon = *Pool().DeQueue<BuffIconItem>();
  icon.Init(buffID, level);
  icon.GetNode().SetParent(&parent);
  row.push_back(&icon);
  return icon;
}

void HeroHpSlider::RemoveIcons(std::vector<Weak<BuffIconItem>>& row, int buffID) {
  std::erase_if(row, [&](const auto& icon) {
    if (icon && icon->BuffId != buffID) return false;
    if (icon) Pool().EnQueue(*icon);
    return true;
  });
}

void HeroHpSlider::OnAddBuff(int buffID, int level) { AddIcon(buffDataItems, *BuffListParent, buffID, level); }
void HeroHpSlider::OnRemoveBuff(int buffID, int) { RemoveIcons(buffDataItems, buffID); }

void HeroHpSlider::OnAddFoodBuff(int buffID, int countdown) {
  const auto known =
      std::ranges::find_if(foodBuffDataItems, [&](const auto& icon) { return icon && icon->BuffId == buffID; });
  if (known != foodBuffDataItems.end()) return (*known)->Reset(countdown);
  AddIcon(foodBuffDataItems, *FoodBuffListParent, buffID, 0).StartCountdown(countdown);
}
void HeroHpSlider::OnRemoveFoodBuff(int buffID) { RemoveIcons(foodBuffDataItems, buffID); }

void HeroHpSlider::OnShowBuffTip(const std::string& text, float seconds) {
  TxtBuffTip->SetEnabled(true);
  TxtBuffTip->text = text;
  CancelCalls("OnHideBuffTip");
  CallLater("OnHideBuffTip", seconds, [this] {
    TxtBuffTip->text.clear();
    TxtBuffTip->SetEnabled(false);
  });
}

void BuffIconItem::Init(int buffId, int level) {
  StopCoundDown();
  bg->GetNode().SetActive(false);
  BuffId = buffId;
  if (const auto row = CDTMgr::Instance().DT_Buff_Alone.GetItemByID(buffId)) {
    buffIconItem->sprite = row->iShowOnHead < 1 ? MarlGameViewMgr::GetItemIcon(row->sShowOnHeadSprite)
                                                : MarlGameViewMgr::GetSpriteBattleInUI(row->sShowOnHeadSprite);
  }
  buffIconItem->GetNode().name = Format("{0}_{1}", buffId, level);
}

void BuffIconItem::StartCountdown(int seconds) {
  Countdown = seconds;
  bShowCountdown = true;
  bg->GetNode().SetActive(true);
  CancelCalls("OnUpdateCountdown");
  CallLater(
      "OnUpdateCountdown", 0, [this] { OnUpdateCountdown(); }, 1);
}

void BuffIconItem::OnUpdateCountdown() {
  TxtCountdown->GetNode().SetActive(true);
  TxtCountdown->text = std::to_string(Countdown);
  if (Countdown > 0) --Countdown;
}

void BuffIconItem::StopCoundDown() {
  bShowCountdown = false;
  OnDisable();
}

void BuffIconItem::OnDisable() {
  CancelCalls("OnUpdateCountdown");
  TxtCountdown->text.clear();
  TxtCountdown->GetNode().SetActive(false);
}

void BuffIconItem::OnEnable() {
  if (bShowCountdown) StartCountdown(Countdown);  // where it stood
}

// --- the charge

void CumulateIconItem::Init(CumulateGridState state) {
  IconItem->sprite = MarlGameViewMgr::GetSpriteBattleInUI("icon_energy_0" + std::to_string(state));
}

void HeroHpSlider::InitCumulate(float eachTime, int gridNum) {
  for (const auto& cell : std::exchange(CumulateItems, {})) {
    if (cell) Pool().EnQueue(*cell);
  }
  CumulateEachTime = eachTime;
  CumulatePastTime = 0;
  CurFillingIndex = 0;
  for (int i = 0; i < gridNum; ++i) {
    CumulateIconItem& cell = *Pool().DeQueue<CumulateIconItem>();
    cell.Init(CumulateIconItem::NotFill);
    cell.GetNode().SetParent(RootCumulate.Get());
    CumulateItems.push_back(&cell);
  }
}

void HeroHpSlider::RefreshUI(bool showFilling) {
  for (int i = 0; i < int(CumulateItems.size()); ++i) {
    const bool fills = i == CurFillingIndex && showFilling;
    CumulateItems[std::size_t(i)]->Init(i < CurFillingIndex ? CumulateIconItem::Filled
                                        : fills             ? CumulateIconItem::Filling
                                                            : CumulateIconItem::NotFill);
  }
}

void HeroHpSlider::OnEnterCumulate(float eachTime, int gridNum, bool isShow, bool forceSet, int curGridNum) {
  if (forceSet) {
    mCumulateInited = false;
    RootCumulate->SetActive(isShow);
    InitCumulate(eachTime, gridNum);
    NeedUpdateCumulate = true;
    return;
  }
  RootCumulate->SetActive(false);
  const float whole = float(gridNum) * eachTime;
  deltaCumulateFillAmount = whole > 0 ? 1 / whole : 0;
  if (gridNum > 0) ImgCumulateSlider->SetFill(double(curGridNum) / gridNum);
}

void HeroHpSlider::OnExitCumulate(float eachTime, int gridNum, bool isShow, bool forceSet) {
  if (!forceSet) {
    RootCumulate->SetActive(false);
    ImgCumulateSlider->SetFill(0);
    deltaCumulateFillAmount = 0;
    return;
  }
  NeedUpdateCumulate = false;
  RootCumulate->SetActive(isShow);
  if (gridNum > 0) InitCumulate(eachTime, gridNum);
  CurFillingIndex = 0;
  RefreshUI(false);
}

void HeroHpSlider::OnCumulateNumChange(int curNum, int maxNum, bool isShow) {
  NeedUpdateCumulate = false;
  RootCumulate->SetActive(isShow);
  if (!isShow) return;
  if (!std::exchange(mCumulateInited, true) || maxNum != int(CumulateItems.size())) InitCumulate(0, maxNum);
  CurFillingIndex = curNum;
  RefreshUI(false);
}

void HeroHpSlider::LateUpdate() {
  HpSlider::LateUpdate();
  const float passed = float(Time::Delta());
  if (deltaCumulateFillAmount > 0) {
    ImgCumulateSlider->SetFill(ImgCumulateSlider->fillAmount + deltaCumulateFillAmount * passed);
  }
  if (!NeedUpdateCumulate) return;
  const int before = CurFillingIndex, all = int(CumulateItems.size());
  CumulatePastTime += passed;
  // Cells that need no time are full.
  CurFillingIndex = CumulateEachTime > 0 ? std::min(int(CumulatePastTime / CumulateEachTime), all) : all;
  if (CurFillingIndex != before || CumulatePastTime == passed) RefreshUI(true);
}
