// The window that shows the progress of updates. When it opens, it starts the first update. The updates report to the
// window's static functions, whether or not it is open.
#pragma once

#include <string>

#include "ui/framework/panel.h"
#include "ui/widgets/progress.h"

class GameUpdatePanel : public CPanelBase {
 public:
  enum class STATE {
    NONE,       // waits for the server, or for the player
    DOWNLAOD,   // downloads
    PATCH,      // builds a package from a patch
    CHECK_CRC,  // compares check sums
    SETUP,      // the phone installs the package
    UNZIP,
    RELOAD,
    REINIT  // done
  };
  // The sizes are in bytes, the speed in KiB/s. -1: no speed is shown.
  static void SetProgressInfo(STATE state, int downloaded = 0, int total = 0, int speed = -1);
  static void SeTitleInfo(const std::string& title, const std::string& tips);

 private:
  void OnInitialize() override;
  void OnOpen() override;
  void OnClose() override;
  void SetHide();  // hides the texts and the progress bar
  void SetShowProgress(bool show) { loadingProgress->GetNode().SetActive(show); }
  void ShowProgress();
  void ShowTexts();
  static std::string DownloadInfo();
  static std::string SpeedInfo();

  Child<ProgressLabelEvent> loadingProgress{this, "loadingProgress"};
  Child<Text> TipsText{this, "TipsText"}, netWork_Speed{this, "netWork_Speed"};
  int timesCount = 0;  // calls of ShowProgress(): each one changes the number of dots behind the text

  static inline STATE State = STATE::NONE;
  static inline int DownloadedBytes = 0, TotalBytes = 0, Net_Speed = -1;
  static inline std::string TitleStr, TipsStr;
};
