/*
 * Runs an HTTP download whose progress goes to the update window and whose outcome goes to the
 * caller's two callbacks.
 */
#include "lobby/update/update_manager.h"

#include "lobby/update/game_update_panel.h"

void DownloadUpdate(Ref<HttpDownloadService>& download, DownloadRequest order,
                    std::function<void(int size)> onDownloaded, std::function<void(const std::string& why)> onFailed) {
  // The start callback gets no speed, so it passes -1 in its place.
  constexpr int unknownSpeed = -1;
  const auto show = [](int downloaded, int total, int speed) {
    GameUpdatePanel::SetProgressInfo(GameUpdatePanel::STATE::DOWNLAOD, downloaded, total, speed);
  };
  // The caller's reference is set before the start, so a callback that came during the start would
  // already find the new service there.
  download = Make<HttpDownloadService>();
  download->startDownloadService(
      std::move(order), {.notifyDownloadStart = [=](int downloaded, int total,
                                                    const std::string&) { show(downloaded, total, unknownSpeed); },
                         .notifyDownloadProgress = show,
                         .notifyDownloadEnd = [onDownloaded = std::move(onDownloaded)](
                                                  int, int size, const std::string&) { onDownloaded(size); },
                         .notifyDownloadFailed = std::move(onFailed)});
}
