#include "core/log/log_report_mgr.h"

#include <gmock/gmock.h>

#include <fstream>

#include "core/config/frame_game_config.h"
#include "core/files/file_util.h"
#include "core/framework/resource_mgr.h"
#include "core/log/diagnostic.h"
#include "platform/clock.h"
#include "platform/device.h"
#include "support/engine.h"
#include "support/test_server.h"
#include "support/wait_for.h"

using testing::HasSubstr;

namespace {

// The machine's clock, but the device is in China: 8 hours ahead of UTC, whatever time zone the machine has.
struct ChineseClock : Clock {
  int64_t UtcOffsetTicks(int64_t) const override { return 8 * 3600 * DateTime::ticksPerSecond; }
};

// A client that has logged "first", and a web server that takes one upload.
class LogReportTest : public EngineTest {
 protected:
  struct Root : Component {};
  LogReportTest() {
    Clock::Set(&local);
    ResourceMgr::root = &Node::Create("root").Add<Root>();  // the upload runs as a routine of this component
    Diagnostic::SetLogPath(Folders::persistent + "/log_report/");
    Diagnostic::Error("first");
    FrameGameConfig::uploadLogAddress =
        "http://127.0.0.1:" + std::to_string(server.port) + "/html/upload_file.php?type=2";
  }
  ~LogReportTest() override {
    FrameGameConfig::uploadLogAddress.clear();
    Clock::Set(&clock);
  }

  // Sends the log to the server, and returns the whole request.
  std::string Upload() {
    auto request = ServeOnce(server, "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok", "--\r\n");
    constexpr int reportNumber = 7;  // the server has asked for the log under this number
    int sentNumber = 0;              // is only set if the upload succeeds
    LogReportMgr::instance().ReportLogFileToServer(reportNumber, "1001", "abc", [&](int sent) { sentNumber = sent; });
    EXPECT_TRUE(WaitFor([&] { return sentNumber != 0; }, [&] { RunFrame(0), SleepBriefly(); }));
    EXPECT_EQ(sentNumber, reportNumber);
    return request.get();
  }
  static std::string ArchiveIn(const std::string& request) {
    const std::size_t begin = request.find("PK\x03\x04"), end = request.rfind("\r\n--");
    return begin < end ? request.substr(begin, end - begin) : "";
  }

  const ChineseClock local;
  const TestServer server;
};

}  // namespace

TEST_F(LogReportTest, UploadsTheLogAsAnArchiveWithTheNamesOfTheGameAndThePlayer) {
  const std::string request = Upload();
  EXPECT_THAT(request, HasSubstr("_tulk_error_1001_abc.zip\""));  // the game, the account, and its second id
  const std::string path = Folders::persistent + "/log_report.zip";
  std::ofstream(path, std::ios::binary) << ArchiveIn(request);
  const ZipReader archive(path);
  ASSERT_EQ(archive.Entries().size(), 1u);
  EXPECT_TRUE(Diagnostic::CurrentFilePath().ends_with(archive.Entries()[0].name)) << archive.Entries()[0].name;
  std::string text;
  archive.Read(0, [&](std::string_view block) { text += block; });
  EXPECT_THAT(text, HasSubstr("first"));
}

TEST_F(LogReportTest, KeepsLoggingToTheSameFileAfterAnUpload) {
  const std::string current = Diagnostic::CurrentFilePath();
  Upload();
  Diagnostic::Error("second");
  EXPECT_EQ(Diagnostic::CurrentFilePath(), current);
  EXPECT_THAT(FileUtils::getDataFromFile(current).value_or(""),
              testing::AllOf(HasSubstr("first"), HasSubstr("second")));
}

// A player reports in his local time when something went wrong. This has to lead to the right file.
TEST_F(LogReportTest, NamesAndDatesTheFileInLocalTime) {
  using namespace std::chrono;
  const auto hoursSince1970 = duration_cast<hours>(system_clock::now().time_since_epoch()).count();
  const int hourInChina = int((hoursSince1970 + 8) % 24);
  const int hourInName = std::stoi(Diagnostic::CurrentFilePath().substr(Diagnostic::CurrentFilePath().size() - 8, 2));
  const std::string archive = ArchiveIn(Upload());
  ASSERT_GT(archive.size(), 11u);
  const int hourOfDate = uint8_t(archive[11]) >> 3;  // the upper five bits of byte 11
  for (const int hour : {hourInName, hourOfDate}) {
    EXPECT_LE((hour - hourInChina + 25) % 24, 2) << "up to an hour off, since one may begin during the test";
  }
}
