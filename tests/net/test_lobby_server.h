// A lobby server on this machine, without a thread: the test accepts, reads and writes, in whatever portions it likes.
#pragma once

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>
#include <vector>

#include "platform/failure.h"
#include "proto/envelope.h"
#include "proto/messages.h"

// Accepts one client at a time on a loopback port and speaks its framed stream. Poll accepts a
// connection and collects the bytes that have arrived, and Take cuts complete frames from them.
// For the other way, Frame and Framed build the bytes, and Write sends them in the portions that
// the test chooses. The two directions have different heads: 10 bytes from the client, a length of
// 4 bytes to it.
class TestLobbyServer {
 public:
  TestLobbyServer() {
    sockaddr_in own{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof own;
    if (bind(listener, reinterpret_cast<sockaddr*>(&own), size) != 0 || listen(listener, 16) != 0)
      throw Failure("no port");
    // Port 0 let the system choose, so the real number can only be read after binding.
    getsockname(listener, reinterpret_cast<sockaddr*>(&own), &size);
    port = ntohs(own.sin_port);
  }
  ~TestLobbyServer() {
    Drop();
    close(listener);
  }
  TestLobbyServer(const TestLobbyServer&) = delete;

  int port = 0;
  int accepted = 0;  // so far

  // Takes whoever knocks, and what the client has sent.
  void Poll() {
    const int next = accept4(listener, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (next >= 0) {
      // A new client replaces the old one. Its stream starts empty, or half a frame of the old
      // client would stand before its first bytes.
      Drop();
      client = next;
      ++accepted;
      stream.clear();
    }
    char bytes[4096];
    // Ends when nothing more is there and also when the client has closed. Frames received before
    // that can still be taken.
    for (ssize_t n; client >= 0 && (n = recv(client, bytes, sizeof bytes, 0)) > 0;)
      stream.append(bytes, std::size_t(n));
  }
  std::vector<Ref<TCSPackage>> Take() {
    std::vector<Ref<TCSPackage>> packages;
    while (stream.size() >= 10) {
      // The length has its high byte first and includes the head: the bytes 1 and 44 mean 300, of
      // which 290 are the package.
      const std::size_t length = std::size_t(uint8_t(stream[2])) << 8 | uint8_t(stream[3]);
      // The explicit size keeps the zero bytes, at which a plain literal would end.
      if (stream.substr(4, 6) != std::string("qv\1\0\0\0", 6)) throw Failure("no frame");
      // The rest of the frame is still on its way. What is here stays in the stream for a later
      // call.
      if (stream.size() < length) break;
      packages.push_back(Make<TCSPackage>());
      packages.back()->ReadFrom(stream.substr(10, length - 10));
      stream.erase(0, length);
    }
    return packages;
  }

  static std::string Frame(E_MSG_ID id, const TarsStruct& record) { return Frame(id, record.Encoded()); }
  static std::string Frame(E_MSG_ID id, const std::string& record) {
    const auto package = Make<TSCPackage>();
    package->iMsgID = int32_t(id);
    package->eMsgType = 1;
    package->vecMsgBody.assign(record.begin(), record.end());
    return Framed(package->Encoded());
  }
  static std::string Framed(const std::string& envelope) {
    // The length counts its own 4 bytes: an envelope of 300 bytes gets 304, written as 0, 0, 1,
    // 48.
    const std::size_t length = envelope.size() + 4;
    return std::string{char(length >> 24), char(length >> 16), char(length >> 8), char(length)} + envelope;
  }
  void Write(std::string_view bytes) {
    // Without MSG_NOSIGNAL, writing to a closed connection would end the whole test program with a
    // signal. So it becomes a failure, as does a partial write.
    if (send(client, bytes.data(), bytes.size(), MSG_NOSIGNAL) != ssize_t(bytes.size())) throw Failure("not sent");
  }
  void Drop() {
    if (client >= 0) close(client);
    // Marks the client as gone, so that a second Drop does not close a descriptor that may belong
    // to something else by then.
    client = -1;
  }

 private:
  const int listener = ::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  int client = -1;
  std::string stream;
};
