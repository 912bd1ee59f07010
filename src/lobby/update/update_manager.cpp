#include "lobby/update/update_manager.h"

#include "lobby/update/game_update_panel.h"

void DownloadUpdate(Ref<HttpDownloadService>& download, DownloadRequest order, std::function<void(int size)> then,
                    std::function<void(const std::string& why)> fail) {
  const auto show = [](int downloaded, int total, int speed) {
    GameUpdatePanel::SetProgressInfo(GameUpdatePanel::STATE::DOWNLAOD, downloaded, total, speed);
  };
  download = Make<HttpDownloadService>();
  download->startDownloadService(
      std::move(order),
      {.notifyDownloadStart = [=](int downloaded, int total, const std::string&) { show(downloaded, total, -1); },
       .notifyDownloadProgress = show,
       .notifyDownloadEnd = [then = std::move(then)](int, int size, const std::string&) { then(size); },
       .notifyDownloadFailed = std::move(fail)});
}
