#include "resources/download/http_download_service.h"

#include <algorithm>
#include <filesystem>
#include <set>
#include <system_error>

#include "core/files/file_util.h"
#include "core/framework/timer.h"
#include "core/log/diagnostic.h"
#include "platform/failure.h"
#include "platform/formats/digest.h"
#include "platform/text.h"
#include "shell/app/game_boot.h"

namespace fs = std::filesystem;

// --- start and end

HttpDownloadService::~HttpDownloadService() { Stop(); }

void HttpDownloadService::startDownloadService(DownloadRequest newRequest, DownloadListener newListener) {
  if (!CGameBoot::IsInMainThead()) {
    CGameBoot::AddTaskInMainThread(
        [self = Ref(this), newRequest, newListener] { self->startDownloadService(newRequest, newListener); });
    return;
  }
  request = std::move(newRequest);
  listener = std::move(newListener);
  Start();
}

void HttpDownloadService::restartDownloadService(bool forceChangeProxy) {
  constexpr int restartsPerAddress = 2;
  if (++_retryTimes > restartsPerAddress || forceChangeProxy) {
    _retryTimes = 0;
    ++_proxyIndex;
  }
  Start();
}

// The file's own address, and the same on each proxy: "https://a.com/file" becomes "https://proxy.com/a.com/file".
static std::vector<std::string> CreateProxyUrlList(const std::string& fileURL) {
  std::vector<std::string> urls{fileURL};
  const std::size_t scheme = fileURL.find("://");
  const std::size_t host = scheme == fileURL.npos ? 0 : scheme + 3;
  for (const std::string& proxy : HttpDownloadService::ProxyList) {
    urls.push_back((host == 0 ? "http://" : fileURL.substr(0, host)) + proxy + "/" + fileURL.substr(host));
  }
  return urls;
}

void HttpDownloadService::Start() {
  Stop();
  const std::vector<std::string> urls = CreateProxyUrlList(request.fileURL);
  _proxyIndex %= urls.size();  // after the last proxy, the file's own address comes again
  url = urls[_proxyIndex];
  cfgPath = request.destPath + ".ccfg";
  tempPath = request.destPath + ".ctmp";
  // With the check sum, since a new version of the file may have the same address.
  ID_HASH = int(Crc32(Format("{0} {1}", request.fileURL, request.verifyCRC)));
  flagMgr = std::make_unique<FlagmentManager>();
  isTableRemoved = hasFileChanged = false;
  failure = {};
  threadGeneration = generation;
  self = this;
  thread = std::thread([this] { ThreadMain(); });
  if (!request.gameObject.WasSet() && CGameBoot::Instance()) request.gameObject = &CGameBoot::Instance()->GetNode();
  if (Node* const host = request.gameObject.Get())
    progressTimer =
        Timer::StartTimer(host, {this, &HttpDownloadService::OnProgress}, request.freCallback, {.repeat = true});
}

void HttpDownloadService::close() {
  ++generation;
  if (flagMgr) flagMgr->close();
  if (progressTimer) progressTimer->StopTimer();
  progressTimer = {};
}

void HttpDownloadService::Stop() {
  close();
  if (thread.joinable()) thread.join();
}

// --- callbacks

// Calls back on the main thread, unless the download was closed meanwhile.
void HttpDownloadService::NotifyListener(std::function<void(const DownloadListener&)> notify, LastCall lastCall) {
  const bool isLast = lastCall == LastCall::Yes;
  CGameBoot::AddTaskInMainThread([self = self, started = threadGeneration, notify = std::move(notify), isLast] {
    if (!self || self->generation != started) return;
    if (isLast) self->close();
    const DownloadListener copy = self->listener;  // the callback may delete the download, and its listener
    notify(copy);
  });
}

void HttpDownloadService::OnProgress(Timer&, const TKEventArgs&) {
  if (flagMgr->getTotalSize() == 0) return;  // the server hasn't told the file's size yet
  SaveTable();
  const DownloadListener copy = listener;  // the callback may delete the download, and its listener
  if (copy.notifyDownloadProgress)
    copy.notifyDownloadProgress(flagMgr->getDownloadedCount(), flagMgr->getTotalSize(), flagMgr->getNetworkSpeed());
}

void HttpDownloadService::SaveTable() {
  const std::lock_guard hold(lock);
  if (!isTableRemoved) flagMgr->SerializeToFile(cfgPath, ID_HASH);
}

// --- failures. Only the first one is reported: the other threads usually meet the same one

// record: for the log. des: for the player.
void HttpDownloadService::Fail(const std::string& record, const std::string& des) {
  {
    const std::lock_guard hold(lock);
    if (failure) return;
    failure = des;
  }
  Diagnostic::Error("{0}", record);
  flagMgr->close();
}

void HttpDownloadService::notifyDownloadError(const std::string& des) {
  Fail("notifyDownloadError:" + des + " downloadedCount:0 totalSize:0", des);  // no caller knows the two sizes
}
// A web page came instead of the file, as in a Wi-Fi that wants a login first.
void HttpDownloadService::notifyWebAuth(const std::string& des) { Fail("notifyWebAuth:" + des, des); }
void HttpDownloadService::notifyMemoryFull(const std::string& des, int64_t usable) {
  Fail(Format("notifyMemoryFull:{0} space_usable:{1}", des, usable), des);
}

// --- the download

namespace {

// Two downloads with the same target would write into each other's files. So the later one waits here for its turn.
class TargetLock {
 public:
  TargetLock(const std::string& target, FlagmentManager& download) : target(target) {
    constexpr double interval = 0.1;  // s, between two attempts
    isLocked = TryLock();
    while (!isLocked && download.Pause(interval)) isLocked = TryLock();
  }
  ~TargetLock() {
    const std::lock_guard hold(mutex);
    if (isLocked) lockedTargets.erase(target);
  }
  TargetLock(const TargetLock&) = delete;

 private:
  bool TryLock() const {
    const std::lock_guard hold(mutex);
    return lockedTargets.insert(target).second;
  }
  static inline std::mutex& mutex = *new std::mutex;  // never deleted: threads may use it while the program ends
  static inline std::set<std::string>& lockedTargets = *new std::set<std::string>;
  const std::string target;
  bool isLocked = false;  // false: the download was closed while it waited
};

}  // namespace

void HttpDownloadService::ThreadMain() {
  constexpr const char* textForPlayer = "网络请求异常，请重试！";  // the network request failed, try again
  const TargetLock turn(request.destPath, *flagMgr);
  if (flagMgr->Exit) return;
  try {
    if (createFlagmentManager()) {
      Download();
    } else if (!flagMgr->Exit) {
      Fail("[ERROR]FlagmentManager is NULL", textForPlayer);
    }
  } catch (const std::exception& error) {
    Fail(std::string("[ERROR]HttpDownloadService ") + error.what(), textForPlayer);
  }
  if (hasFileChanged) RemoveStateFiles();
  // Reported last, when nothing writes to the files any more: the callback may start the download again.
  if (failure) {
    NotifyListener(
        [des = *failure](const DownloadListener& to) {
          if (to.notifyDownloadFailed) to.notifyDownloadFailed(des);
        },
        LastCall::Yes);
  }
}

bool HttpDownloadService::createFlagmentManager() {
  const fs::path folder = fs::path(request.destPath).parent_path();
  if (!folder.empty()) fs::create_directories(folder);
  std::error_code ignored;
  // Goes on with the files of an earlier download, if they fit.
  if (FileUtil::IsExistsFile(tempPath) &&
      flagMgr->DeserializeFromFile(cfgPath, ID_HASH, int64_t(fs::file_size(tempPath, ignored))) &&
      (request.totalSize < 1 || request.totalSize == flagMgr->getTotalSize()))
    return true;

  // Otherwise starts anew. The stored bytes are of no use without their table.
  fs::remove_all(cfgPath);
  fs::remove_all(tempPath);
  int totalSize = request.totalSize;
  constexpr int Retry_Times = 3;
  for (int tries = 0; totalSize < 1 && tries < Retry_Times && !flagMgr->Exit; ++tries) {
    totalSize = HttpDownloader(this, flagMgr->Exit).getTotalSizeInNetStream(url);
    if (totalSize < 1) Diagnostic::Error("HttpDownloadService: GetFileSize Error");
  }
  if (totalSize < 1 || flagMgr->Exit) return false;
  if (const DiskSpace space(request.destPath); !space.Fits(totalSize)) {
    notifyMemoryFull(space.MissingSpaceText(totalSize), space.usable);
    return false;
  }
  std::ofstream(tempPath, std::ios::binary);
  fs::resize_file(tempPath, std::uintmax_t(totalSize));
  flagMgr->Divide(totalSize, FlagmentManager::SizeOfFlagments(totalSize));
  SaveTable();
  return true;
}

void HttpDownloadService::Download() {
  const int totalSize = flagMgr->getTotalSize();
  NotifyListener([downloaded = flagMgr->getDownloadedCount(), totalSize](const DownloadListener& to) {
    if (to.notifyDownloadStart) to.notifyDownloadStart(downloaded, totalSize, "开始下载");
  });
  constexpr int maxThreads = 8;
  const int flagments = flagMgr->getFlagmentCount();
  const int wantedThreads = request.max_thread_count >= 1 ? request.max_thread_count : std::max(flagments / 3, 1);
  const DownloadTask task{url, tempPath, *flagMgr, *this};
  std::vector<std::thread> workers;
  try {
    // One less than the number of threads, since this thread works, too.
    for (int i = std::min({wantedThreads, maxThreads, flagments}); i > 1; --i)
      workers.emplace_back([&] { task.run(); });
  } catch (const std::system_error&) {}  // the device allows no more threads: fewer will do
  task.run();
  for (std::thread& worker : workers) worker.join();
  if (flagMgr->Exit) return SaveTable();
  handleDownloadEnd();
}

void HttpDownloadService::RemoveStateFiles() {
  const std::lock_guard hold(lock);
  isTableRemoved = true;
  std::error_code ignored;
  fs::remove(cfgPath, ignored);
  fs::remove(tempPath, ignored);
}

void HttpDownloadService::handleDownloadEnd() {
  const uint32_t crc = request.verifyCRC != 0 ? FileUtils::getCRC(tempPath) : 0;
  if (crc != request.verifyCRC) {
    // The report also has the check sum of the first KiB.
    constexpr int64_t start = 0, length = 1024;
    uint32_t crcOfStart = 0;
    const int64_t covered = FileUtils::TryGetCRC(tempPath, crcOfStart, start, length);
    Diagnostic::ReportError("crc_mismatch", Format("[right]={0},[wrong]={1},[{2}]={3}", FormatCRC(request.verifyCRC),
                                                   FormatCRC(crc), covered, FormatCRC(crcOfStart)));
    RemoveStateFiles();
    return Fail(Format("验证CRC失败 verifyCRC:{0}, crc:{1} tempPath:{2}", FormatCRC(request.verifyCRC), FormatCRC(crc),
                       tempPath),
                "网络响应异常，请重试！");
  }
  std::error_code error;
  fs::rename(tempPath, request.destPath, error);
  RemoveStateFiles();
  if (error) return Fail(Format("[ERROR]MoveTo:{0} at:{1}", request.destPath, error.message()), error.message());
  NotifyListener(
      [totalSize = flagMgr->getTotalSize()](const DownloadListener& to) {
        if (to.notifyDownloadEnd) to.notifyDownloadEnd(totalSize, totalSize, "下载完成");
      },
      LastCall::Yes);
}
