#include "ui/windows/common_windows.h"

#include "ui/texts/float_tips.h"
#include "ui/windows/exceptions.h"
#include "ui/windows/loading.h"
#include "ui/windows/questions.h"
#include "ui/windows/stage_title.h"

void ListCommonWindows(Windows& windows) {
  windows.Add<CommonPopPanel_Panel>("CommonPopPanel_Control", "CommonPop/CommonPopPanel_Panel");
  windows.Add<Loading_Panel>("Loading_Control", "Loading/Loading_Panel", {N::Mode_Loading::CloseLoading});
  windows.Add<Log_Panel>("Log_Control", "Log/Log_Panel");
  windows.Add<StageTitle_Panel>("StageTitle_Control", "Battle/StageTitle_Panel",
                                {N::Mode_Loading::CloseLoadingActually});
  Assets::AddTemplate<FloatTipsCtrl>("Prefab/UI/Tips/tips_up");
}
