// Downloads a file with several threads, each of which loads a fragment ("Flagment") at a time. The bytes that have
// arrived are stored beside the target in ".ctmp", and the table of its fragments in ".ccfg". So the next download with
// the same address and check sum goes on from there. The target is only replaced when the file is complete and its
// check sum is right. There is one object for each download, and without it the download ends:
//   download = Make<HttpDownloadService>();
//   download->startDownloadService({.fileURL = url, .destPath = path, .verifyCRC = crc},
//                                  {.notifyDownloadEnd = [=](int, int, const std::string&) { Unzip(path); },
//                                   .notifyDownloadFailed = [=](const std::string& why) { ShowMessage(why); }});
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

// Callbacks, on the main thread. Each may be empty. The last call is either notifyDownloadEnd or notifyDownloadFailed.
struct DownloadListener {
  std::function<void(int downloadedCount, int totalSize, const std::string& des)> notifyDownloadStart;
  std::function<void(int downloadedCount, int totalSize, int speed)> notifyDownloadProgress;  // KiB/s
  std::function<void(int downloadedCount, int totalSize, const std::string& des)> notifyDownloadEnd;
  std::function<void(const std::string& des)> notifyDownloadFailed;  // for the player to read
};

struct DownloadRequest {
  std::string fileURL, destPath;
  int totalSize = -1;        // bytes; below 1: unknown, so the server is asked first
  int max_thread_count = 4;  // up to 8; below 1: one for every three fragments
  uint32_t verifyCRC = 0;    // 0: no check
  float freCallback = 1;     // s between two reports
  Weak<Node> gameObject;     // progress is only reported as long as this exists; empty: the client's root
};

class HttpDownloadService : public Object, private ExceptionListener {
 public:
  ~HttpDownloadService() override;
  void startDownloadService(DownloadRequest order, DownloadListener listener);  // any thread
  void close();                                                                 // ends the download without a callback

  // Other servers that deliver the same files, such as "proxy.com". Empty unless the host of the game sets them.
  static inline std::vector<std::string> ProxyList;

  // --- nothing here calls these
  // Starts the same download again. The third restart without a complete fragment in between, or forceChangeProxy,
  // uses the next address: the file's own one, and then those of ProxyList.
  void restartDownloadService(bool forceChangeProxy);

 private:
  void Start();
  void Stop();
  void ThreadMain();  // the download's own thread, which calls the functions below
  bool createFlagmentManager();
  void Download();
  void handleDownloadEnd();
  void RemoveStateFiles();
  void Fail(const std::string& record, const std::string& des);
  void notifyDownloadError(const std::string& des) override;
  void notifyWebAuth(const std::string& des) override;
  void notifyMemoryFull(const std::string& des, int64_t usable) override;
  void notifyFlagmentEnd() override { _retryTimes = 0; }
  void notifyFileChanged() override { hasFileChanged = true; }
  enum class LastCall { No, Yes };  // Yes: the download has ended, and is closed before the callback
  void NotifyListener(std::function<void(const DownloadListener&)> notify, LastCall lastCall = LastCall::No);
  void OnProgress(Timer&, const TKEventArgs&);
  void SaveTable();

  DownloadRequest request;
  DownloadListener listener;
  Weak<HttpDownloadService> self;  // for the thread
  Weak<Timer> progressTimer;
  int generation = 0;                // rises with each start and close(): callbacks of an earlier one are dropped
  std::atomic<int> _retryTimes = 0;  // restarts with this address since the last complete fragment
  std::size_t _proxyIndex = 0;       // 0: the file's own address; k: ProxyList[k - 1]

  // These belong to one start, and are set before its thread begins.
  std::string cfgPath, tempPath, url;
  int ID_HASH = 0;           // identifies the download in the file of the table
  int threadGeneration = 0;  // the value of `generation` when the thread began
  std::unique_ptr<FlagmentManager> flagMgr;
  std::thread thread;

  std::mutex lock;                           // for the next two members, and for the file of the table
  bool isTableRemoved = false;               // the table's file was removed, and must not be written again
  std::optional<std::string> failure;        // the first one, for the player to read; empty: none
  std::atomic<bool> hasFileChanged = false;  // the server has another file now, so the stored bytes are useless
};
