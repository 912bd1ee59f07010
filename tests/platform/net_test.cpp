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

std::optional<SocketProblem> Connect(TcpSocket& socket, int port) {  // nothing: the socket is connected
  std::promise<std::optional<SocketProblem>> problem;
  socket.Connect({"127.0.0.1"}, port, [&](const SocketFailure* failure) {
    problem.set_value(failure ? std::optional(failure->problem) : std::nullopt);
  });
  return problem.get_future().get();
}

template <class Action>
SocketFailure FailureOf(Action action) {  // the failure that the action throws
  try {
    action();
  } catch (const SocketFailure& failure) { return failure; }
  return {SocketProblem::Other, 0, "no failure"};
}

}  // namespace

TEST(TcpSocket, CarriesBytesAndEndsAWaitingReadAfterItsTimeoutOrWhenClosed) {
  const TestServer peer;
  TcpSocket socket;
  ASSERT_EQ(Connect(socket, peer.port), std::nullopt);
  EXPECT_TRUE(socket.IsConnected());
  const int peerSocket = accept(peer.listener, nullptr, nullptr);

  // The peer sends back what it receives.
  char bytes[8];
  socket.Write("hello");
  ASSERT_EQ(recv(peerSocket, bytes, 5, MSG_WAITALL), 5);
  send(peerSocket, bytes, 5, 0);
  EXPECT_EQ(std::string(bytes, socket.Read(bytes, sizeof bytes)), "hello");

  // Then it is silent. A shorter timeout also ends a Read() that waits already.
  const auto readAndFail = [&] { return FailureOf([&] { socket.Read(bytes, sizeof bytes); }); };
  auto timedOut = std::async(std::launch::async, readAndFail);
  std::this_thread::sleep_for(20ms);  // so that Read() waits already
  socket.SetReadTimeout(30ms);        // was 90 s
  EXPECT_EQ(timedOut.get().code, ETIMEDOUT);

  socket.SetReadTimeout(90s);
  auto closed = std::async(std::launch::async, readAndFail);
  std::this_thread::sleep_for(20ms);
  socket.Close();
  EXPECT_EQ(closed.get().problem, SocketProblem::AlreadyClosed);
  EXPECT_EQ(FailureOf([&] { socket.Write("x"); }).problem, SocketProblem::AlreadyClosed);
  EXPECT_FALSE(socket.IsConnected());
  close(peerSocket);
}

TEST(TcpSocket, TellsWhyItCannotConnect) {
  constexpr bool listens = false;
  const TestServer refusingServer(SOCK_STREAM, listens);
  TcpSocket first, second;
  EXPECT_EQ(Connect(first, refusingServer.port), SocketProblem::SocketError);
  EXPECT_EQ(Connect(second, 65536), SocketProblem::BadPort);
}

TEST(UdpSocket, ReceivesAPacketInTimeAndEndsAWaitWhenClosed) {
  const TestServer peer(SOCK_DGRAM);
  UdpSocket socket("127.0.0.1", peer.port);
  std::string packet;
  EXPECT_FALSE(socket.Receive(packet, 5ms));

  // The peer sends back the packet that it receives.
  socket.Send("ping");
  sockaddr_in sender{};
  socklen_t senderSize = sizeof sender;
  char bytes[8];
  ASSERT_EQ(recvfrom(peer.listener, bytes, 8, 0, reinterpret_cast<sockaddr*>(&sender), &senderSize), 4);
  EXPECT_EQ(socket.LocalEndPoint().address.text, "127.0.0.1");
  EXPECT_EQ(socket.LocalEndPoint().port, ntohs(sender.sin_port));
  sendto(peer.listener, bytes, 4, 0, reinterpret_cast<sockaddr*>(&sender), senderSize);
  ASSERT_TRUE(socket.Receive(packet, 60s));
  EXPECT_EQ(packet, "ping");

  auto closed = std::async(std::launch::async, [&] { return FailureOf([&] { socket.Receive(packet, 60s); }).problem; });
  std::this_thread::sleep_for(20ms);  // so that Receive() waits already
  socket.Close();
  EXPECT_EQ(closed.get(), SocketProblem::AlreadyClosed);
}

TEST(UdpSocket, CannotReachAHostWithoutAnIPv4Address) {
  EXPECT_EQ(FailureOf([] { UdpSocket("::1", 80); }).code, SocketFailure::noIPv4Address);
}

TEST(Network, IsNotThereIfTheDeviceReachesOnlyItself) {
  std::optional<bool> hasNetwork;  // nothing: it could not be tested
  std::thread([&] {                // on Linux, a single thread can leave all networks but the loopback
    if (unshare(CLONE_NEWNET) != 0 && unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0) return;
    const int anySocket = socket(AF_INET, SOCK_DGRAM, 0);  // ioctl() needs one
    ifreq loopback{.ifr_ifrn = {"lo"}, .ifr_ifru = {.ifru_flags = IFF_UP | IFF_RUNNING}};
    const bool isUp = ioctl(anySocket, SIOCSIFFLAGS, &loopback) == 0;
    close(anySocket);
    if (isUp) hasNetwork = HasRunningNetwork();
  })
      .join();
  if (!hasNetwork) GTEST_SKIP() << "not allowed on this machine";
  EXPECT_FALSE(*hasNetwork);
}

TEST(Network, IsThereIfTheDeviceHasADefaultRoute) {
  std::ifstream routes("/proc/net/route");  // each line begins with an interface and a destination
  std::string interface, destination;
  bool hasDefaultRoute = false;
  while (routes >> interface >> destination && !hasDefaultRoute) {
    hasDefaultRoute = destination == "00000000";
    routes.ignore(std::numeric_limits<std::streamsize>::max(), '\n');
  }
  if (!hasDefaultRoute) GTEST_SKIP() << "this machine has no default route";
  EXPECT_TRUE(HasRunningNetwork());
}

TEST(HttpGet, ReturnsTheBodyAlsoIfTheStatusIsAnError) {
  const TestServer server;
  constexpr const char* endOfRequest = "\r\n\r\n";
  auto request = ServeOnce(server, "HTTP/1.1 403 No\r\nContent-Length: 4\r\n\r\nsorry", endOfRequest);
  const HttpReply reply = HttpGet("http://127.0.0.1:" + std::to_string(server.port) + "/a?b=c", {"Key: value"}, 60);
  EXPECT_EQ(reply.status, 403);
  EXPECT_EQ(reply.body, "sorr");  // 4 bytes, as the header says
  const std::string requestText = request.get();
  EXPECT_TRUE(requestText.starts_with("GET /a?b=c ")) << requestText;
  EXPECT_NE(requestText.find("Key: value\r\n"), std::string::npos) << requestText;
}

TEST(HttpGet, DoesNotReadLocalFiles) { EXPECT_FALSE(HttpGet("file:///etc/hostname", {}, 5).error.empty()); }

TEST(HttpStream, ReadsRangesAndReportsWhyADownloadBreaksOff) {
  WebServer server;
  const std::string file = "0123456789";
  std::atomic<bool> stopped = false;
  constexpr int64_t wholeFile = -1, toTheEnd = -1;
  // Returns the status and the bytes, and then whether the download breaks off, or where a redirect leads.
  const auto download = [&](const char* path, int64_t firstByte, int64_t lastByte) {
    HttpStream stream(server.Url(path), firstByte, lastByte, stopped);
    char bytes[32];
    return std::to_string(stream.status) + " " + std::string(bytes, stream.Read(bytes, sizeof bytes)) +
           (stream.Error().empty() ? "" : " and breaks off") + stream.location;
  };
  server.Put("/file", {{.bytes = file}});
  server.Put("/breaks", {{.bytes = file, .closesAfterBytes = 4}});
  server.Put("/moved", {{.bytes = "there", .status = 302, .extraHeaders = "Location: file?a=b\r\n"}});
  EXPECT_EQ(download("/file", wholeFile, toTheEnd), "200 0123456789");
  EXPECT_EQ(download("/file", 2, 5), "206 2345");
  EXPECT_EQ(download("/file", 7, toTheEnd), "206 789");
  EXPECT_EQ(download("/breaks", 1, toTheEnd), "206 1234 and breaks off");
  EXPECT_EQ(download("/moved", wholeFile, toTheEnd), "302 there" + server.Url("/file?a=b"));
  EXPECT_EQ(download("/none", wholeFile, toTheEnd), "404 nothing here");

  // A server that sends headers for ever runs into the timeout.
  server.Put("/trickles", {{.sendsEndlessHeaders = true}});
  const auto usualTimeout = std::exchange(HttpStream::dataTimeout, std::chrono::milliseconds(100));
  EXPECT_EQ(download("/trickles", wholeFile, toTheEnd), "0  and breaks off");
  HttpStream::dataTimeout = usualTimeout;

  // Another thread stops the download as soon as the server has the request.
  server.Put("/silent", {{.neverReplies = true}});
  server.TakeRequests();
  std::thread stoppingThread([&] { stopped = WaitFor([&] { return !server.TakeRequests().empty(); }); });
  const HttpStream silent(server.Url("/silent"), wholeFile, toTheEnd, stopped);
  EXPECT_EQ(silent.status, 0);
  EXPECT_EQ(silent.Error(), "stopped");  // and not the text for a timeout
  stoppingThread.join();
}

TEST(HttpPost, EscapesAFileNameThatWouldAddAHeader) {
  const TestServer server;
  constexpr const char* endOfForm = "--\r\n";
  auto request = ServeOnce(server, "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok", endOfForm);
  HttpPost post("http://127.0.0.1:" + std::to_string(server.port),
                {{.name = "file", .bytes = "bytes", .fileName = "a\"\r\nX: y.zip"}});
  EXPECT_TRUE(WaitFor([&] { return post.Poll(); }));
  EXPECT_EQ(post.Reply().body, "ok") << post.Reply().error;
  const std::string requestText = request.get();
  EXPECT_NE(requestText.find("\r\n\r\nbytes\r\n"), std::string::npos) << requestText;
  EXPECT_EQ(requestText.find("\nX: y"), std::string::npos) << requestText;
}
