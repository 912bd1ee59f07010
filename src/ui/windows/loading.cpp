/*
 * One table row gives the tips, the pictures and both times, and Update() then counts the time and
 * changes the tips. The window closes once two things are true, in whichever order they come: the
 * scene is ready, and the shortest time is over. Closing tells the other windows with a second
 * notification.
 */
#include "ui/windows/loading.h"

#include "config/tables.h"
#include "config/tables/constants.h"
#include "core/log/diagnostic.h"
#include "platform/engine/engine.h"
#include "platform/text.h"
#include "resources/resource_manager.h"
#include "shell/app/game_boot.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"

static std::vector<std::string_view> SplitCell(std::string_view text) {
  return text.empty() ? std::vector<std::string_view>() : Split(text, '|');
}

void Loading_Panel::OnInitialize() {
  const auto config = CDTMgr::Instance().DT_Global.GetItemByID(configID);
  if (!config) return;
  // The lists hold views and no copies, so the row's text must stay alive as long as they are
  // used.
  TipList = SplitCell(config->sParam1);
  BgList = SplitCell(config->sParam3);
  const auto times = SplitCell(config->sParam2);
  if (times.empty()) return;
  const auto tipInterval = ParseFloat(times[0]), minShowTime = times.size() > 1 ? ParseFloat(times[1]) : std::nullopt;
  // Both times are set, or neither: a lone "2" ends here, and both stay 0, so the tip never
  // changes and the window may close at once.
  if (!tipInterval || !minShowTime) return Diagnostic::Error("[Loading_Panel] sParam2 配置错误");  // "wrong"
  ChangeTipInterval = *tipInterval;
  MinShowTime = *minShowTime;
}

void Loading_Panel::OnOpen() {
  OnShowAgain();  // starts the time
  RandBg();
  RandTip();
}

void Loading_Panel::OnShowAgain() {
  mShowTime = 0;
  // A request that still waits belongs to the earlier change of scene, and would close the window
  // too soon.
  WaitClose = false;
}

void Loading_Panel::RandBg() {
  if (BgList.empty()) return;
  const int index = CGameBoot::Randoms().Next(0, int(BgList.size()));
  ImgBg->sprite = ResourceManager::Load<Sprite>("Images/Loading/" + std::string(BgList[std::size_t(index)]));
}

// Never the same tip twice in a row, unless there is only one.
void Loading_Panel::RandTip() {
  const int count = int(TipList.size());
  if (count == 0) return;
  int index = CGameBoot::Randoms().Next(0, count);
  while (count > 1 && index == LastRandIndex) index = CGameBoot::Randoms().Next(0, count);
  TxtTips->text = TipList[std::size_t(index)];
  LastRandIndex = index;
}

void Loading_Panel::Update() {
  mPastTime += Time::UnscaledDelta();
  mShowTime += Time::UnscaledDelta();
  if (ChangeTipInterval > 0 && mPastTime >= ChangeTipInterval) {
    // Keeps the excess: after 2.1 s with an interval of 2, the next tip already has 0.1 s.
    mPastTime -= ChangeTipInterval;
    RandTip();
  }
  if (WaitClose && CheckCanClose()) ClosePanel();
}

void Loading_Panel::OnControlNotify(const Notification& notification) {
  if (notification.Name != N::Mode_Loading::CloseLoading) return;
  if (CheckCanClose())
    ClosePanel();
  else
    WaitClose = true;
}

void Loading_Panel::ClosePanel() {
  WaitClose = false;
  App_Panel::Instance().CloseWindow(PanelType::WindowID_Loading);
  // Follows CloseWindow(), because StageTitle_Panel shows the map's name on this notification.
  CUIFrame::SendNotification(N::Mode_Loading::CloseLoadingActually);
}
