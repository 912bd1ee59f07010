#include "resources/download/http_downloader.h"

#include <fcntl.h>
#include <strings.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <limits>
#include <vector>

#include "core/config/frame_config.h"
#include "core/log/diagnostic.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "platform/thread.h"

namespace {

enum HttpStatus { partialContent = 206, notModified = 304, rangeNotSatisfiable = 416 };
constexpr int blockSize = 262'144;  // bytes that are written at once

struct File {  // each thread opens the file itself, and writes to other places of it
  explicit File(const std::string& path) : number(open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0644)) {
    if (number < 0) Diagnostic::Error("getFileStream at OpenWrite:{0}   path:{1}", std::strerror(errno), path);
  }
  ~File() {
    if (number >= 0) close(number);
  }
  File(const File&) = delete;
  const int number;
};

struct DiskIsFull : Failure {
  using Failure::Failure;
};

void WriteAt(int file, const char* bytes, int size, int64_t offset) {
  while (size > 0) {
    const ssize_t written = pwrite(file, bytes, std::size_t(size), offset);
    if (written < 0 && errno == EINTR) continue;
    if (written < 0 && errno == ENOSPC) throw DiskIsFull("no room");
    if (written <= 0) throw Failure(std::string("cannot write: ") + std::strerror(errno));
    bytes += written;
    size -= int(written);
    offset += written;
  }
}

// The offset in the file at which a reply begins; -1: the reply doesn't tell. A server may ignore the requested range
// and send the whole file.
int64_t RangeStartOf(const HttpStream& reply) {
  if (reply.status != partialContent) return 0;
  constexpr std::string_view unit = "bytes ";
  if (strncasecmp(reply.contentRange.c_str(), unit.data(), unit.size()) != 0) return -1;
  const std::string range = reply.contentRange.substr(unit.size());
  return ParseLong(range.substr(0, range.find('-'))).value_or(-1);
}

// The address for the log: without a login before the host, and without the query, which may have a signature.
std::string WithoutSecrets(const std::string& url) {
  std::string address = url.substr(0, url.find_first_of("?#"));
  const std::size_t scheme = address.find("://");
  const std::size_t host = scheme == address.npos ? 0 : scheme + 3;
  const std::size_t loginEnd = address.substr(0, address.find('/', host)).rfind('@');
  if (loginEnd != address.npos) address.erase(host, loginEnd + 1 - host);
  return address;
}

// The size of the whole file; below 1: the reply doesn't tell.
int64_t TotalOf(const HttpStream& reply) {
  const int64_t total = HttpDownloader::getTotalSizeInRange(reply.contentRange);
  return total < 1 && reply.status != partialContent ? reply.contentLength : total;
}

}  // namespace

DiskSpace::DiskSpace(const std::string& file) {
  constexpr int64_t reserve = 51'200;  // bytes that stay free
  usable = Native::GetAvailableSize(std::filesystem::path(file).parent_path().string()) - reserve;
}

std::string DiskSpace::MissingSpaceText(int64_t bytes) const {
  constexpr int64_t MiB = 1 << 20;
  return Format("存储空间不足,请清理{0}M以上，然后重试！", std::max<int64_t>(bytes - usable, 0) / MiB + 1);
}

// --- requests

std::unique_ptr<HttpStream> HttpDownloader::ReportError(const char* text) {
  if (listener) listener->notifyDownloadError(text);
  return nullptr;
}

std::unique_ptr<HttpStream> HttpDownloader::getNetStream(std::string fileURL, int startRange, int endRange) {
  constexpr int maxRedirects = 10;
  for (int redirects = 0; redirects <= maxRedirects; ++redirects) {
    auto reply = std::make_unique<HttpStream>(fileURL, startRange, endRange, stopped);
    const int status = reply->status;
    if (status == 0) return nullptr;  // no reply. That isn't reported: the caller may try again
    if (status >= 200 && status <= 206) {
      constexpr std::string_view page = "text/html";
      if (strncasecmp(reply->contentType.c_str(), page.data(), page.size()) != 0) return reply;
      if (listener) listener->notifyWebAuth("网络异常，可能是弹出了页面需要您登录认证，建议您打开浏览器检查状态。");
      return nullptr;
    }
    const bool isRedirect = status >= 300 && status <= 308 && status != notModified && !reply->location.empty();
    if (isRedirect) {
      fileURL = reply->location;
      continue;
    }
    Diagnostic::Trace("{0}: status {1}", WithoutSecrets(fileURL), status);
    if (status == rangeNotSatisfiable && listener)
      listener->notifyFileChanged();  // the file is shorter than the requested range
    if (status >= 400 && status <= 417) return ReportError("网络请求异常，请重试！");
    if (status >= 500 && status <= 505) return ReportError("发现服务器错误，请重试！");
    return ReportError("网络未知异常，请重试！");
  }
  return ReportError("网络未知异常，请重试！");  // too many redirects: they probably go in a circle
}

int64_t HttpDownloader::getTotalSizeInRange(const std::string& rangeStr) {
  const std::size_t slash = rangeStr.rfind('/');
  if (slash == rangeStr.npos || slash < 1) return -1;
  const std::string total = rangeStr.substr(slash + 1);
  if (total == "*") return -1;  // the server doesn't know it
  const auto size = ParseLong(total);
  if (!size) Diagnostic::Error("[ERROR]getTotalSizeInRange:{0} at:{1}", rangeStr, "no number");
  return size.value_or(-1);
}

int HttpDownloader::getTotalSizeInNetStream(const std::string& fileURL) {
  constexpr int start = 0, toTheEnd = -1;
  const auto reply = getNetStream(fileURL, start, toTheEnd);  // only the headers of the reply are used
  const int64_t total = reply ? TotalOf(*reply) : 0;
  return total >= 1 && total < std::numeric_limits<int>::max() ? int(total) : 0;
}

// --- a fragment

bool HttpDownloader::startDownloadFile(const std::string& fileURL, const std::string& savePath, DownFlagment& flagment,
                                       FlagmentManager& flagmentManager) {
  const File file(savePath);
  if (file.number < 0) {
    Diagnostic::Error("[Flagment]Index:{0} 打开本地文件异常", flagment.mFlagmentIndex);
    return false;
  }
  try {
    Fetch(fileURL, file.number, flagment, flagmentManager);
  } catch (const DiskIsFull&) {
    const int downloaded = flagmentManager.getDownloadedCount(), total = flagmentManager.getTotalSize();
    const DiskSpace space(savePath);
    if (listener) listener->notifyMemoryFull(space.MissingSpaceText(total - downloaded), space.usable);
  } catch (const std::exception& failure) {
    Diagnostic::Error("[ThreadID:{0}] [Flagment]Index:{1} [ERROR]HttpDownloader url={2} Exception:{3}", ThreadId(),
                      flagment.mFlagmentIndex, WithoutSecrets(fileURL), failure.what());
  }
  const bool isComplete = flagment.mDownloadedCount == flagment.mFlagmentSizeTotal;
  return isComplete || stopped;  // to stop a download is no failure
}

void HttpDownloader::Fetch(const std::string& fileURL, int file, DownFlagment& flagment,
                           FlagmentManager& flagmentManager) {
  const int64_t start = int64_t(flagment.mStartRange) + flagment.mDownloadedCount;  // of the missing bytes
  const auto reply = getNetStream(fileURL, int(start), flagment.mEndRange);
  if (!reply) return;
  if (const int64_t total = TotalOf(*reply); total >= 1 && total != flagmentManager.getTotalSize()) {
    if (listener) listener->notifyFileChanged();
    ReportError("网络响应异常，请重试！");
    return;
  }
  std::vector<char> buffer(blockSize);
  const int64_t replyStart = RangeStartOf(*reply);
  if (replyStart < 0 || replyStart > start) throw Failure("the answer is another range: " + reply->contentRange);
  // Returns the number of bytes in the buffer. 0: the download was stopped, and there is nothing to write.
  const auto readBlock = [&](int64_t maxBytes) {
    const int size = int(reply->Read(buffer.data(), std::size_t(std::min<int64_t>(maxBytes, blockSize))));
    if (size < 1 && !stopped)
      throw Failure(
          Format("[startDownloadFile] readSize is {0}, but DownloadedCount is not full! {1}", size, reply->Error()));
    return size;
  };
  // Skips the bytes that the server has sent without being asked for them.
  for (int64_t unwanted = start - replyStart; unwanted > 0 && !stopped;) unwanted -= readBlock(unwanted);
  while (!stopped && flagment.mDownloadedCount < flagment.mFlagmentSizeTotal) {
    const int size = readBlock(flagment.mFlagmentSizeTotal - flagment.mDownloadedCount);
    WriteAt(file, buffer.data(), size, int64_t(flagment.mStartRange) + flagment.mDownloadedCount);
    flagmentManager.addDownloadCount(flagment, size);
  }
}

// --- the loop of a thread

void DownloadTask::run() const {
  int failures = 0;
  while (DownFlagment* const flagment = flagmentManager.fetchNextFlagment()) {
    bool done = false;
    try {
      HttpDownloader downloader(&exceptionListener, flagmentManager.Exit);
      done = downloader.startDownloadFile(fileURL, savePath, *flagment, flagmentManager);
    } catch (const std::exception& failure) { Diagnostic::Error("[ERROR]startDownloadFile {0}", failure.what()); }
    flagmentManager.releaseFlagment(*flagment);
    if (done) {
      failures = 0;
      if (!flagmentManager.Exit) exceptionListener.notifyFlagmentEnd();
    } else if (++failures == maxFailures) {
      exceptionListener.notifyDownloadError("网络多次异常，请重试！");
    } else {
      constexpr double secondsBeforeRetry = 1;
      flagmentManager.Pause(secondsBeforeRetry);
    }
  }
}
