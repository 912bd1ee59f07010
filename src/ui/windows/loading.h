// Covers every change of scene, at least for the configured time, with a picture and tips that change. Its time runs on
// while the game stands still: who leaves from a pause is not kept here.
#pragma once

#include "ui/framework/panel.h"

class Loading_Panel : public CPanelBase {
 public:
  static constexpr int configID = 2006;  // the global row: tips; seconds of each tip and of the whole; pictures

 private:
  void OnInitialize() override;
  void OnOpen() override;
  void OnAskedAgain() override;  // the next change of scene begins before the last one was over
  void OnControlNotify(const Notification& news) override;
  void Update() override;
  void RandBg();
  void RandTip();
  void ClosePanel();
  bool CheckCanClose() const { return MinShowTime <= mShowTime; }

  Child<Text> TxtTips{this, "TxtTips"};
  Child<Image> ImgBg{this, "ImgBg"};
  std::vector<std::string_view> TipList, BgList;
  float ChangeTipInterval = 0, MinShowTime = 0;  // s; 0: the tip stays
  double mPastTime = 0, mShowTime = 0;           // s; since the last tip, and since it opened
  int LastRandIndex = -1;
  bool WaitClose = false;
};
