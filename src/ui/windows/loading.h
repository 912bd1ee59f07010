// Covers each change of scene, at least for the configured time, with a picture and changing tips. The time also passes
// while the game is paused, because the player may leave a battle from its pause.
#pragma once

#include "ui/framework/panel.h"

class Loading_Panel : public CPanelBase {
 public:
  // The row of the global table: sParam1 has the tips, "left|right"; sParam2 the seconds for each tip and for the whole
  // window, "2|3"; sParam3 the pictures.
  static constexpr int configID = 2006;

 private:
  void OnInitialize() override;
  void OnOpen() override;
  void OnShowAgain() override;  // starts the time again: the next change of scene has begun already
  void OnControlNotify(const Notification& notification) override;
  void Update() override;
  void RandBg();   // shows a random picture
  void RandTip();  // shows a random tip
  void ClosePanel();
  bool CheckCanClose() const { return MinShowTime <= mShowTime; }

  Child<Text> TxtTips{this, "TxtTips"};
  Child<Image> ImgBg{this, "ImgBg"};
  std::vector<std::string_view> TipList, BgList;
  float ChangeTipInterval = 0;  // s; 0: the tip never changes
  float MinShowTime = 0;        // s
  double mPastTime = 0;         // s since the last change of the tip
  double mShowTime = 0;         // s since the window opened
  int LastRandIndex = -1;       // of the tip; -1: none so far
  bool WaitClose = false;       // true: the scene is ready, and the window closes when MinShowTime is over
};
