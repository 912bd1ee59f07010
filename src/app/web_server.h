// A web server on this machine, beside the lobby server. It does what is written down for it:
//   WebServer server;
//   server.Put("/new.zip", {{.bytes = archive, .breaksAfter = 100}, {.bytes = archive}});
// Each request takes the first answer of its page, and the last one stays.
#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

class WebServer {
 public:
  struct Answer {
    std::string bytes;                              // of the whole file
    int status = 200;                               // 206 for a range of it
    std::string type = "application/octet-stream";  // empty: it tells none
    std::string headers;                            // further lines, each with its end
    bool ranges = true;                             // false: whatever was asked for, it sends the whole
    int64_t breaksAfter = -1;                       // bytes of the body; then it hangs up
    bool silent = false;                            // hears, and never answers
    bool trickles = false;                          // its head has no end
    int shift = 0;                                  // what it sends for a range begins so much later
    bool waits = false;                             // sends no byte of the body before Go()
  };

  WebServer();
  ~WebServer();
  WebServer(const WebServer&) = delete;
  std::string Url(const std::string& path) const { return "http://127.0.0.1:" + std::to_string(port) + path; }
  void Put(const std::string& path, std::deque<Answer> answers);
  void Go() { going = true; }
  std::vector<std::string> Take();  // what was asked for since, as in "/new.zip 0-99"

 private:
  void Serve(int client);
  void Reply(int client, const std::string& request);
  std::shared_ptr<const Answer> Next(const std::string& path, const std::string& range);

  int listener, port = 0;
  std::atomic<bool> ends = false, going = false;
  std::mutex lock;
  std::map<std::string, std::deque<std::shared_ptr<const Answer>>> pages;
  std::vector<std::string> asked;
  std::vector<int> clients;
  std::vector<std::thread> threads;
  std::thread door;
};
