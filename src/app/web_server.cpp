#include "app/web_server.h"

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <utility>

WebServer::WebServer() : listener(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t size = sizeof address;
  bind(listener, reinterpret_cast<sockaddr*>(&address), size);
  listen(listener, 64);
  getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
  port = ntohs(address.sin_port);
  acceptThread = std::thread([this] {
    for (int client; (client = accept(listener, nullptr, nullptr)) >= 0;) {
      const std::lock_guard hold(lock);
      clients.push_back(client);
      threads.emplace_back([this, client] { ServeConnection(client); });
    }
  });
}

WebServer::~WebServer() {
  isStopping = true;
  shutdown(listener, SHUT_RDWR);  // ends the accept() of the other thread
  acceptThread.join();
  for (const int client : clients) shutdown(client, SHUT_RDWR);
  for (std::thread& thread : threads) thread.join();
  for (const int client : clients) close(client);
  close(listener);
}

void WebServer::Put(const std::string& path, std::deque<PreparedReply> answers) {
  const std::lock_guard hold(lock);
  pages[path].clear();
  for (PreparedReply& answer : answers) pages[path].push_back(std::make_shared<PreparedReply>(std::move(answer)));
}

std::vector<std::string> WebServer::TakeRequests() {
  const std::lock_guard hold(lock);
  return std::exchange(requests, {});
}

std::shared_ptr<const WebServer::PreparedReply> WebServer::NextReply(const std::string& path,
                                                                     const std::string& range) {
  const std::lock_guard hold(lock);
  requests.push_back(range.empty() ? path : path + " " + range);
  const auto page = pages.find(path);
  if (page == pages.end() || page->second.empty())
    return std::make_shared<PreparedReply>(PreparedReply{.bytes = "nothing here", .status = 404});
  const auto answer = page->second.front();
  if (page->second.size() > 1) page->second.pop_front();
  return answer;
}

void WebServer::ServeConnection(int client) {
  std::string heard;
  char block[4096];
  for (ssize_t size; (size = recv(client, block, sizeof block, 0)) > 0;) {
    heard.append(block, std::size_t(size));
    const std::size_t end = heard.find("\r\n\r\n");
    if (end == heard.npos) continue;
    SendReply(client, heard.substr(0, end));
    break;
  }
  shutdown(client, SHUT_RDWR);  // the destructor closes the socket. Until then, no other one can get its number
}

void WebServer::SendReply(int client, const std::string& request) {
  const auto wait = [&] {  // for 5 ms. False: the client has hung up, or the server ends
    pollfd hangsUp{client, POLLRDHUP, 0};
    return !isStopping && poll(&hangsUp, 1, 5) == 0;
  };
  const std::size_t path = request.find(' ') + 1, range = request.find("Range: bytes=");
  const std::string asksFor =
      range == request.npos ? "" : request.substr(range + 13, request.find("\r\n", range) - range - 13);
  const auto next = NextReply(request.substr(path, request.find(' ', path) - path), asksFor);
  const PreparedReply& answer = *next;
  while (answer.neverReplies && wait()) {}
  if (answer.neverReplies) return;
  constexpr std::string_view more = "Later: more\r\n", begins = "HTTP/1.1 200 Yes\r\n";
  if (answer.sendsEndlessHeaders) send(client, begins.data(), begins.size(), MSG_NOSIGNAL);
  while (answer.sendsEndlessHeaders && wait()) send(client, more.data(), more.size(), MSG_NOSIGNAL);
  if (answer.sendsEndlessHeaders) return;

  const int64_t total = int64_t(answer.bytes.size());
  int64_t first = 0, last = total - 1;
  int status = answer.status;
  std::string headers = answer.extraHeaders;
  if (answer.supportsRanges && status == 200 && !asksFor.empty()) {
    long long from = 0, to = last;
    std::sscanf(asksFor.c_str(), "%lld-%lld", &from, &to);
    first = from + answer.rangeShift;
    last = std::min<int64_t>(to, last);
    status = first > last ? 416 : 206;
    if (status == 206)
      headers += "Content-Range: bytes " + std::to_string(first) + "-" + std::to_string(last) + "/" +
                 std::to_string(total) + "\r\n";
  }
  if (!answer.type.empty()) headers += "Content-Type: " + answer.type + "\r\n";
  const int64_t length = std::max<int64_t>(last - first + 1, 0);
  const std::string head = "HTTP/1.1 " + std::to_string(status) + " Yes\r\n" + headers + "Connection: close\r\n" +
                           "Content-Length: " + std::to_string(length) + "\r\n\r\n";
  send(client, head.data(), head.size(), MSG_NOSIGNAL);
  while (answer.holdsBody && !bodiesReleased && wait()) {}
  const char* bytes = answer.bytes.data() + first;
  int64_t left = answer.closesAfterBytes < 0 ? length : std::min(length, answer.closesAfterBytes);
  for (ssize_t sent; left > 0 && (sent = send(client, bytes, std::size_t(left), MSG_NOSIGNAL)) > 0;) {
    bytes += sent;
    left -= sent;
  }
}
