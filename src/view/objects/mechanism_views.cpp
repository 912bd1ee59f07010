#include "view/objects/mechanism_views.h"

#include <algorithm>

void MechanismEntityView::PlayEffect(const std::string& path, bool active, float duration) {
  Node* const effect = GetNode().FindChild(path);
  if (!effect) return;
  effect->SetActive(active);
  const auto isPending = [&](const PlayEffectData& pending) { return pending.GameObj.Get() == effect; };
  if (duration <= 0 || !active || std::ranges::any_of(playEffectDatas, isPending)) return;
  CountDown();
  playEffectDatas.insert(std::ranges::upper_bound(playEffectDatas, duration, {}, &PlayEffectData::TimeLeft),
                         {effect, duration});
}

void MechanismEntityView::CountDown() {
  const float passed = watch.LapSeconds();
  for (PlayEffectData& playing : playEffectDatas) playing.TimeLeft -= passed;
}

// Ends at most one effect in a frame.
void MechanismEntityView::Update() {
  BaseEntityView::Update();
  CountDown();
  if (playEffectDatas.empty() || playEffectDatas.front().TimeLeft >= 0) return;
  if (const auto& effect = playEffectDatas.front().GameObj) effect->SetActive(false);
  playEffectDatas.erase(playEffectDatas.begin());
}

void MechanismEarthCoreView::OnEnable() {
  CallLater("ShowEff", 0.1, [this] { EffObj->SetActive(true); });
}

void MechanismEarthCoreView::OnDisable() {
  CancelCalls("ShowEff");
  if (EffObj) EffObj->SetActive(false);
}
