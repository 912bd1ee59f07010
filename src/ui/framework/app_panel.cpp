#include "ui/framework/app_panel.h"

#include <algorithm>

#include "core/log/diagnostic.h"
#include "platform/engine/engine.h"
#include "platform/engine/tween.h"
#include "platform/failure.h"
#include "shell/app/scene_state.h"
#include "ui/framework/control.h"
#include "ui/framework/ui_frame.h"
#include "ui/framework/windows.h"
#include "ui/texts/language_manager.h"

using Range = GamePanelList::EPanelUseRange;

void App_Panel::DestroyUI() {
  DestroyInstance();
  CUIFrame::DestroyInstance();
  LanguageManager::DestroyInstance();
  CControlBase::mCacheUIPanel.clear();
}

// --- open and close

void App_Panel::ShowWindow(PanelType id) {
  if (id == PanelType::WindowID_Invaild) return;
  // A battle closes the windows of the town. WindowID_Main would do the opposite, but nothing here opens it: the
  // windows of a battle close with their scene.
  if (id == PanelType::WindowID_Battle) CloseGameOut();
  if (id == PanelType::WindowID_Main) CloseGameIn();

  // Rewards wait until the player is back in the town. There, those from the town's people also wait for each other.
  if (GamePanelList::IsTownReward(id) && CGameBootState::IsBattleState()) return deferredRewards.push_back(id);
  if (GamePanelList::NeedCache(id)) {
    mCacheQueue.push_back(id);
    if (mCacheQueue.size() > 1) return;
  }
  ShowWindowPanel(id);
}

void App_Panel::CloseWindow(PanelType id) {
  if (id == PanelType::WindowID_Invaild) return;
  CloseWindowPanel(id);
  AddCloseWindow(id);
}

// Opens or closes a window, and reports its exception. The window then counts as opened or closed all the same: the
// lists of windows have to stay right, and other windows may wait for this one. className: null if the id has no
// window; then nothing is called.
static void TryStep(const char* className, const std::function<void()>& step) {
  if (!className) return;
  try {
    step();
  } catch (...) { ReportFailure(className); }
}

void App_Panel::ShowWindowPanel(PanelType id) {
  const char* const className = GamePanelList::Row(id).ClassName;
  TryStep(className, [&] { CreateControl(className); });
  AddOpenWindow(id);
}

void App_Panel::CreateControl(std::string_view className) {
  CUIFrame& frame = CUIFrame::Instance();
  const WindowClass* const window = Windows::Find(className);
  if (!window) {
    Diagnostic::Error("找不到指定Control脚本：{0}", className);  // "can't find the control"
  } else if (CControlBase* const open = frame.GetControl(className)) {
    open->OnShowAgain();
  } else {
    frame.CreateControl(window->make(*window));
  }
}

void App_Panel::AddOpenWindow(PanelType id) {
  const Range range = GamePanelList::Row(id).UseRange;
  if (range == Range::eLobby) mOutGameList.push_back(id);
  if (range == Range::eBattle) mInGameList.push_back(id);
  if (range == Range::eOther) return;
  mAllList.push_back(id);
  OnInGameWindowOpen(id, mAllList);  // calls the handlers
}

static bool RemoveFirst(App_Panel::WindowIds& ids, PanelType id) {
  const auto found = std::ranges::find(ids, id);
  if (found == ids.end()) return false;
  ids.erase(found);
  return true;
}

void App_Panel::CloseWindowPanel(PanelType id) {
  const auto& row = GamePanelList::Row(id);
  TryStep(row.ClassName, [&] { CUIFrame::Instance().DeleteControl(row.ClassName); });
  if (row.UseRange != Range::eOther && RemoveFirst(mAllList, id)) OnInGameWindowClose(id, mAllList);

  // If it was a reward that others wait for, the next one opens.
  if (mCacheQueue.empty() || mCacheQueue.front() != id) return;
  mCacheQueue.pop_front();
  if (mCacheQueue.empty()) return;
  const PanelType next = mCacheQueue.front();
  ShowWindowPanel(next);  // ShowWindow() would queue it again
  if (!IsWindhwoShowing(next)) return;
  // Its button is where the player has just pressed that of the last reward.
  CUIFrame::Instance().GetControl(GamePanelList::Row(next).ClassName)->ViewObj->IgnoreDoubleTap();
}

void App_Panel::AddCloseWindow(PanelType id) {
  const Range range = GamePanelList::Row(id).UseRange;
  if (range == Range::eLobby) RemoveFirst(mOutGameList, id);
  if (range == Range::eBattle) RemoveFirst(mInGameList, id);
}

bool App_Panel::IsWindowOpened(PanelType id) const {
  const char* const className = GamePanelList::Row(id).ClassName;
  return className && CUIFrame::Instance().GetControl(className);
}

bool App_Panel::IsWindhwoShowing(PanelType id) const {
  if (!IsWindowOpened(id)) return false;
  const auto& window = CUIFrame::Instance().GetControl(GamePanelList::Row(id).ClassName)->ViewObj;
  return window && window->IsActive();
}

// --- many windows at once

// A window that closes may close others, or open the next one in a queue. So the list may change after each step.
void App_Panel::CloseAll(WindowIds& ids) {
  while (!ids.empty()) {
    const PanelType id = ids.front();
    ids.erase(ids.begin());
    CloseWindowPanel(id);
  }
}
void App_Panel::CloseGameOut() { CloseAll(mOutGameList); }  // the windows of the town
void App_Panel::CloseGameIn() { CloseAll(mInGameList); }    // the windows of the battle

// Moves the rewards that the player has not seen yet from the queue to those for his next time in the town. The first
// one in the queue is on the screen, so he has seen it.
static void DeferRewards(std::deque<PanelType>& queue, App_Panel::WindowIds& deferredRewards) {
  if (!queue.empty()) deferredRewards.insert(deferredRewards.end(), std::next(queue.begin()), queue.end());
  queue.clear();
}

void App_Panel::TempCloseAllWindow() {
  DeferRewards(mCacheQueue, deferredRewards);
  for (const auto& row : GamePanelList::windowClass()) {
    if (row.OutlivesScene() || row.id == PanelType::WindowID_PopPanelCost) continue;
    if (IsWindhwoShowing(row.id)) CloseWindowPanel(row.id);
  }
}

void App_Panel::CloseAllWindows() {
  mCacheQueue.clear();
  for (const auto& row : GamePanelList::windowClass()) {
    if (row.ClassName && row.id != PanelType::WindowID_GM) CloseWindowPanel(row.id);
  }
  mOutGameList.clear();
  mInGameList.clear();
}

// --- from scene to scene

void App_Panel::CloseSceneWindows() {
  RemoveSceneQuestions();
  DeferRewards(mCacheQueue, deferredRewards);
  for (const auto& row : GamePanelList::windowClass()) {
    if (!row.OutlivesScene() && IsWindowOpened(row.id)) CloseWindowPanel(row.id);
  }
  mOutGameList.clear();
  mInGameList.clear();
}

void App_Panel::ShowTownWindows() {
  ShowWindow(PanelType::WindowID_Lobby);
  for (const PanelType reward : std::exchange(deferredRewards, {})) ShowWindow(reward);
}

void App_Panel::OnLogout() {
  CloseSceneWindows();
  deferredRewards.clear();
  using enum PanelType;
  for (const PanelType id : {WindowID_RealNameVerifyTips, WindowID_RealNameVerifyPanel, WindowID_Logging})
    CloseWindow(id);  // windows of the client, which CloseSceneWindows() leaves open
  // Destroys the closed windows. The next player would see what this one has typed and chosen.
  const auto windows = CControlBase::mCacheUIPanel;  // a copy, since RemoveCache() changes the list
  for (const auto& [name, cached] : windows) {
    if (!CUIFrame::Instance().GetControl(name)) CControlBase::RemoveCache(name);
  }
}

// --- currencies and the mask

void App_Panel::ShowCurrency(PanelType id) {
  mBeforeCurrencyID = mCurrentCurrencyID;
  if (mCurrentCurrencyID != id) CloseCurrencyInternal();
  mCurrentCurrencyID = id;
  ShowWindow(id);
}

void App_Panel::CloseCurrencyInternal() {
  const PanelType current = std::exchange(mCurrentCurrencyID, PanelType::WindowID_Invaild);
  if (current != PanelType::WindowID_Invaild) CloseWindow(current);
}

void App_Panel::CloseCurrency() {
  CloseCurrencyInternal();
  OpenBeforeCurrency();
}

void App_Panel::OpenBeforeCurrency() {
  if (mBeforeCurrencyID != PanelType::WindowID_Invaild) ShowCurrency(mBeforeCurrencyID);
}

void App_Panel::ShowMask(bool show) {
  const int oldCount = mMaskCount;
  mMaskCount += show ? 1 : -1;
  if (oldCount == 0 && mMaskCount == 1) ShowWindow(PanelType::WindowID_Mask);
  if (oldCount == 1 && mMaskCount == 0) CloseWindow(PanelType::WindowID_Mask);
}

// --- the objects of closed windows

void App_Panel::Init() {
  if (purgeTween) return;
  constexpr double interval = 26;  // s, also while the game is paused
  constexpr int forEver = -1;
  purgeTween = &Tween::Start(this).Wait(interval).Call([this] { OnUpdate(); }).Loops(forEver).Unscaled();
}

// Destroys the nodes of a closed window that was opened long ago. Only one window at a time, so that no frame takes
// long.
void App_Panel::OnUpdate() {
  constexpr double keptFor = 100;  // s
  for (const auto& [name, cached] : CControlBase::mCacheUIPanel) {
    const bool isOpen = CUIFrame::Instance().GetControl(name);
    if (!isOpen && Time::RealNow() - cached.lasttime > keptFor) return CControlBase::RemoveCache(name);
  }
}

// --- some windows

void App_Panel::ShowFriendInvite() {
  if (IsWindhwoShowing(PanelType::WindowID_Friend_Invite))
    CUIFrame::SendNotification(N::Mode_Friend::Friend_ShowFriendInvite);
  else
    ShowWindow(PanelType::WindowID_Friend_Invite);
}

void App_Panel::CloseLoading() {
  if (onCloseLoading) onCloseLoading();
  CUIFrame::SendNotification(N::Mode_Loading::CloseLoading);
}

void App_Panel::HideLoadingUI() {
  if (mLoadingUI) mLoadingUI->SetActive(false);
}
