/*
 * Polls rather than being told: the updates store their state, byte counts, speed and texts in
 * static fields, and a repeating call of ShowProgress() turns these into text and a bar. So an
 * update needs no pointer to the window, and what it reports before the window opens is not lost.
 * The window's life also frames the update: opening it starts the data table update, and closing
 * it stops the repeating calls and ends the update through UpdateController.
 */
#include "lobby/update/game_update_panel.h"

#include <algorithm>

#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "core/config/build.h"
#include "lobby/update/update_controller.h"
#include "net/heartbeat_mgr.h"
#include "net/qv_network.h"
#include "platform/text.h"
#include "ui/framework/windows.h"

using enum ECommonText;

// Only stores the values; they appear at the next ShowProgress(), up to half a second later.
// Arguments that are left out reset their fields, so a call with only a state also empties the bar
// and removes the speed.
void GameUpdatePanel::SetProgressInfo(STATE state, int downloaded, int total, int speed) {
  State = state;
  DownloadedBytes = downloaded;
  TotalBytes = total;
  Net_Speed = speed;
}

void GameUpdatePanel::SeTitleInfo(const std::string& title, const std::string& tips) {
  TitleStr = title;
  TipsStr = tips;
}

// --- open and close: UpdateController starts and ends with this window

void GameUpdatePanel::OnInitialize() {
  if (Build::govVersion) SetHide();
}

void GameUpdatePanel::OnOpen() {
  // Comes before ShowTexts(), so that a title or state which the update sets at once is in the
  // first texts.
  UpdateController::GetModule().startDataTableUpdate();
  ShowTexts();
  struct Timing {
    double delay, interval;  // s
  };
  // The bar is first refreshed after 0.1 s and then every 0.5 s. The names given to CallLater()
  // are the keys with which OnClose() cancels the calls, so both places must use the same strings.
  constexpr Timing progress{0.1, 0.5}, heartbeat{10, 20};
  CallLater(
      "ShowProgress", progress.delay, [this] { ShowProgress(); }, progress.interval);
  CallLater("SendHeartBeat", heartbeat.delay, HeartbeatMgr::SendIfConnected, heartbeat.interval);
}

void GameUpdatePanel::OnClose() {
  CancelCalls("ShowProgress");
  CancelCalls("SendHeartBeat");
  UpdateController::GetModule().End();
}

// --- what it shows

void GameUpdatePanel::SetHide() {
  for (Component* const part : std::initializer_list<Component*>{&*TipsText, &*netWork_Speed, &*loadingProgress})
    part->GetNode().SetActive(false);
}

void GameUpdatePanel::ShowTexts() {
  loadingProgress->SetText(TitleStr);
  TipsText->text = TipsStr;
  // In the state NONE there is nothing to measure, so the bar is hidden.
  SetShowProgress(State != STATE::NONE);
}

// "5MB/20MB", or "0.1MB/5.0MB". Downloads of up to 10 MB have decimals. The first number is at least 0.1, or the whole
// size of a smaller download.
std::string GameUpdatePanel::DownloadInfo() {
  constexpr float MiB = 1024 * 1024;
  const float total = float(TotalBytes) / MiB;
  // The lower limit comes first and the upper one last, so the first number never exceeds the
  // total: with 0 of 0.05 MiB, 0 becomes 0.1 and then 0.05.
  const float downloaded = std::min(std::max(float(DownloadedBytes) / MiB, 0.1f), total);
  // The conversion to int cuts the decimals off: 12.9 of 25.7 MiB gives "12MB/25MB".
  if (total > 10) return Format("{0}MB/{1}MB", int(downloaded), int(total));
  return Format(total > 1 ? "{0:F1}MB/{1:F1}MB" : "{0:F2}MB/{1:F2}MB", downloaded, total);
}

std::string GameUpdatePanel::SpeedInfo() {
  if (Net_Speed < 0 || State != STATE::DOWNLAOD) return "";
  // Net_Speed is in KiB/s: 1536 gives "1.5MB/s", while exactly 1024 still gives "1024KB/s".
  if (Net_Speed > 1024) return CommonText(eText_downloadSpeed) + Format("{0:F1}MB/s", float(Net_Speed) / 1024);
  return CommonText(eText_downloadSpeed) + Format("{0}KB/s", Net_Speed);
}

void GameUpdatePanel::ShowProgress() {
  ShowTexts();
  // A total of 0, as after a call with only a state, would otherwise be a division by zero.
  loadingProgress->SetValue(TotalBytes < 1 ? 0 : float(DownloadedBytes) / float(TotalBytes));
  constexpr const char* dots[] = {"   ", ".  ", ".. ", "..."};
  // The four texts have the same number of characters, filled up with spaces, and follow each
  // other in a circle: the fifth call shows the first one again.
  const std::string tick = dots[timesCount++ % int(std::size(dots))];
  switch (State) {
    case STATE::NONE: TipsText->text = tick; break;
    case STATE::DOWNLAOD: TipsText->text = CommonText(eText_updating) + " " + DownloadInfo() + tick; break;
    case STATE::PATCH: TipsText->text = CommonText(eText_compounding) + tick; break;
    case STATE::CHECK_CRC: TipsText->text = CommonText(eText_verifying) + tick; break;
    case STATE::SETUP: TipsText->text = CommonText(eText_installing) + tick; break;
    case STATE::UNZIP: TipsText->text = CommonText(eText_decompressioning) + tick; break;
    case STATE::RELOAD: TipsText->text = CommonText(eText_loading1) + tick; break;
    case STATE::REINIT: break;  // the text stays as ShowTexts() has set it
  }
  netWork_Speed->text = SpeedInfo();
}

void RegisterUpdate(Windows& windows) {
  windows.Add<GameUpdatePanel>("DataTableUpdate_Control", "GameUpdate/GameUpdate_Panel", {N::Mode_BagItem::UpdateData});
}
