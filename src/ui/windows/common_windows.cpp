#include "ui/windows/common_windows.h"

#include "ui/framework/app_panel.h"
#include "ui/texts/float_tips.h"
#include "ui/windows/exceptions.h"
#include "ui/windows/loading.h"
#include "ui/windows/questions.h"
#include "ui/windows/stage_title.h"

// Covers the screen with "please wait", so that the player presses nothing until an ad has ended, or while its reward
// waits for the lobby server.
class Mask_Panel : public CPanelBase {
  void OnOpen() override {
    constexpr double longestWait = 15;  // s; the end of the ad may never be reported
    Run(After(longestWait, [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_Mask); }));
  }
  Child<Text> words{this, "words", "请稍候"};  // "please wait"
};

void RegisterCommonWindows(Windows& windows) {
  windows.Add<CommonPopPanel_Panel>("CommonPopPanel_Control", "CommonPop/CommonPopPanel_Panel");
  windows.Add<Loading_Panel>("Loading_Control", "Loading/Loading_Panel", {N::Mode_Loading::CloseLoading});
  windows.Add<Log_Panel>("Log_Control", "Log/Log_Panel");
  windows.Add<Mask_Panel>("Mask_Control", "Mask/Mask_Panel");
  windows.Add<StageTitle_Panel>("StageTitle_Control", "Battle/StageTitle_Panel",
                                {N::Mode_Loading::CloseLoadingActually});
  Assets::AddTemplate<FloatTipsCtrl>("Prefab/UI/Tips/tips_up");
}
