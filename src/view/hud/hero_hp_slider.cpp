#include "view/hud/hero_hp_slider.h"

#include "platform/engine/engine.h"
#include "platform/text.h"
#include "view/marl_game_view_mgr.h"

// --- bars

void HeroHpSlider::SetTarget(Node& target, bool isSelf) {
  HpSlider::SetTarget(target, isSelf);
  const char* const picture = isSelf ? "progress_05" : "progress_01";  // the own hero's bar looks different
  ImgHP->sprite = MarlGameViewMgr::GetSpriteBattleInUI(picture);
}

void HeroHpSlider::SetProcess(int cur, int max) {
  HpSlider::SetProcess(cur, max);
  UpdateHPandShieldUI();
}

void HeroHpSlider::SetSheidldProgress(int cur) {
  CurShieldValue = cur;
  UpdateHPandShieldUI();
}

// The whole width stands for the maximum of hit points plus the present shield. The shield's part begins where the
// present hit points end.
void HeroHpSlider::UpdateHPandShieldUI() {
  TxtHpShieldNum->text = Format("{0}+{1}", CurHPValue, CurShieldValue);
  const int wholePoints = CurShieldValue + MaxHPValue;
  if (wholePoints <= 0) return;
  const float pointWidth = HPandShield->Size().x / float(wholePoints);
  Rectangle &hp = ImgHP->GetNode().Require<Rectangle>(), &shield = ImgSheildSlider->GetNode().Require<Rectangle>();
  constexpr Vector2 middleOfLeftEdge{0, 0.5f};
  for (Rectangle* const part : {&hp, &shield}) part->anchorMin = part->anchorMax = part->pivot = middleOfLeftEdge;
  hp.SetSize({pointWidth * float(MaxHPValue), hp.Size().y});
  ImgHP->SetFill(MaxHPValue > 0 ? double(CurHPValue) / MaxHPValue : 0);
  shield.SetSize({pointWidth * float(CurShieldValue), hp.Size().y});
  shield.SetAnchoredPosition({pointWidth * float(CurHPValue), 0});
  ImgSheildSlider->fillAmount = 1;
}

void HeroHpSlider::Reset() {
  HpSlider::Reset();
  SetExpLv(1);
  SetExpProgress(0);
  Buffs->Clear();
  FoodBuffs->Clear();
  Charge->Reset();
}

// A hero is hidden for a moment when he enters a map, and that ends the bar's routines. So OnEnable() starts this one
// again, until the icon was visible for its whole time.
void HeroHpSlider::ShowAchiHonorIcon(int newHonor) {
  pendingHonor = newHonor;
  if (GetNode().IsActiveInScene()) OnEnable();
}

void HeroHpSlider::OnEnable() {
  if (honorDisplay) honorDisplay->Stop();
  if (pendingHonor >= 0) honorDisplay = Run(ShowHonor());
}

Routine HeroHpSlider::ShowHonor() {
  ImgAchieIcon->GetNode().SetActive(false);
  co_await Seconds(1);
  ImgAchieIcon->GetNode().SetActive(true);
  ImgAchieIcon->sprite = MarlGameViewMgr::GetTrophyIcon(Format("icon_honor_S_{0:D2}", pendingHonor));
  co_await Seconds(3);
  ImgAchieIcon->GetNode().SetActive(false);
  pendingHonor = -1;
}

void HeroHpSlider::OnShowBuffTip(const std::string& text, float seconds) {
  TxtBuffTip->SetEnabled(true);
  TxtBuffTip->text = text;
  CancelCalls("hide buff tip");
  CallLater("hide buff tip", seconds, [this] {
    TxtBuffTip->text.clear();
    TxtBuffTip->SetEnabled(false);
  });
}
