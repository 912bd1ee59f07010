#include <gtest/gtest.h>
#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <fstream>
#include <limits>
#include <thread>

#include "app/web_server.h"
#include "platform/net/http.h"
#include "platform/net/http_stream.h"
#include "platform/net/network.h"
#include "platform/net/socket.h"
#include "support/test_server.h"
#include "support/wait_for.h"

using namespace std::chrono_literals;

namespace {

int Connect(TcpSocket& socket, int port) {  // the SocketProblem; -1: connected
  std::promise<int> result;
  socket.Connect({"127.0.0.1"}, port, [&](const SocketFailure* f) { result.set_value(f ? int(f->problem) : -1); });
  return result.get_future().get();
}

template <class Action>
SocketFailure FailureOf(Action action) {
  try {
    action();
  } catch (const SocketFailure& failure) { return failure; }
  return {SocketProblem::Other, 0, "no failure"};
}

}  // namespace

TEST(TcpSocket, CarriesBytesAndEndsAWaitingReadAfterItsTimeoutOrWhenClosed) {
  const TestServer peer;
  TcpSocket socket;
  ASSERT_EQ(Connect(socket, peer.port), -1);
  EXPECT_TRUE(socket.IsConnected());
  const int other = accept(peer.listener, nullptr, nullptr);
  char bytes[8];
  socket.Write("hello");
  ASSERT_EQ(recv(other, bytes, 5, MSG_WAITALL), 5);
  send(other, bytes, 5, 0);
  EXPECT_EQ(std::string(bytes, socket.Read(bytes, sizeof bytes)), "hello");

  auto late = std::async(std::launch::async, [&] { return FailureOf([&] { socket.Read(bytes, 8); }).code; });
  std::this_thread::sleep_for(20ms);
  socket.SetReadTimeout(30ms);  // before, it was 90 s
  EXPECT_EQ(late.get(), ETIMEDOUT);

  socket.SetReadTimeout(90s);
  auto ended = std::async(std::launch::async, [&] { return FailureOf([&] { socket.Read(bytes, 8); }).problem; });
  std::this_thread::sleep_for(20ms);
  socket.Close();
  EXPECT_EQ(ended.get(), SocketProblem::AlreadyClosed);
  EXPECT_EQ(FailureOf([&] { socket.Write("x"); }).problem, SocketProblem::AlreadyClosed);
  EXPECT_FALSE(socket.IsConnected());
  close(other);
}

TEST(TcpSocket, TellsWhyItCannotConnect) {
  const TestServer deaf(SOCK_STREAM, false);
  TcpSocket refused, bad;
  EXPECT_EQ(Connect(refused, deaf.port), int(SocketProblem::SocketError));
  EXPECT_EQ(Connect(bad, 65536), int(SocketProblem::BadPort));
}

TEST(UdpSocket, ReceivesAPacketInTimeAndEndsAWaitWhenClosed) {
  const TestServer peer(SOCK_DGRAM);
  UdpSocket socket("127.0.0.1", peer.port);
  std::string packet;
  EXPECT_FALSE(socket.Receive(packet, 5ms));
  socket.Send("ping");
  sockaddr_in from{};
  socklen_t size = sizeof from;
  char bytes[8];
  ASSERT_EQ(recvfrom(peer.listener, bytes, 8, 0, reinterpret_cast<sockaddr*>(&from), &size), 4);
  EXPECT_EQ(socket.LocalEndPoint().address.text, "127.0.0.1");
  EXPECT_EQ(socket.LocalEndPoint().port, ntohs(from.sin_port));
  sendto(peer.listener, bytes, 4, 0, reinterpret_cast<sockaddr*>(&from), size);
  ASSERT_TRUE(socket.Receive(packet, 60s));
  EXPECT_EQ(packet, "ping");
  auto ended = std::async(std::launch::async, [&] { return FailureOf([&] { socket.Receive(packet, 60s); }).problem; });
  std::this_thread::sleep_for(20ms);
  socket.Close();
  EXPECT_EQ(ended.get(), SocketProblem::AlreadyClosed);
  EXPECT_EQ(FailureOf([] { UdpSocket("::1", 80); }).code, 10057);
}

TEST(Network, IsNotThereIfTheDeviceReachesOnlyItself) {
  enum { notTested, none, some } found = notTested;
  std::thread([&] {  // on Linux, a single thread can leave all networks but the loopback
    if (unshare(CLONE_NEWNET) != 0 && unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0) return;
    const int any = socket(AF_INET, SOCK_DGRAM, 0);
    ifreq loopback{.ifr_ifrn = {"lo"}, .ifr_ifru = {.ifru_flags = IFF_UP | IFF_RUNNING}};
    const bool isUp = ioctl(any, SIOCSIFFLAGS, &loopback) == 0;
    close(any);
    if (isUp) found = HasRunningNetwork() ? some : none;
  })
      .join();
  if (found == notTested) GTEST_SKIP() << "not allowed on this machine";
  EXPECT_EQ(found, none);
}

TEST(Network, IsThereIfTheDeviceHasADefaultRoute) {
  std::ifstream routes("/proc/net/route");  // interface, destination, gateway: a line for each
  std::string interface, destination;
  bool hasDefaultRoute = false;
  while (routes >> interface >> destination && !hasDefaultRoute) {
    hasDefaultRoute = destination == "00000000";
    routes.ignore(std::numeric_limits<std::streamsize>::max(), '\n');
  }
  if (!hasDefaultRoute) GTEST_SKIP() << "this machine has none";
  EXPECT_TRUE(HasRunningNetwork());
}

TEST(HttpGet, ReturnsTheBodyAlsoIfTheStatusIsAnError) {
  const TestServer peer;
  auto request = ServeOnce(peer, "HTTP/1.1 403 No\r\nContent-Length: 4\r\n\r\nsorry", "\r\n\r\n");
  const HttpReply answer = HttpGet("http://127.0.0.1:" + std::to_string(peer.port) + "/a?b=c", {"Key: value"}, 60);
  EXPECT_EQ(answer.status, 403);
  EXPECT_EQ(answer.body, "sorr");
  const std::string asked = request.get();
  EXPECT_TRUE(asked.starts_with("GET /a?b=c ")) << asked;
  EXPECT_NE(asked.find("Key: value\r\n"), std::string::npos) << asked;
  EXPECT_FALSE(HttpGet("file:///etc/hostname", {}, 5).error.empty());  // no local files
}

TEST(HttpStream, ReadsRangesAndReportsWhyADownloadBreaksOff) {
  WebServer server;
  const std::string file = "0123456789";
  std::atomic<bool> stopped = false;
  const auto read = [&](const char* path, int64_t start, int64_t end) {
    HttpStream stream(server.Url(path), start, end, stopped);
    char bytes[32];
    return std::to_string(stream.status) + " " + std::string(bytes, stream.Read(bytes, sizeof bytes)) +
           (stream.Error().empty() ? "" : " and breaks off") + stream.location;
  };
  server.Put("/file", {{.bytes = file}});
  server.Put("/breaks", {{.bytes = file, .closesAfterBytes = 4}});
  server.Put("/moved", {{.bytes = "there", .status = 302, .extraHeaders = "Location: file?a=b\r\n"}});
  EXPECT_EQ(read("/file", -1, -1), "200 0123456789");
  EXPECT_EQ(read("/file", 2, 5), "206 2345");
  EXPECT_EQ(read("/file", 7, -1), "206 789");
  EXPECT_EQ(read("/breaks", 1, -1), "206 1234 and breaks off");
  EXPECT_EQ(read("/moved", -1, -1), "302 there" + server.Url("/file?a=b"));
  EXPECT_EQ(read("/none", -1, -1), "404 nothing here");

  server.Put("/trickles", {{.sendsEndlessHeaders = true}});
  const auto patience = std::exchange(HttpStream::dataTimeout, std::chrono::milliseconds(100));
  EXPECT_EQ(read("/trickles", -1, -1), "0  and breaks off");
  HttpStream::dataTimeout = patience;

  server.Put("/silent", {{.neverReplies = true}});
  server.TakeRequests();
  std::thread stops([&] { stopped = WaitFor([&] { return !server.TakeRequests().empty(); }); });
  const HttpStream silent(server.Url("/silent"), -1, -1, stopped);
  EXPECT_EQ(silent.status, 0);
  EXPECT_EQ(silent.Error(), "stopped");  // not "the server says nothing"
  stops.join();
}

TEST(HttpPost, EscapesAFileNameThatWouldAddAHeader) {
  const TestServer peer;
  auto request = ServeOnce(peer, "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok", "--\r\n");
  HttpPost post("http://127.0.0.1:" + std::to_string(peer.port), {{"file", "bytes", "a\"\r\nX: y.zip"}});
  EXPECT_TRUE(WaitFor([&] { return post.Poll(); }));
  EXPECT_EQ(post.Reply().body, "ok") << post.Reply().error;
  const std::string sent = request.get();
  EXPECT_NE(sent.find("\r\n\r\nbytes\r\n"), std::string::npos) << sent;
  EXPECT_EQ(sent.find("\nX: y"), std::string::npos) << sent;
}
