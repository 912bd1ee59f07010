// A small server on this machine, for tests.
#pragma once

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <future>
#include <string>

// Opens a port. type: SOCK_STREAM for TCP, SOCK_DGRAM for UDP. listens: false: the port refuses connections.
struct TestServer {
  explicit TestServer(int type = SOCK_STREAM, bool listens = true) : listener(socket(AF_INET, type, 0)) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(listener, reinterpret_cast<sockaddr*>(&address), size), 0);
    if (type == SOCK_STREAM && listens) listen(listener, 1);
    const timeval timeout{.tv_sec = 180};  // as in wait_for.h: if no client comes, the test fails, and doesn't hang
    setsockopt(listener, SOL_SOCKET, SO_RCVTIMEO, &timeout, sizeof timeout);
    getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
    port = ntohs(address.sin_port);
  }
  ~TestServer() { close(listener); }
  int listener, port;
};

// Takes a connection in another thread, and receives a request that ends with `end`. Then sends the reply, and returns
// the request.
inline std::future<std::string> ServeOnce(const TestServer& server, std::string reply, std::string end) {
  return std::async(std::launch::async, [&server, reply, end] {
    const int client = accept(server.listener, nullptr, nullptr);
    std::string request;
    char bytes[4096];
    while (request.find(end) == std::string::npos) {
      const ssize_t size = recv(client, bytes, sizeof bytes, 0);
      if (size <= 0) break;  // the client has closed the connection
      request.append(bytes, std::size_t(size));
    }
    send(client, reply.data(), reply.size(), MSG_NOSIGNAL);
    close(client);
    return request;
  });
}
