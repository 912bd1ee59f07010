// Downloads a file of any size from a web server: Read() returns the bytes as they arrive. It doesn't follow redirects.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>
#include <string>

class HttpStream {
 public:
  // Requests the bytes from firstByte to lastByte, both included, and blocks until the server's reply begins.
  //  - lastByte below firstByte: all bytes from firstByte on
  //  - firstByte below 0: the whole file
  // Another thread may set `stopped`. The constructor and Read() then stop waiting within 100 ms, with an error.
  HttpStream(const std::string& url, int64_t firstByte, int64_t lastByte, const std::atomic<bool>& stopped);
  ~HttpStream();

  int status = 0;                         // such as 200 or 404; 0: an error came before the first byte of content
  std::string contentType, contentRange;  // the headers; empty: the server didn't send them
  std::string location;                   // the complete URL to which a redirect leads; empty: this isn't a redirect
  int64_t contentLength = -1;             // bytes in this reply; -1: unknown

  // Blocks until `size` bytes have arrived, and returns `size`. Returns less at the end of the file or after an error.
  std::size_t Read(char* bytes, std::size_t size);
  const std::string& Error() const;  // empty: no error

  static constexpr std::chrono::milliseconds connectTimeout{10'000};  // for the connection to the server
  static inline std::chrono::milliseconds dataTimeout{10'000};        // for the next data; tests shorten it

 private:
  struct Transfer;
  const std::unique_ptr<Transfer> transfer;
};
