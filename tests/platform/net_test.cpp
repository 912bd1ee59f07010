/*
 * Exercises sockets, the check for a running network, short HTTP requests and streamed downloads
 * against small servers on this machine. Failures that arrive by callback or exception become
 * plain SocketFailure values, where code 0 means success, so a test can compare their fields.
 * Tests of a blocked call start it in a second thread and wait until the kernel shows that thread
 * asleep; then they act on the socket. The download tests share one web server and one stop flag,
 * and compare status, bytes and break-off as one value.
 */
#include <gmock/gmock.h>
#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <filesystem>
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
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

// Blocks until the callback has run, so the promise that the lambda refers to is still there when
// it is set. The callback must come exactly once: without it this waits for ever, and a second one
// makes set_value() throw.
SocketFailure Connect(TcpSocket& socket, int port) {  // with the code 0 if the socket is connected
  std::promise<SocketFailure> result;
  socket.Connect({"127.0.0.1"}, port, [&](const SocketFailure* failure) {
    result.set_value(failure ? *failure : SocketFailure(SocketProblem::Other, 0, "no failure"));
  });
  return result.get_future().get();
}

// Catches nothing but SocketFailure. Under StartWaiting(), another exception is kept in the future
// and thrown again by get().
template <class Action>
SocketFailure FailureOf(Action action) {  // the failure that the action throws
  try {
    action();
  } catch (const SocketFailure& failure) { return failure; }
  return {SocketProblem::Other, 0, "no failure"};
}

// Runs an action that waits for something, in another thread. Returns when that thread sleeps, with its future failure.
template <class Action>
std::future<SocketFailure> StartWaiting(Action action) {
  // A promise can't be copied, and the lambda's captures are const while it runs. Through a shared
  // pointer it can be captured and still be set.
  auto threadId = std::make_shared<std::promise<pid_t>>();
  auto id = threadId->get_future();
  // Without launch::async, the action might be put off until get(), and the thread's number would
  // never arrive. The future's destructor waits for the thread, so whatever the action refers to
  // must be declared before the future.
  auto failure = std::async(std::launch::async, [threadId, action] {
    threadId->set_value(gettid());
    return FailureOf(action);
  });
  const std::string file = "/proc/self/task/" + std::to_string(id.get()) + "/stat";
  EXPECT_TRUE(WaitFor([&] {  // the line begins with the thread's number, its name in brackets, and its state
    std::string line;
    // The file is opened anew for each try, to get the current state. If the thread has already
    // ended there is no file, the line stays empty, and that doesn't count as sleeping.
    std::getline(std::ifstream(file), line);
    return line.find(") S ") != line.npos;  // S: sleeps
  }));
  return failure;
}

struct TcpSocketTest : testing::Test {  // begins with a connection to the peer
  TcpSocketTest() {
    // The kernel completes the connection before accept() is called, so one thread can play both
    // sides in turn.
    EXPECT_EQ(Connect(socket, server.port).code, 0);
    peer = accept(server.listener, nullptr, nullptr);
  }
  ~TcpSocketTest() override { close(peer); }
  const TestServer server;
  TcpSocket socket;
  int peer;
  char bytes[8];
};

}  // namespace

// --- sockets

TEST_F(TcpSocketTest, CarriesBytesInBothDirections) {
  EXPECT_TRUE(socket.IsConnected());
  socket.Write("hello");
  // TCP may deliver the text in pieces. MSG_WAITALL waits for all 5 bytes.
  ASSERT_EQ(recv(peer, bytes, 5, MSG_WAITALL), 5);
  EXPECT_EQ(std::string(bytes, 5), "hello");
  send(peer, "yes", 3, 0);
  EXPECT_EQ(std::string(bytes, socket.Read(bytes, sizeof bytes)), "yes");
}

TEST_F(TcpSocketTest, AShorterTimeoutAlsoEndsAReadThatWaitsAlready) {
  auto failure = StartWaiting([&] { socket.Read(bytes, sizeof bytes); });  // for up to 90 s, the default
  socket.SetReadTimeout(30ms);
  // 60 s is less than the default of 90 s. So if the new timeout didn't reach the read that waits
  // already, this would fail instead of passing late.
  ASSERT_EQ(failure.wait_for(60s), std::future_status::ready);
  EXPECT_EQ(failure.get().code, ETIMEDOUT);
}

TEST_F(TcpSocketTest, AReadThatWaitsEndsWhenTheSocketIsClosed) {
  auto failure = StartWaiting([&] { socket.Read(bytes, sizeof bytes); });
  // The other thread sleeps by now, so this ends a read in progress and not one that starts on a
  // closed socket.
  socket.Close();
  EXPECT_EQ(failure.get().problem, SocketProblem::AlreadyClosed);
  EXPECT_EQ(FailureOf([&] { socket.Write("x"); }).problem, SocketProblem::AlreadyClosed);
  EXPECT_FALSE(socket.IsConnected());
}

TEST(TcpSocket, TellsWhyItCannotConnect) {
  constexpr bool listens = false;
  const TestServer refusingServer(SOCK_STREAM, listens);
  TcpSocket first, second;
  const SocketFailure refused = Connect(first, refusingServer.port);
  EXPECT_EQ(refused.problem, SocketProblem::SocketError);
  EXPECT_EQ(refused.code, ECONNREFUSED);
  constexpr int highestPort = 65535;
  // 65536 doesn't fit into the 16 bits of a port, and would become 0 if it were cut. So it has to
  // be refused as a number, before any connection.
  EXPECT_EQ(Connect(second, highestPort + 1).problem, SocketProblem::BadPort);
}

TEST(UdpSocket, SendsAndReceivesPackets) {
  const TestServer peer(SOCK_DGRAM);
  UdpSocket socket("127.0.0.1", peer.port);
  std::string packet;
  EXPECT_FALSE(socket.Receive(packet, 5ms));  // none has come in time

  socket.Send("ping");
  sockaddr_in sender{};
  // Goes in as the room for the address and comes back as its real size, which sendto() needs
  // below.
  socklen_t senderSize = sizeof sender;
  char bytes[8];
  // A packet arrives whole, so the result is its length. The buffer has room for 8 bytes, so
  // surplus ones would show.
  ASSERT_EQ(recvfrom(peer.listener, bytes, 8, 0, reinterpret_cast<sockaddr*>(&sender), &senderSize), 4);
  EXPECT_EQ(std::string(bytes, 4), "ping");
  EXPECT_EQ(socket.LocalEndPoint().address.text, "127.0.0.1");
  EXPECT_EQ(socket.LocalEndPoint().port, ntohs(sender.sin_port));

  sendto(peer.listener, "reply", 5, 0, reinterpret_cast<sockaddr*>(&sender), senderSize);
  ASSERT_TRUE(socket.Receive(packet, 60s));
  EXPECT_EQ(packet, "reply");
}

TEST(UdpSocket, EndsAWaitWhenItIsClosed) {
  const TestServer peer(SOCK_DGRAM);
  UdpSocket socket("127.0.0.1", peer.port);
  std::string packet;
  // If the time ran out, Receive() would return false without throwing, and the problem below
  // would be Other.
  auto failure = StartWaiting([&] { socket.Receive(packet, 60s); });
  socket.Close();
  EXPECT_EQ(failure.get().problem, SocketProblem::AlreadyClosed);
}

// A UdpSocket sends over IPv4 only.
TEST(UdpSocket, CannotReachAHostWithoutAnIPv4Address) {
  EXPECT_EQ(FailureOf([] { UdpSocket("::1", 80); }).code, SocketFailure::noIPv4Address);
}

// --- the network. HasRunningNetwork() is true if the device has any running network beside the one to itself

TEST(Network, IsNotThereIfTheDeviceReachesOnlyItself) {
  std::optional<bool> hasNetwork;  // nothing: it could not be tested
  std::thread([&] {                // on Linux, a single thread can leave all networks but the loopback
    if (unshare(CLONE_NEWNET) != 0 && unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0) return;
    // Must be opened after unshare(): a socket belongs to the network in which it was created, and
    // would otherwise change the machine's own loopback.
    const int anySocket = socket(AF_INET, SOCK_DGRAM, 0);  // ioctl() needs one
    // In a new network even the loopback is down. It is started here so that the test shows that a
    // running loopback doesn't count, and not just that nothing runs.
    ifreq loopback{.ifr_ifrn = {"lo"}, .ifr_ifru = {.ifru_flags = IFF_UP | IFF_RUNNING}};
    const bool isUp = ioctl(anySocket, SIOCSIFFLAGS, &loopback) == 0;
    close(anySocket);
    if (isUp) hasNetwork = HasRunningNetwork();
  })
      .join();
  if (!hasNetwork) GTEST_SKIP() << "not allowed on this machine";
  EXPECT_FALSE(*hasNetwork);
}

TEST(Network, IsThereIfThisMachineHasADefaultRoute) {
  std::ifstream routes("/proc/net/route");  // each line begins with an interface and a destination
  std::string interface, destination;
  bool hasDefaultRoute = false;
  while (routes >> interface >> destination && !hasDefaultRoute) {
    hasDefaultRoute = destination == "00000000";
    routes.ignore(std::numeric_limits<std::streamsize>::max(), '\n');
  }
  // Without an IPv4 default route, either answer could be right, so there is nothing to expect.
  if (!hasDefaultRoute) GTEST_SKIP() << "this machine may have no network";
  EXPECT_TRUE(HasRunningNetwork());
}

// --- short requests

constexpr int timeoutSeconds = 60;

TEST(HttpGet, ReturnsTheBodyAlsoIfTheStatusIsAnError) {
  const TestServer server;
  constexpr const char* endOfRequest = "\r\n\r\n";
  auto request = ServeOnce(server, "HTTP/1.1 403 No\r\nContent-Length: 4\r\n\r\nsorry", endOfRequest);
  const std::string url = "http://127.0.0.1:" + std::to_string(server.port) + "/a?b=c";
  const HttpReply reply = HttpGet(url, {"Key: value"}, timeoutSeconds);
  EXPECT_EQ(reply.status, 403);
  EXPECT_EQ(reply.body, "sorr");  // 4 bytes, as the header says
  const std::string requestText = request.get();
  EXPECT_THAT(requestText, StartsWith("GET /a?b=c "));
  EXPECT_THAT(requestText, HasSubstr("Key: value\r\n"));
}

// Some URLs come from a server, which must not get at the player's files.
TEST(HttpGet, DoesNotReadLocalFiles) {
  const auto file = std::filesystem::temp_directory_path() / ("http_test" + std::to_string(getpid()));
  // The temporary stream is closed at the end of this statement, so the text is in the file before
  // the request. Otherwise an empty body would prove nothing.
  std::ofstream(file) << "secret";
  const HttpReply reply = HttpGet("file://" + file.string(), {}, timeoutSeconds);
  EXPECT_EQ(reply.body, "");
  EXPECT_NE(reply.error, "");
  std::filesystem::remove(file);
}

// A name with a line break could otherwise add a header to the request.
TEST(HttpPost, EscapesTheNameOfAFile) {
  const TestServer server;
  // A form ends with its boundary and these characters. The blank line that ends a GET request
  // would come too early here, before the form's content.
  constexpr const char* endOfForm = "--\r\n";
  auto request = ServeOnce(server, "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok", endOfForm);
  HttpPost post("http://127.0.0.1:" + std::to_string(server.port),
                {{.name = "file", .bytes = "bytes", .fileName = "a\"\r\nX: y.zip"}});
  EXPECT_TRUE(WaitFor([&] { return post.Poll(); }));
  EXPECT_EQ(post.Reply().body, "ok") << post.Reply().error;
  const std::string requestText = request.get();
  // The quote becomes %22, the carriage return %0D and the line feed %0A, so "X: y.zip" stays
  // inside the quoted name instead of starting a line.
  EXPECT_THAT(requestText, HasSubstr("filename=\"a%22%0D%0AX: y.zip\"\r\n"));
  EXPECT_THAT(requestText, HasSubstr("\r\n\r\nbytes\r\n"));
}

// --- downloads

namespace {

struct HttpStreamTest : testing::Test {
  // Byte 0 is a valid place to start or end, so -1 stands for no limit.
  static constexpr int64_t wholeFile = -1, toTheEnd = -1;
  struct Download {
    int status;
    std::string bytes;
    bool breaksOff;
    bool operator==(const Download&) const = default;
  };
  // Reads once into 32 bytes, so the bodies in these tests must be shorter. The error is asked for
  // after the read, because a download may break off while its body is being read.
  Download Get(const char* path, int64_t firstByte = wholeFile, int64_t lastByte = toTheEnd) {
    HttpStream stream(server.Url(path), firstByte, lastByte, stopped);
    char bytes[32];
    const std::size_t size = stream.Read(bytes, sizeof bytes);
    return {stream.status, std::string(bytes, size), !stream.Error().empty()};
  }
  WebServer server;
  std::atomic<bool> stopped = false;
};

// GoogleTest finds this by the type of its argument, so it must stay in the same namespace as the
// fixture.
void PrintTo(const HttpStreamTest::Download& download, std::ostream* out) {
  *out << download.status << " " << download.bytes << (download.breaksOff ? " and breaks off" : "");
}

}  // namespace

TEST_F(HttpStreamTest, DownloadsAFileOrAPartOfIt) {
  server.Put("/file", {{.bytes = "0123456789"}});
  constexpr bool breaksOff = false;
  EXPECT_EQ(Get("/file"), (Download{200, "0123456789", breaksOff}));
  // Both ends are included: 2 to 5 are four bytes.
  EXPECT_EQ(Get("/file", 2, 5), (Download{206, "2345", breaksOff}));  // 206: a part
  EXPECT_EQ(Get("/file", 7, toTheEnd), (Download{206, "789", breaksOff}));
  EXPECT_EQ(Get("/none"), (Download{404, "nothing here", breaksOff}));
}

TEST_F(HttpStreamTest, ReportsADownloadThatBreaksOff) {
  constexpr bool breaksOff = true;
  server.Put("/breaks", {{.bytes = "0123456789", .closesAfterBytes = 4}});
  // The 4 bytes count from the start of the requested part: from byte 1 they are "1234". They are
  // still handed over, along with the error.
  EXPECT_EQ(Get("/breaks", 1, toTheEnd), (Download{206, "1234", breaksOff}));
}

TEST_F(HttpStreamTest, TellsWhereARedirectLeadsAndDoesNotFollowIt) {
  server.Put("/moved", {{.bytes = "there", .status = 302, .extraHeaders = "Location: file?a=b\r\n"}});
  const HttpStream stream(server.Url("/moved"), wholeFile, toTheEnd, stopped);
  EXPECT_EQ(stream.status, 302);
  // The relative "file?a=b" replaces the last part of "/moved", and the result is a complete URL.
  EXPECT_EQ(stream.location, server.Url("/file?a=b"));
}

// Endless headers would block the client for ever. So headers don't count as data for the timeout.
TEST_F(HttpStreamTest, GivesUpIfAServerOnlySendsHeaders) {
  server.Put("/trickles", {{.sendsEndlessHeaders = true}});
  // The timeout is static and so applies to all streams. It is put back below, which an ASSERT in
  // between could prevent.
  const auto usualTimeout = std::exchange(HttpStream::dataTimeout, 100ms);
  constexpr bool breaksOff = true;
  EXPECT_EQ(Get("/trickles"), (Download{0, "", breaksOff}));
  HttpStream::dataTimeout = usualTimeout;
}

TEST_F(HttpStreamTest, CanBeStoppedByAnotherThreadWhileItWaits) {
  server.Put("/silent", {{.neverReplies = true}});
  std::thread stoppingThread([&] {  // stops the download as soon as the server has the request
    stopped = WaitFor([&] { return !server.TakeRequests().empty(); });
  });
  // The constructor itself waits for the reply, so the stopping thread has to be started before
  // it.
  const HttpStream silent(server.Url("/silent"), wholeFile, toTheEnd, stopped);
  EXPECT_EQ(silent.status, 0);
  EXPECT_EQ(silent.Error(), "stopped");  // and not the text for a timeout
  stoppingThread.join();
}

// --- HTTPS

TEST_F(HttpStreamTest, HttpsRequestsFailAtOnceIfTheRootCertificatesAreMissing) {
  const std::string url = "https" + server.Url("/file").substr(std::string("http").size());
  // A global setting for all three kinds of request. It must stay until each has failed, so the
  // errors are copied before it is cleared.
  rootCertificates = "/missing.pem";
  HttpPost post(url, {});
  EXPECT_TRUE(WaitFor([&] { return post.Poll(); }));
  const std::string errors[] = {HttpGet(url, {}, timeoutSeconds).error, post.Reply().error,
                                HttpStream(url, wholeFile, toTheEnd, stopped).Error()};
  rootCertificates.clear();
  EXPECT_THAT(errors, testing::Each(HasSubstr("CA cert")));
}
