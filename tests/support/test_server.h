// A small server on this machine, for tests.
#pragma once

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <future>
#include <string>

// Opens a port. listens false: connections to it are refused.
struct TestServer {
  explicit TestServer(int type = SOCK_STREAM, bool listens = true) : listener(socket(AF_INET, type, 0)) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(listener, reinterpret_cast<sockaddr*>(&address), size), 0);
    if (type == SOCK_STREAM && listens) listen(listener, 1);
    getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
    port = ntohs(address.sin_port);
  }
  ~TestServer() { close(listener); }
  int listener, port;
};

// Takes a connection, reads until `until` was received, sends the answer, and returns the request.
inline std::future<std::string> ServeOnce(const TestServer& peer, std::string answer, std::string until) {
  return std::async(std::launch::async, [&peer, answer, until] {
    const int client = accept(peer.listener, nullptr, nullptr);
    std::string request;
    char block[4096];
    for (ssize_t n; request.find(until) == std::string::npos && (n = recv(client, block, sizeof block, 0)) > 0;) {
      request.append(block, std::size_t(n));
    }
    send(client, answer.data(), answer.size(), MSG_NOSIGNAL);
    close(client);
    return request;
  });
}
