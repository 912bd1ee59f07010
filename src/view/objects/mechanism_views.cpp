/*
 * Switches effect nodes on, and off again when their time is up. PlayEffect() sorts each timed
 * effect into a list by the time it has left, and Update() ends the first one when its time falls
 * below zero. Both call CountDown() first, so that all entries count from the same moment.
 */
#include "view/objects/mechanism_views.h"

#include <algorithm>

void ThemeHazardView::PlayEffect(const std::string& path, bool active, float duration) {
  Node* const effect = GetNode().FindChild(path);
  if (!effect) return;
  effect->SetActive(active);
  const bool endsByItself = active && duration > 0;
  const bool isRunning =
      std::ranges::any_of(runningEffects, [&](const RunningEffect& running) { return running.node.Get() == effect; });
  if (!endsByItself || isRunning) return;
  // The new duration counts from now, so the older entries must too. An effect of 3 s that began 1
  // s ago then holds 2, and a new one of 2.5 correctly goes behind it.
  CountDown();
  const auto firstThatEndsLater = std::ranges::upper_bound(runningEffects, duration, {}, &RunningEffect::timeLeft);
  runningEffects.insert(firstThatEndsLater, {effect, duration});
}

void ThemeHazardView::CountDown() {
  const float elapsed = watch.LapSeconds();
  for (RunningEffect& running : runningEffects) running.timeLeft -= elapsed;
}

// Ends at most one effect in a frame.
void ThemeHazardView::Update() {
  BaseEntityView::Update();
  CountDown();
  if (runningEffects.empty() || runningEffects.front().timeLeft >= 0) return;
  if (const auto& effect = runningEffects.front().node) effect->SetActive(false);
  runningEffects.erase(runningEffects.begin());
}

void BurningTileView::OnEnable() {
  constexpr double delay = 0.1;  // s
  CallLater("ShowEff", delay, [this] { EffObj->SetActive(true); });
}

void BurningTileView::OnDisable() {
  CancelCalls("ShowEff");
  if (EffObj) EffObj->SetActive(false);
}
