// What all updates have in common: whom each tells how far it is, what it downloads, and what it asks the player. They
// stay when he logs out. Main thread.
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

using UpdateTold = std::function<void(bool)>;

// Calls it once, and never again.
template <class... Values>
void CallOnce(std::function<void(Values...)>& told, Values... values) {
  if (const auto call = std::exchange(told, {})) call(values...);
}

// In place of an earlier one. The update window shows how far it is.
void DownloadUpdate(Ref<HttpDownloadService>& download, DownloadOrder order, std::function<void(int size)> then,
                    std::function<void(const std::string& why)> fail);

template <class T>
class UpdateManager : public Module<T> {
 public:
  void Cancel() {  // nothing of all this comes any more
    App_Panel::Instance().TakeBack(question);
    Forget();
  }

 protected:
  void Begin(ECommonText title, UpdateTold onComplete, UpdateTold onGotMsgRsp, std::function<void()> onStartDownload) {
    GameUpdatePanel::SeTitleInfo(CommonText(title), CommonText(ECommonText::eText_updating));
    OnComplete = std::move(onComplete);
    OnGotMsgRsp = std::move(onGotMsgRsp);
    OnStartDownload = std::move(onStartDownload);
  }
  void Forget() override {
    OnGotMsgRsp = OnComplete = {};
    OnStartDownload = {};
    download = nullptr;
    if (installing) installing->Kill();
    question = 0;
  }
  bool StaysAtLogOut() const override { return true; }

  UpdateTold OnGotMsgRsp;                 // the server has answered
  std::function<void()> OnStartDownload;  // it begins to download
  UpdateTold OnComplete;                  // all is over, and with what end
  Ref<HttpDownloadService> download;
  Weak<Tween> installing;
  int question = 0;  // to the player
};
