// Downloads one file into its place, with several threads at a time. What has arrived stays beside the target (".ctmp",
// and ".ccfg" for what it holds), so that the next start for the same address and check sum goes on from there. The
// target is only replaced by a file that is complete and checked. One object for each download; who lets it go ends it:
//   download = Make<HttpDownloadService>();
//   download->startDownloadService({.fileURL = url, .destPath = path, .verifyCRC = crc},
//                                  {.notifyDownloadEnd = [=](int, int, const std::string&) { Unzip(path); },
//                                   .notifyDownloadFailed = [=](const std::string& why) { Ask(why); }});
// Main thread.
#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "platform/engine/node.h"
#include "resources/download/http_downloader.h"

class Timer;
struct TKEventArgs;

// Each may be missing. A download ends with one of the last two, and nothing comes after it.
struct DownloadListener {
  std::function<void(int downloadedCount, int totalSize, const std::string& des)> notifyDownloadStart;
  std::function<void(int downloadedCount, int totalSize, int speed)> notifyDownloadProgress;  // KiB/s
  std::function<void(int downloadedCount, int totalSize, const std::string& des)> notifyDownloadEnd;
  std::function<void(const std::string& des)> notifyDownloadFailed;  // for the player to read
};

struct DownloadOrder {
  std::string fileURL, destPath;
  int totalSize = -1;        // bytes; below 1: the server is asked
  int max_thread_count = 4;  // at most 8; below 1: as many as there is work for
  uint32_t verifyCRC = 0;    // 0: no check
  float freCallback = 1;     // s between two reports
  Weak<Node> gameObject;     // the reports end with it; none: the root's
};

class HttpDownloadService : public Object, private ExceptionListener {
 public:
  ~HttpDownloadService() override;
  void startDownloadService(DownloadOrder order, DownloadListener listener);  // any thread
  void close();                                                               // and nobody hears any more

  static inline std::vector<std::string> ProxyList;  // hosts that pass files on; set by who runs the game

  // --- nothing here calls these
  void restartDownloadService(bool forceChangeProxy);  // the same again, perhaps from elsewhere

 private:
  void Start();
  void Stop();
  void Work();  // on a thread of its own, as all below it
  bool createFlagmentManager();
  void Download();
  void handleDownloadEnd();
  void RemoveStateFiles();
  void Fail(const std::string& record, const std::string& des);
  void notifyDownloadError(const std::string& des) override;
  void notifyWebAuth(const std::string& des) override;
  void notifyMemoryFull(const std::string& des, int64_t usable) override;
  void notifyFlagmentEnd() override { _retryTimes = 0; }
  void notifyOtherFile() override { isOtherFile = true; }
  void Tell(std::function<void(const DownloadListener&)> news, bool isLast = false);
  void OnProgress(Timer&, const TKEventArgs&);
  void SaveTable();

  DownloadOrder order;
  DownloadListener listener;
  Weak<HttpDownloadService> self;  // for the thread
  Weak<Timer> progressTimer;
  int run = 0;                       // counts on with each end, so that late news are known
  std::atomic<int> _retryTimes = 0;  // in a row, from the same address
  std::size_t _proxyIndex = 0;

  // Of one start; made before its thread.
  std::string cfgPath, tempPath, url;
  int ID_HASH = 0, thisRun = 0;
  std::unique_ptr<FlagmentManager> flagMgr;
  std::thread thread;

  std::mutex lock;                     // of what follows, and of the table's file
  bool tableIsGone = false;            // for good
  std::optional<std::string> failure;  // the first one
  std::atomic<bool> isOtherFile = false;
};
