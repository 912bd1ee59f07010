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

// The window of the battle closes those of the town. WindowID_Main would close those of the battle, but nothing here
// opens it: they close with their scene. Rewards wait until the player is in the town, and rewards from the town's
// people also wait for each other.
void App_Panel::ShowWindow(PanelType id) {
  if (id == PanelType::WindowID_Invaild) return;
  if (id == PanelType::WindowID_Main) CloseGameIn();
  if (id == PanelType::WindowID_Battle) CloseGameOut();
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

// Calls a step of opening or closing a window, and reports its exception. The window then counts as opened or closed
// all the same: the lists of windows have to stay right, and other windows may wait for this one. className: null if
// the id has no window; then nothing is called.
static void TryCall(const char* className, const std::function<void()>& call) {
  if (!className) return;
  try {
    call();
  } catch (...) { ReportFailure(className); }
}

void App_Panel::ShowWindowPanel(PanelType id) {
  const char* const className = GamePanelList::Row(id).ClassName;
  TryCall(className, [&] { CreateControl(className); });
  AddOpenWindow(id);
}

void App_Panel::CreateControl(std::string_view className) {
  CUIFrame& frame = CUIFrame::Instance();
  const WindowClass* const window = Windows::Find(className);
  if (!window) {
    Diagnostic::Error("找不到指定Control脚本：{0}", className);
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
  OnInGameWindowOpen(id, mAllList);
}

static bool RemoveOne(App_Panel::WindowIds& ids, PanelType id) {
  const auto found = std::ranges::find(ids, id);
  if (found == ids.end()) return false;
  ids.erase(found);
  return true;
}

void App_Panel::CloseWindowPanel(PanelType id) {
  const auto& row = GamePanelList::Row(id);
  TryCall(row.ClassName, [&] { CUIFrame::Instance().DeleteControl(row.ClassName); });
  if (row.UseRange != Range::eOther && RemoveOne(mAllList, id)) OnInGameWindowClose(id, mAllList);
  if (mCacheQueue.empty() || mCacheQueue.front() != id) return;
  mCacheQueue.pop_front();
  if (!mCacheQueue.empty()) ShowWindowPanel(mCacheQueue.front());  // ShowWindow() would queue it again
}

void App_Panel::AddCloseWindow(PanelType id) {
  const Range range = GamePanelList::Row(id).UseRange;
  if (range == Range::eLobby) RemoveOne(mOutGameList, id);
  if (range == Range::eBattle) RemoveOne(mInGameList, id);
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
void App_Panel::CloseGameOut() { CloseAll(mOutGameList); }
void App_Panel::CloseGameIn() { CloseAll(mInGameList); }

// Keeps the rewards that the player has not seen for his next time in the town. He sees the first one already.
static void DeferRewards(std::deque<PanelType>& rewards, App_Panel::WindowIds& giftsForTown) {
  if (!rewards.empty()) giftsForTown.insert(giftsForTown.end(), std::next(rewards.begin()), rewards.end());
  rewards.clear();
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
  for (const PanelType gift : std::exchange(deferredRewards, {})) ShowWindow(gift);
}

void App_Panel::OnLogout() {
  CloseSceneWindows();
  deferredRewards.clear();
  using enum PanelType;
  for (const PanelType id : {WindowID_RealNameVerifyTips, WindowID_RealNameVerifyPanel, WindowID_Logging})
    CloseWindow(id);  // windows of the client, which CloseSceneWindows() leaves open
  // Destroys the closed windows. The next player would see what this one has typed and chosen.
  for (const auto& [name, cached] : std::map(CControlBase::mCacheUIPanel)) {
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
  const int before = mMaskCount;
  mMaskCount += show ? 1 : -1;
  if (before == 0 && mMaskCount == 1) ShowWindow(PanelType::WindowID_Mask);
  if (before == 1 && mMaskCount == 0) CloseWindow(PanelType::WindowID_Mask);
}

// --- the objects of closed windows

void App_Panel::Init() {
  // Every 26 s, also while the game is paused.
  if (!purgeTween) purgeTween = &Tween::Start(this).Wait(26).Call([this] { OnUpdate(); }).Loops(-1).Unscaled();
}

// Destroys the nodes of the first closed window that was opened long ago.
void App_Panel::OnUpdate() {
  constexpr double keepsFor = 100;  // s
  for (const auto& [name, cached] : CControlBase::mCacheUIPanel) {
    if (CUIFrame::Instance().GetControl(name) || Time::RealNow() - cached.lasttime <= keepsFor) continue;
    return CControlBase::RemoveCache(std::string(name));  // one each time, so that no frame takes long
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
