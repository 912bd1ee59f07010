// The base class of the updates of tables, bundles and packages, with their callbacks, the download, and the question
// to the player. A log-out doesn't stop an update. Main thread.
#pragma once

#include <functional>
#include <string>

#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "core/framework/module.h"
#include "lobby/update/game_update_panel.h"
#include "platform/engine/tween.h"
#include "resources/download/http_download_service.h"
#include "ui/framework/app_panel.h"

using UpdateCallback = std::function<void(bool)>;

// Calls the function and clears it, so that it can't be called again. Does nothing if it is empty.
template <class... Values>
void CallAndClear(std::function<void(Values...)>& callback, Values... values) {
  if (const auto call = std::exchange(callback, {})) call(values...);
}

// Starts a download, and puts it into `download`; an earlier download there ends. The update window shows the progress.
// size: bytes. why: the error's text for the player.
void DownloadUpdate(Ref<HttpDownloadService>& download, DownloadRequest order,
                    std::function<void(int size)> onDownloaded, std::function<void(const std::string& why)> onFailed);

template <class T>
class UpdateManager : public Module<T> {
 public:
  void Cancel() {  // stops the update: no callback comes any more
    App_Panel::Instance().RemoveQuestion(questionId);
    ClearData();
  }

 protected:
  // title: of the update window.
  void Begin(ECommonText title, UpdateCallback onComplete, UpdateCallback onGotMsgRsp,
             std::function<void()> onStartDownload) {
    GameUpdatePanel::SeTitleInfo(CommonText(title), CommonText(ECommonText::eText_updating));
    GameUpdatePanel::SetProgressInfo(GameUpdatePanel::STATE::NONE);  // instead of the last update's numbers
    OnComplete = std::move(onComplete);
    OnGotMsgRsp = std::move(onGotMsgRsp);
    OnStartDownload = std::move(onStartDownload);
  }
  void ClearData() override {
    OnGotMsgRsp = OnComplete = {};
    OnStartDownload = {};
    download = nullptr;
    if (installTween) installTween->Kill();
    questionId = 0;
  }
  bool KeepsDataAtLogout() const override { return true; }

  // Each is called at most once, in this order.
  UpdateCallback OnGotMsgRsp;             // the server has replied
  std::function<void()> OnStartDownload;  // the download begins
  UpdateCallback OnComplete;              // the update has ended; true: with something new

  Ref<HttpDownloadService> download;
  Weak<Tween> installTween;  // the steps after the download, each in a later frame
  int questionId = 0;        // for App_Panel::RemoveQuestion(); 0: none
};
