// What the threads of a download do: each takes the next fragment, asks the server for the bytes that it lacks, and
// writes them to their places in the partial file.
#pragma once

#include <memory>
#include <string>

#include "platform/net/http_stream.h"
#include "resources/download/flagment_manager.h"

// Hears what no further try would change, and what has been done. Called on the downloads' threads.
class ExceptionListener {
 public:
  virtual ~ExceptionListener() = default;
  virtual void notifyDownloadError(const std::string& des) = 0;
  virtual void notifyWebAuth(const std::string& des) = 0;  // somebody wants a login in a browser
  virtual void notifyMemoryFull(const std::string& des, int64_t usable) = 0;
  virtual void notifyFlagmentEnd() = 0;
  virtual void notifyOtherFile() = 0;  // the server has one of another size: what is here already belongs to no file
};

// Where a file shall lie: what still fits there, and what the player reads when that is too little.
struct DiskSpace {
  explicit DiskSpace(const std::string& file);
  bool Fits(int64_t bytes) const { return bytes < usable; }
  std::string AskFor(int64_t bytes) const;
  int64_t usable;
};

class HttpDownloader {
 public:
  HttpDownloader(ExceptionListener* listener, const std::atomic<bool>& stopped)
      : listener(listener), stopped(stopped) {}

  // One try. What has arrived by its end counts, whatever it answers.
  bool startDownloadFile(const std::string& fileURL, const std::string& savePath, DownFlagment& flagment,
                         FlagmentManager& flagmentManager);
  // The body of a successful answer, or none. Redirects are followed.
  std::unique_ptr<HttpStream> getNetStream(std::string fileURL, int startRange, int endRange);
  int getTotalSizeInNetStream(const std::string& fileURL);  // 0: nobody says
  static int64_t getTotalSizeInRange(
      const std::string& rangeStr);  // "bytes 0-99/12345" is 12345; -1: it stands nowhere

 private:
  void Fetch(const std::string& fileURL, int file, DownFlagment& flagment, FlagmentManager& flagmentManager);
  std::unique_ptr<HttpStream> Report(const char* text);
  ExceptionListener* const listener;
  const std::atomic<bool>& stopped;
};

struct DownloadTask {
  static constexpr int mostFailures = 16;  // in a row
  std::string fileURL, savePath;
  FlagmentManager& flagmentManager;
  ExceptionListener& exceptionListener;
  void run() const;  // until nothing is left to do
};
