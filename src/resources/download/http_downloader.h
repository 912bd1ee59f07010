// The work of a download's threads: each takes the next fragment, requests its missing bytes from the server, and
// writes them to their places in the partial file.
#pragma once

#include <memory>
#include <string>

#include "platform/net/http_stream.h"
#include "resources/download/flagment_manager.h"

// Callbacks of a download's threads. The first three end the download.
class ExceptionListener {
 public:
  virtual ~ExceptionListener() = default;
  virtual void notifyDownloadError(const std::string& des) = 0;
  // A web page came instead of the file, as in a Wi-Fi that wants a login first.
  virtual void notifyWebAuth(const std::string& des) = 0;
  virtual void notifyMemoryFull(const std::string& des, int64_t usable) = 0;  // the disk has only `usable` bytes left
  virtual void notifyFlagmentEnd() = 0;                                       // a fragment is complete
  virtual void notifyFileChanged() = 0;  // the file on the server has another size now, so the stored bytes are useless
};

// The free space for a file, and the text for the player if it is too small.
struct DiskSpace {
  explicit DiskSpace(const std::string& file);
  bool Fits(int64_t bytes) const { return bytes < usable; }
  std::string MissingSpaceText(int64_t bytes) const;  // asks the player to free the missing space
  int64_t usable;                                     // bytes, without a small reserve
};

class HttpDownloader {
 public:
  HttpDownloader(ExceptionListener* listener, const std::atomic<bool>& stopped)
      : listener(listener), stopped(stopped) {}

  // One try to complete a fragment. Bytes that have arrived count even if it fails. True: complete, or the download was
  // stopped.
  bool startDownloadFile(const std::string& fileURL, const std::string& savePath, DownFlagment& flagment,
                         FlagmentManager& flagmentManager);
  // The body of a successful reply; null: there was none. Follows redirects. endRange: the last byte; -1: to the end.
  std::unique_ptr<HttpStream> getNetStream(std::string fileURL, int startRange, int endRange);
  int getTotalSizeInNetStream(const std::string& fileURL);          // 0: the server doesn't tell it
  static int64_t getTotalSizeInRange(const std::string& rangeStr);  // "bytes 0-99/12345" is 12345; -1: unknown

 private:
  void Fetch(const std::string& fileURL, int file, DownFlagment& flagment, FlagmentManager& flagmentManager);
  std::unique_ptr<HttpStream> ReportError(const char* text);
  ExceptionListener* const listener;
  const std::atomic<bool>& stopped;
};

// One thread of a download.
struct DownloadTask {
  static constexpr int maxFailures = 16;  // in a row
  std::string fileURL, savePath;
  FlagmentManager& flagmentManager;
  ExceptionListener& exceptionListener;
  void run() const;  // until no fragment is left, or the download has failed
};
