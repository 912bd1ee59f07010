/*
 * Answers HTTP requests on the loopback address with replies prepared by path, cut to the
 * requested range or spoiled as the reply demands. One thread accepts connections and starts
 * another for each, which reads a single request, takes the next reply, sends it and closes the
 * socket. The lock guards the pages, the request log, the sockets and the thread list, but isn't
 * held while a reply is sent.
 */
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
  // The port in `address` is still 0, so the system picks a free one, which getsockname() reads
  // back for Url().
  bind(listener, reinterpret_cast<sockaddr*>(&address), size);
  listen(listener, 64);
  getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
  port = ntohs(address.sin_port);
  acceptThread = std::thread([this] {
    for (int client; (client = accept(listener, nullptr, nullptr)) >= 0;) {
      const std::lock_guard guard(lock);
      clients.push_back(client);
      threads.emplace_back([this, client] { ServeConnection(client); });
    }
  });
}

WebServer::~WebServer() {
  isStopping = true;
  shutdown(listener, SHUT_RDWR);  // ends the accept() of the other thread
  acceptThread.join();
  {
    const std::lock_guard guard(lock);
    for (const int client : clients) shutdown(client, SHUT_RDWR);  // ends what its thread waits for
  }
  // Joined without the lock, because each thread takes it at the end of ServeConnection() and
  // would otherwise wait forever. The list can't grow any more, as the accepting thread has ended.
  for (std::thread& thread : threads) thread.join();
  close(listener);
}

void WebServer::Put(const std::string& path, std::deque<PreparedReply> replies) {
  const std::lock_guard guard(lock);
  pages[path].clear();
  for (PreparedReply& reply : replies) pages[path].push_back(std::make_shared<PreparedReply>(std::move(reply)));
}

std::vector<std::string> WebServer::TakeRequests() {
  const std::lock_guard guard(lock);
  return std::exchange(requests, {});
}

std::shared_ptr<const WebServer::PreparedReply> WebServer::NextReply(const std::string& path,
                                                                     const std::string& range) {
  const std::lock_guard guard(lock);
  requests.push_back(range.empty() ? path : path + " " + range);
  const auto page = pages.find(path);
  if (page == pages.end() || page->second.empty())
    return std::make_shared<PreparedReply>(PreparedReply{.bytes = "nothing here", .status = 404});
  // Shared ownership keeps the reply alive while it is being sent, even if Put() replaces the list
  // meanwhile. With replies A and B, three requests get A, B, B.
  const auto reply = page->second.front();
  if (page->second.size() > 1) page->second.pop_front();  // the last one is used again and again
  return reply;
}

void WebServer::ServeConnection(int client) {
  constexpr const char* endOfHeaders = "\r\n\r\n";
  std::string received;
  char block[4096];
  for (ssize_t size; (size = recv(client, block, sizeof block, 0)) > 0;) {
    received.append(block, std::size_t(size));
    // Searches all that has arrived, because the blank line may be split between two blocks.
    const std::size_t end = received.find(endOfHeaders);
    if (end == received.npos) continue;
    SendReply(client, received.substr(0, end));
    break;
  }
  const std::lock_guard guard(lock);  // the next connection may get the same number
  std::erase(clients, client);
  close(client);
}

bool WebServer::Wait(int client) const {
  constexpr int milliseconds = 5;
  pollfd hangup{client, POLLRDHUP, 0};
  // poll() returns 0 when the 5 ms pass without a hang-up, the only result that lets the caller go
  // on waiting.
  return !isStopping && poll(&hangup, 1, milliseconds) == 0;
}

void WebServer::SendReply(int client, const std::string& request) {
  // The request begins with a line such as "GET /new.zip HTTP/1.1". Another line may be "Range: bytes=0-99".
  const std::size_t pathStart = request.find(' ') + 1, pathEnd = request.find(' ', pathStart);
  constexpr std::string_view rangeHeader = "Range: bytes=";
  std::string range;
  if (const std::size_t header = request.find(rangeHeader); header != request.npos) {
    const std::size_t start = header + rangeHeader.size();
    // A Range line at the very end has no line break, as ServeConnection() cut it off. The count
    // is then huge, and substr() stops at the end of the request.
    range = request.substr(start, request.find("\r\n", start) - start);
  }
  const auto reply = NextReply(request.substr(pathStart, pathEnd - pathStart), range);

  if (reply->neverReplies) {
    while (Wait(client)) {}
    return;
  }
  if (reply->sendsEndlessHeaders) {
    constexpr std::string_view statusLine = "HTTP/1.1 200 Yes\r\n", header = "Later: more\r\n";
    send(client, statusLine.data(), statusLine.size(), MSG_NOSIGNAL);
    while (Wait(client)) send(client, header.data(), header.size(), MSG_NOSIGNAL);
    return;
  }

  // The part of the file that was requested.
  const int64_t fileSize = int64_t(reply->bytes.size());
  int64_t first = 0, last = fileSize - 1;
  int status = reply->status;
  std::string headers = reply->extraHeaders;
  if (reply->supportsRanges && status == 200 && !range.empty()) {
    long long requestedFirst = 0, requestedLast = last;
    // For "90-" only the first number is read, and the end stays at the last byte: a file of 100
    // bytes gives 90 to 99, a body of 10. For "100-" first is 100 and last 99, which makes 416.
    std::sscanf(range.c_str(), "%lld-%lld", &requestedFirst, &requestedLast);
    first = requestedFirst + reply->rangeShift;
    last = std::min<int64_t>(requestedLast, last);
    status = first > last ? 416 : 206;  // "range not satisfiable", "partial content"
    if (status == 206)
      headers += "Content-Range: bytes " + std::to_string(first) + "-" + std::to_string(last) + "/" +
                 std::to_string(fileSize) + "\r\n";
  }
  if (!reply->type.empty()) headers += "Content-Type: " + reply->type + "\r\n";
  const int64_t bodySize = std::max<int64_t>(last - first + 1, 0);
  // Announces the whole body even when closesAfterBytes cuts it short, so 1000 bytes may be
  // promised and 100 sent.
  const std::string head = "HTTP/1.1 " + std::to_string(status) + " Yes\r\n" + headers + "Connection: close\r\n" +
                           "Content-Length: " + std::to_string(bodySize) + "\r\n\r\n";
  send(client, head.data(), head.size(), MSG_NOSIGNAL);
  while (reply->holdsBody && !bodiesReleased && Wait(client)) {}

  const char* bytes = reply->bytes.data() + first;
  int64_t left = reply->closesAfterBytes < 0 ? bodySize : std::min(bodySize, reply->closesAfterBytes);
  // send() may take less than it is offered. With MSG_NOSIGNAL a client that has hung up causes an
  // error, which ends the loop, and not a SIGPIPE, which would end the process.
  for (ssize_t sent; left > 0 && (sent = send(client, bytes, std::size_t(left), MSG_NOSIGNAL)) > 0;) {
    bytes += sent;
    left -= sent;
  }
}
