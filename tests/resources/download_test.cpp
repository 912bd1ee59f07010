#include <gmock/gmock.h>

#include <cstring>
#include <filesystem>
#include <fstream>

#include "app/web_server.h"
#include "core/config/frame_config.h"
#include "core/files/file_util.h"
#include "core/log/diagnostic.h"
#include "platform/formats/digest.h"
#include "platform/local_random.h"
#include "resources/download/http_download_service.h"
#include "support/lobby_test.h"
#include "support/wait_for.h"

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// What the player reads after a failure. Most of these texts ask him to try again.
constexpr const char *badRequest = "网络请求异常，请重试！", *badServer = "发现服务器错误，请重试！",
                     *unknownError = "网络未知异常，请重试！", *tooManyErrors = "网络多次异常，请重试！",
                     *badReply = "网络响应异常，请重试！", *freeTwoMegabytes = "存储空间不足,请清理2M以上，然后重试！";

// Downloads a file from a web server on this machine. The callbacks come in frames of the client, so the tests run
// frames while they wait.
//
// The client divides the file into fragments, which it requests separately. It stores the bytes that have come in
// "file.ctmp", and a table of the fragments in "file.ccfg".
class DownloadTest : public LobbyTest {
 protected:
  DownloadTest() {
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    for (char& byte : file) byte = char(LocalRandom::Next());
    order.fileURL = web.Url("/file");
  }
  ~DownloadTest() override { Native::GetAvailableSize = FreeDiskSpace; }

  // Downloads the file. Returns "done", or the text of the failure.
  std::string Download() {
    StartDownload();
    EXPECT_TRUE(WaitForResults(1));
    for (int i = 0; i < 3; ++i) SleepAndRunFrame();  // a second result would come by now
    EXPECT_EQ(results.size(), 1u);
    return TakeResult();
  }
  bool WaitForResults(std::size_t count) {
    return WaitFor([&] { return results.size() >= count; }, [this] { SleepAndRunFrame(); });
  }
  std::string TakeResult() { return results.empty() ? "no result" : std::exchange(results, {}).front(); }
  void StartDownload() {
    service = Make<HttpDownloadService>();
    service->startDownloadService(
        order,
        {.notifyDownloadStart = [this](int downloaded, int, const std::string&) { startedWithBytes = downloaded; },
         .notifyDownloadProgress = [this](int downloaded, int, int) { reportedBytes = downloaded; },
         .notifyDownloadEnd = [this](int, int, const std::string&) { results.push_back("done"); },
         .notifyDownloadFailed = [this](const std::string& why) { results.push_back(why); }});
  }
  void WaitForRequest() {
    EXPECT_TRUE(WaitFor([this] { return !web.TakeRequests().empty(); }, [this] { SleepAndRunFrame(); }));
  }
  void SleepAndRunFrame() {
    SleepBriefly();
    RunFrame(0.05);
  }
  // Leaves the files of an incomplete download, as if the client had been killed after 300 000 bytes. From then on, all
  // downloads have a single thread.
  void LeaveHalfDownload() {
    web.Put("/file", {{.bytes = file, .closesAfterBytes = 300'000}, {.neverReplies = true}});
    // With a known size, the client doesn't send a request for the size first, which would take the first reply.
    const int orderedSize = std::exchange(order.totalSize, int(file.size()));
    order.max_thread_count = 1;
    reportedBytes = 0;
    StartDownload();
    EXPECT_TRUE(WaitFor([this] { return reportedBytes >= 300'000; }, [this] { SleepAndRunFrame(); }));
    RunSeconds(order.freCallback + 0.1);  // the table is stored with each report, once a second
    // The destructor may still write to the files. A client that is killed can't, so they get back what they had.
    const std::string stateFiles[] = {target + ".ccfg", target + ".ctmp"};
    for (const auto& path : stateFiles) std::filesystem::copy_file(path, path + ".copy");
    service = nullptr;
    for (const auto& path : stateFiles) std::filesystem::rename(path + ".copy", path);
    order.totalSize = orderedSize;
    web.TakeRequests();
    web.Put("/file", {{.bytes = file}});
  }
  void PatchTable(std::streamoff offset, int number) {  // changes a number in the stored table of fragments
    std::fstream table(target + ".ccfg", std::ios::in | std::ios::out | std::ios::binary);
    table.seekp(offset);
    table.write(reinterpret_cast<const char*>(&number), 4);
  }
  std::string ReadTarget() const { return FileUtils::getDataFromFile(target).value_or("none"); }
  bool HasTemporaryFiles() const { return FileUtils::Exists(target + ".ccfg") || FileUtils::Exists(target + ".ctmp"); }

  WebServer web;
  std::string file = std::string(1'300'000, '\0');  // three fragments
  const std::string folder = Folders::persistent + "/download", target = folder + "/file";
  DownloadRequest order{.destPath = target};
  Ref<HttpDownloadService> service;
  std::vector<std::string> results;
  int startedWithBytes = -1, reportedBytes = 0;
};

}  // namespace

// The server gives the prepared replies one after the other, and repeats the last one for ever. If a fragment breaks
// off or doesn't come, the client requests it again, up to a limit. Other failures end the download at once.
TEST_F(DownloadTest, EndsWithTheCompleteFileOrOneFailure) {
  using Replies = std::deque<WebServer::PreparedReply>;
  const std::string circle = "Location: /file\r\n", elsewhere = "Location: /other\r\n";
  const struct {
    const char* name;
    Replies replies;
    const char* result;
  } cases[] = {
      {"ranges", {{.bytes = file}}, "done"},
      {"no ranges", {{.bytes = file, .supportsRanges = false}}, "done"},
      {"breaks off each time", {{.bytes = file, .closesAfterBytes = 200'000}}, "done"},
      {"no ranges, and breaks off once",
       {{.bytes = file, .supportsRanges = false, .closesAfterBytes = 9}, {.bytes = file}},
       "done"},
      {"silent at first", {{.neverReplies = true}, {.bytes = file}}, "done"},
      {"plain text", {{.bytes = file, .type = "text/plain"}}, "done"},
      {"lies elsewhere", {{.status = 302, .extraHeaders = elsewhere}}, "done"},
      {"has moved for good", {{.status = 308, .extraHeaders = elsewhere}}, "done"},
      {"another range", {{.bytes = file, .rangeShift = 7}}, tooManyErrors},
      {"never a word", {{.neverReplies = true}}, tooManyErrors},
      {"missing", {{.status = 404}}, badRequest},
      {"broken", {{.status = 500}}, badServer},
      {"in a circle", {{.status = 302, .extraHeaders = circle}}, unknownError},
      {"leads nowhere", {{.status = 302}}, unknownError},
      {"not modified", {{.status = 304, .extraHeaders = elsewhere}}, unknownError},
      {"opens a file of ours", {{.status = 302, .extraHeaders = "Location: file:///etc/hostname\r\n"}}, tooManyErrors},
      {"a login page",
       {{.bytes = file, .type = "text/html; charset=utf-8"}},
       "网络异常，可能是弹出了页面需要您登录认证，建议您打开浏览器检查状态。"},
      {"too short", {{.bytes = file.substr(1)}}, badReply},
      {"other bytes", {{.bytes = std::string(file.size(), 'x')}}, badReply},
  };
  web.Put("/other", {{.bytes = file}});
  order.verifyCRC = Crc32(file);
  order.totalSize = int(file.size());
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    FileUtils::SaveFile(target, "the old one");
    web.Put("/file", one.replies);
    const auto usualTimeout = HttpStream::dataTimeout;
    if (one.replies.front().neverReplies) HttpStream::dataTimeout = std::chrono::milliseconds(100);
    const std::string result = Download();
    HttpStream::dataTimeout = usualTimeout;
    EXPECT_EQ(result, one.result);
    EXPECT_TRUE(ReadTarget() == (result == "done" ? file : "the old one"));
    web.Put("/file", {{.bytes = file}});  // the next download succeeds, whatever files the first one has left
    EXPECT_EQ(Download(), "done");
    EXPECT_TRUE(ReadTarget() == file);
    EXPECT_FALSE(HasTemporaryFiles());
  }
}

TEST_F(DownloadTest, AcceptsAddressesWithBlanks) {
  order.fileURL = web.Url("/new tables.zip ");
  web.Put("/new%20tables.zip", {{.status = 302, .extraHeaders = "Location: /the other file\r\n"}});
  web.Put("/the%20other%20file", {{.bytes = file}});
  EXPECT_EQ(Download(), "done");
  EXPECT_TRUE(ReadTarget() == file);
}

TEST_F(DownloadTest, LogsFailuresWithoutTheSecretsInTheAddress) {
  const std::string path = "/file?signature=secret";
  web.Put(path, {{.bytes = file, .closesAfterBytes = 9}, {.status = 404}});
  order.fileURL = web.Url(path).replace(0, std::strlen("http://"), "http://user:secret@");
  order.totalSize = int(file.size());
  order.max_thread_count = 1;
  Diagnostic::SetLogPath(folder + "/log/");
  EXPECT_EQ(Download(), badRequest);
  Diagnostic::Shutdown();
  const std::string log = FileUtils::getDataFromFile(Diagnostic::CurrentFilePath()).value_or("");
  EXPECT_THAT(log, AllOf(HasSubstr("url=" + web.Url("/file") + " Exception"),
                         HasSubstr(web.Url("/file") + ": status 404"), Not(HasSubstr("secret"))));
}

TEST_F(DownloadTest, GoesOnWhereAnEarlierDownloadStopped) {
  LeaveHalfDownload();
  EXPECT_EQ(Download(), "done");
  EXPECT_EQ(startedWithBytes, 300'000);
  // The first of the three fragments has 524,288 bytes, and is requested without the bytes that have arrived.
  EXPECT_THAT(web.TakeRequests(), AllOf(Contains("/file 300000-524287"), Contains("/file 1048576-1299999"),
                                        Not(Contains("/file 0-524287"))));
  EXPECT_TRUE(ReadTarget() == file);
}

TEST_F(DownloadTest, StartsAnewWhenTheStoredFilesAreDamagedOrOutdated) {
  // Offsets in the table of the number of fragments, and of three numbers of the first fragment.
  constexpr std::streamoff count = 8, size = 16, start = 20, downloaded = 28;
  const struct {
    const char* name;
    std::function<void()> damage;
  } cases[] = {
      {"a table without fragments", [&] { PatchTable(count, 0); }},
      {"a count of fragments that doesn't fit the table's length", [&] { PatchTable(count, 1 << 30); }},
      {"more downloaded bytes than the fragment has", [&] { PatchTable(downloaded, 600'000); }},
      {"a negative number of downloaded bytes", [&] { PatchTable(downloaded, -5); }},
      {"a gap before the first fragment", [&] { PatchTable(start, 7); }},
      {"a fragment whose length doesn't fit its end", [&] { PatchTable(size, 524'289); }},
      {"half a table", [&] { std::filesystem::resize_file(target + ".ccfg", 40); }},
      {"a partial file that is too long", [&] { std::filesystem::resize_file(target + ".ctmp", 2'000'000); }},
      {"no partial file", [&] { std::filesystem::remove(target + ".ctmp"); }},
      {"no table", [&] { std::filesystem::remove(target + ".ccfg"); }},
      {"of another version at the same address", [&] { order.verifyCRC = Crc32(file); }},
      {"of another size", [&] { order.totalSize = int((file += "!").size()), web.Put("/file", {{.bytes = file}}); }},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    order.verifyCRC = 0;
    order.totalSize = -1;
    LeaveHalfDownload();
    one.damage();
    EXPECT_EQ(Download(), "done");
    EXPECT_EQ(startedWithBytes, 0);
    EXPECT_TRUE(ReadTarget() == file);
    EXPECT_FALSE(HasTemporaryFiles());
  }
}

TEST_F(DownloadTest, FailsOnceAndThenStartsAnewIfTheServerHasAnotherFileByNow) {
  LeaveHalfDownload();
  file.resize(200'000);
  web.Put("/file", {{.bytes = file}});
  EXPECT_EQ(Download(), badRequest);
  EXPECT_EQ(Download(), "done");
  EXPECT_TRUE(ReadTarget() == file);
}

TEST_F(DownloadTest, FailsWithoutEnoughSpace) {
  web.Put("/file", {{.bytes = file}});
  Native::GetAvailableSize = [](const std::string&) { return int64_t(100'000); };
  EXPECT_EQ(Download(), freeTwoMegabytes);  // 1.2 MB are missing, and the text rounds up
}

TEST_F(DownloadTest, FailsIfAFolderHasTheNameOfItsTarget) {
  web.Put("/file", {{.bytes = file}});
  std::filesystem::create_directories(target + "/in the way");
  EXPECT_EQ(Download(), std::make_error_code(std::errc::is_a_directory).message());
  EXPECT_TRUE(std::filesystem::exists(target + "/in the way"));
}

TEST_F(DownloadTest, ReportsADiskThatFillsUpDuringTheDownload) {
  struct ErrorListener : ExceptionListener {
    std::vector<std::string> errors;
    void notifyDownloadError(const std::string& des) override { errors.push_back(des); }
    void notifyWebAuth(const std::string& des) override { errors.push_back(des); }
    void notifyMemoryFull(const std::string& des, int64_t) override { errors.push_back(des); }
    void notifyFlagmentEnd() override {}
    void notifyFileChanged() override {}
  } listener;
  web.Put("/file", {{.bytes = file}});
  Native::GetAvailableSize = [](const std::string&) { return int64_t(0); };
  FlagmentManager flagments;  // the fragments
  flagments.Divide(int(file.size()), int(file.size()));
  HttpDownloader downloader(&listener, flagments.Exit);  // stops when `Exit` becomes true
  EXPECT_FALSE(downloader.startDownloadFile(order.fileURL, "/dev/full", *flagments.fetchNextFlagment(), flagments));
  EXPECT_THAT(listener.errors, ElementsAre(freeTwoMegabytes));
  EXPECT_THAT(web.TakeRequests(), testing::SizeIs(1)) << "it has begun, and met the full disk when it wrote";
}

TEST_F(DownloadTest, WaitsForAnotherDownloadWithTheSameTarget) {
  web.Put("/file", {{.bytes = file, .holdsBody = true}});
  order.totalSize = int(file.size());
  order.max_thread_count = 1;
  StartDownload();
  const auto firstDownload = service;  // goes on as long as it has an owner
  WaitForRequest();
  StartDownload();
  for (int i = 0; i < 20; ++i) SleepAndRunFrame();  // a second request would come by now
  EXPECT_THAT(web.TakeRequests(), IsEmpty());
  web.ReleaseBodies();
  ASSERT_TRUE(WaitForResults(2));
  EXPECT_THAT(results, ElementsAre("done", "done"));
  EXPECT_THAT(web.TakeRequests(), Contains("/file 0-524287")) << "the second one loads the file again";
  EXPECT_TRUE(ReadTarget() == file);
}

namespace {

// The file's own address fails, and a proxy has the file.
struct ProxyTest : DownloadTest {
  ProxyTest() {
    const auto withoutScheme = [](const std::string& url) { return url.substr(std::string("http://").size()); };
    HttpDownloadService::ProxyList = {withoutScheme(web.Url("/proxy"))};
    web.Put("/proxy/" + withoutScheme(web.Url("")) + "/file", {{.bytes = file}});
    web.Put("/file", {{.status = 404}});
  }
  ~ProxyTest() override { HttpDownloadService::ProxyList.clear(); }
  std::string Restart(bool forceChangeProxy = false) {
    service->restartDownloadService(forceChangeProxy);
    EXPECT_TRUE(WaitForResults(1));
    return TakeResult();
  }
};

}  // namespace

TEST_F(ProxyTest, IsUsedAtOnceWhenForced) {
  constexpr bool forceChangeProxy = true;
  EXPECT_EQ(Download(), badRequest);
  EXPECT_EQ(Restart(forceChangeProxy), "done");
  EXPECT_TRUE(ReadTarget() == file);
}

TEST_F(ProxyTest, IsUsedByTheThirdRestartAfterTheLastCompleteFragment) {
  order.max_thread_count = 1;
  order.totalSize = int(file.size());
  EXPECT_EQ(Download(), badRequest);
  EXPECT_EQ(Restart(), badRequest);
  web.Put("/file", {{.bytes = file}, {.status = 404}});
  EXPECT_EQ(Restart(), badRequest);  // completes the first fragment, and fails at the second one
  for (int tries = 0; tries < 2; ++tries) EXPECT_EQ(Restart(), badRequest);
  EXPECT_EQ(Restart(), "done");
}

TEST_F(DownloadTest, EndsAtOnceAndWithoutACallbackWhenItsObjectIsDeleted) {
  web.Put("/file", {{.neverReplies = true}});
  StartDownload();
  WaitForRequest();
  const auto before = std::chrono::steady_clock::now();
  service = nullptr;
  EXPECT_LT(std::chrono::steady_clock::now() - before, HttpStream::dataTimeout / 2);
  for (int i = 0; i < 3; ++i) SleepAndRunFrame();  // a callback would come by now
  EXPECT_THAT(results, IsEmpty());
}

TEST(FragmentTable, HasLargerFragmentsForLargerFiles) {
  constexpr int MiB = 1 << 20;
  const struct {
    int file, count, last;  // bytes of the file, its fragments, and bytes of the last fragment
  } cases[] = {{1, 1, 1},
               {4 * MiB, 8, MiB / 2},  // up to 4 MiB, a fragment has half a MiB
               {4 * MiB + 1, 5, 1},    // 1 MiB
               {10 * MiB + 1, 6, 1},   // 2 MiB
               {40 * MiB + 1, 11, 1},  // 4 MiB
               {100 * MiB, 25, 4 * MiB},
               {100 * MiB + 1, 13, 4 * MiB + 1},  // 8 MiB
               {std::numeric_limits<int>::max() - 1, 256, 8 * MiB - 2}};
  for (const auto& one : cases) {
    const FlagmentManager table(one.file, FlagmentManager::SizeOfFlagments(one.file));
    EXPECT_EQ(table.getFlagmentCount(), one.count);
    EXPECT_EQ(table.getFlagmentAt(one.count - 1)->mFlagmentSizeTotal, one.last);
    EXPECT_EQ(table.getTotalSize(), one.file);
  }
}

TEST(FragmentTable, TellsTheSameSpeedWhileTheDownloadIsSteady) {
  constexpr int KiB = 1024, size = 1000 * KiB;
  ManualClock clock{0};
  Clock::Set(&clock);
  FlagmentManager table(size, size);
  DownFlagment& fragment = *table.fetchNextFlagment();
  std::vector<int> speeds;
  for (int i = 0; i < 7; ++i) {
    table.addDownloadCount(fragment, 50 * KiB);
    clock.AdvanceNs(500'000'000);
    speeds.push_back(table.getNetworkSpeed());
  }
  Clock::Set(nullptr);
  EXPECT_THAT(speeds, ElementsAre(0, 0, 100, 100, 100, 100, 100));  // KiB/s, measured once a second
}
