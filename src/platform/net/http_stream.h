// Downloads a file of any size from a web server: Read() returns the bytes as they arrive. It doesn't follow redirects.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>
#include <string>

class HttpStream {
 public:
  // Requests the bytes from start to end, both included. An end before the start means all bytes from the start on, and
  // a negative start means the whole file. Blocks until the server's answer begins.
  //
  // Another thread may set `stopped`. The constructor and Read() then stop waiting within 100 ms, with an error.
  HttpStream(const std::string& url, int64_t start, int64_t end, const std::atomic<bool>& stopped);
  ~HttpStream();

  int status = 0;                         // 0: no answer came
  std::string contentType, contentRange;  // the headers; empty: the server didn't send them
  std::string location;                   // where a redirect leads, as a complete URL; empty: it is none
  int64_t contentLength = -1;             // of this answer; -1: unknown

  // Blocks until so many bytes are there, and returns their number. It is smaller at the end, or if Error() is set.
  std::size_t Read(char* bytes, std::size_t size);
  const std::string& Error() const;  // empty: no error

  // It gives up if it can't connect for so long, or if no data come for so long. Tests shorten the second time.
  static constexpr std::chrono::milliseconds connectTimeout{10'000};
  static inline std::chrono::milliseconds dataTimeout{10'000};

 private:
  struct Transfer;
  const std::unique_ptr<Transfer> transfer;
};
