// A web server on this machine, for the files that the client downloads. It sends prepared replies, also faulty ones:
//   WebServer server;
//   server.Put("/new.zip", {{.bytes = archive, .closesAfterBytes = 100}, {.bytes = archive}});
// Each request for a path gets the next reply of its list. The last reply is used again and again.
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
  struct PreparedReply {
    std::string bytes;                              // the whole file
    int status = 200;                               // 200: becomes 206 or 416 if the request names a range
    std::string type = "application/octet-stream";  // Content-Type; empty: not sent
    std::string extraHeaders;                       // further lines, each with "\r\n"
    bool supportsRanges = true;                     // false: sends the whole file, even if a range was requested
    int64_t closesAfterBytes = -1;                  // closes the connection after so many bytes of the body; -1: never
    bool neverReplies = false;
    bool sendsEndlessHeaders = false;
    int rangeShift = 0;      // bytes: a requested range begins so much later than it should
    bool holdsBody = false;  // sends the head at once, and the body after ReleaseBodies()
  };

  WebServer();
  ~WebServer();
  WebServer(const WebServer&) = delete;
  std::string Url(const std::string& path) const { return "http://127.0.0.1:" + std::to_string(port) + path; }
  void Put(const std::string& path, std::deque<PreparedReply> replies);
  void ReleaseBodies() { bodiesReleased = true; }  // see PreparedReply::holdsBody
  std::vector<std::string> TakeRequests();         // the requests since the last call, such as "/new.zip 0-99"

 private:
  void ServeConnection(int client);  // on the thread of its connection
  void SendReply(int client, const std::string& request);
  bool Wait(int client) const;  // for 5 ms. False: the client has hung up, or this server ends
  // range: such as "0-99"; empty: the whole file.
  std::shared_ptr<const PreparedReply> NextReply(const std::string& path, const std::string& range);

  int listener, port = 0;
  std::atomic<bool> isStopping = false, bodiesReleased = false;
  std::mutex lock;  // of the members from here to `threads`
  std::map<std::string, std::deque<std::shared_ptr<const PreparedReply>>> pages;
  std::vector<std::string> requests;
  std::vector<int> clients;  // sockets of the open connections
  std::vector<std::thread> threads;
  std::thread acceptThread;
};
