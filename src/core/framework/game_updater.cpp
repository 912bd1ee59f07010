/*
 * Measures the screen against the design size, counts pauses, and calls the handlers of a frame.
 * CGameMgr has the pause count, which CGameUpdater checks before it calls a list that has to stop
 * during a pause. The static functions work on one shared updater, which the first Add creates on
 * a node of its own that outlives scenes.
 */
#include "core/framework/game_updater.h"

#include <algorithm>

#include "platform/device.h"
#include "platform/engine/engine.h"
#include "platform/engine/input.h"

CGameMgr& CGameMgr::Instance() {
  static CGameMgr instance;
  return instance;
}

void CGameMgr::Init() {
  ReadScreenSize();
  bPause = 0;
}

void CGameMgr::ReadScreenSize() {
  // Falls back to the design size while the screen reports none, which also keeps the divisions
  // below from dividing by zero.
  ScreenWidth = Screen::width > 0 ? Screen::width : DesignWidth;
  ScreenHeight = Screen::height > 0 ? Screen::height : DesignHeight;
  ScreenRatio = float(ScreenHeight) / float(ScreenWidth);
  WidthScale = float(ScreenWidth) / DesignWidth;
  HeightScale = float(ScreenHeight) / DesignHeight;
  // The smaller scale lets the whole design area fit. A screen of 960 x 720 has scales 0.75 and 1,
  // so this is 0.75, and WidthScaleAll is 0.75, too. At 2400 x 1080 they are 1.875 and 1.5, so
  // this is 1.5, and WidthScaleAll is 1.
  Input::pixelsPerUnit = std::min(WidthScale, HeightScale);
  WidthScaleAll = Input::pixelsPerUnit / HeightScale;
}

void CGameMgr::FollowScreen() {
  const int lastWidth = ScreenWidth, lastHeight = ScreenHeight;
  ReadScreenSize();
  // Raised after all sizes and scales are new, so handlers can read them.
  if (ScreenWidth != lastWidth || ScreenHeight != lastHeight) onResize();
}

void CGameMgr::SetPause(bool pause) {
  if (pause && onPause) onPause();
  // After two pauses have begun and one has ended, the count is 1 and the time scale stays 0.
  bPause = std::max(bPause + (pause ? 1 : -1), 0);  // EndAllPauses may have ended this pause already
  SetTimeScale(Paused() ? 0 : 1);
}

void CGameMgr::SetTimeScale(float scale) { Time::scale = scale; }

CGameUpdater& CGameUpdater::GetUpdater() {
  // The reference is weak: after the node's end it is null, and the next call creates a new
  // updater with empty lists.
  if (!updater) {
    Node& node = Node::Create("updater");
    node.KeepAcrossScenes();
    updater = &GetObject(node);
  }
  return *updater;
}

CGameUpdater& CGameUpdater::GetObject(Node& node) {
  CGameUpdater* const own = node.Get<CGameUpdater>();
  return own ? *own : node.Add<CGameUpdater>();
}

void CGameUpdater::UpdaterDispose() {
  if (updater) updater->GetNode().Destroy();
}

void CGameUpdater::AddToUpdater(const TimeHandler& handler, bool IgnoreTimeScale) {
  (IgnoreTimeScale ? GetUpdater().OnUpdateFixedTime : GetUpdater().onUpdate).Add(handler);
}
void CGameUpdater::RemoveFromUpdater(const TimeHandler& handler) {
  // Doesn't call GetUpdater(), which would create an updater just to remove something from it.
  if (!updater) return;
  // The caller doesn't say which list the handler was added to, so it is removed from both.
  updater->onUpdate.Remove(handler);
  updater->OnUpdateFixedTime.Remove(handler);
}
void CGameUpdater::RemoveLateUpdate(const Action& action) {
  if (updater) updater->onLateUpdate.Remove(action);
}
void CGameUpdater::RemoveFixedUpdate(const Action& action) {
  if (updater) updater->onFixedUpdate.Remove(action);
}
void CGameUpdater::AddUpdateUI(const TimeHandler& handler, bool bFixed) {
  (bFixed ? GetUpdater().OnUpdateUIFixedTime : GetUpdater().onUpdateUI).Add(handler);
}
void CGameUpdater::RemoveUpdateUI(const TimeHandler& handler) {
  if (!updater) return;
  updater->onUpdateUI.Remove(handler);
  updater->OnUpdateUIFixedTime.Remove(handler);
}

float CGameUpdater::TimeAlive() { return float(Time::Now()); }
float CGameUpdater::DeltaTime() { return float(Time::Delta()); }
float CGameUpdater::DeltaFixedTime() { return float(Time::UnscaledDelta()); }
float CGameUpdater::unscaleAliveTime() { return float(Time::UnscaledNow()); }

// Only the lists with FixedTime in their names also run during a pause. The others check for it one by one, since a
// handler may begin a pause.
void CGameUpdater::Update() {
  constexpr double fixedStep = 0.02;  // s
  // Game time is saved up and spent in steps of 0.02 s. A frame of 0.05 s makes two steps, and the
  // remaining 0.01 s counts towards the next frame.
  for (sinceFixedUpdate += Time::Delta(); sinceFixedUpdate >= fixedStep; sinceFixedUpdate -= fixedStep) {
    // If a handler begins a pause here, the remaining steps of this frame are still used up, but
    // not called, nor made up for later.
    if (!CGameMgr::Paused()) onFixedUpdate();
  }
  OnUpdateFixedTime(DeltaFixedTime());
  if (!CGameMgr::Paused()) onUpdate(DeltaTime());
  if (!CGameMgr::Paused()) onUpdateUI(DeltaTime());
  OnUpdateUIFixedTime(DeltaFixedTime());
}

void CGameUpdater::LateUpdate() {
  // Checked again, since a handler in Update() may have begun a pause in this frame.
  if (!CGameMgr::Paused()) onLateUpdate();
}
