// One answer of a web server, read as it comes: for files of any size. No redirect is followed.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>
#include <string>

class HttpStream {
 public:
  // Asks for the bytes from start to end, both included; with an end before the start for all that follow. Blocks until
  // the head of the answer has come. Ends within 100 ms once another thread has set stopped.
  HttpStream(const std::string& url, int64_t start, int64_t end, const std::atomic<bool>& stopped);
  ~HttpStream();

  int status = 0;  // 0: no answer came
  std::string contentType, contentRange;
  std::string location;        // where a redirect leads, as a whole address
  int64_t contentLength = -1;  // of the body; -1: the server doesn't tell

  // Waits until all of them are there. Fewer: the body has ended, or broken off.
  std::size_t Read(char* bytes, std::size_t size);
  const std::string& Error() const;  // empty as long as nothing has gone wrong

  static inline std::chrono::milliseconds connectLimit{10'000}, silenceLimit{10'000};  // tests shorten them

 private:
  struct Transfer;
  const std::unique_ptr<Transfer> transfer;
};
