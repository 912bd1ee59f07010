#include "core/log/log_report_mgr.h"

#include <gtest/gtest.h>

#include <fstream>

#include "core/config/frame_game_config.h"
#include "core/framework/resource_mgr.h"
#include "core/log/diagnostic.h"
#include "platform/clock.h"
#include "platform/device.h"
#include "support/engine.h"
#include "support/test_server.h"
#include "support/wait_for.h"

struct LogReportTest : EngineTest {
  struct Root : Component {};
  LogReportTest() { ResourceMgr::root = &Node::Create("root").Add<Root>(); }
};

struct ChineseClock : Clock {
  int64_t UtcOffsetTicks(int64_t) const override { return 8 * 3600 * DateTime::ticksPerSecond; }
};

TEST_F(LogReportTest, UploadsAnArchiveAndLogsOnInTheSameFile) {
  const ChineseClock local;
  Clock::Set(&local);
  Diagnostic::SetLogPath(Folders::persistent + "/log_report/");
  Diagnostic::Error("first");
  const std::string current = Diagnostic::CurrentFilePath();
  const TestServer server;
  auto request = ServeOnce(server, "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok", "--\r\n");
  FrameGameConfig::uploadLogAddress =
      "http://127.0.0.1:" + std::to_string(server.port) + "/html/upload_file.php?type=2";
  constexpr int version = 7;
  int sentVersion = 0;
  LogReportMgr::instance().ReportLogFileToServer(version, "1001", "abc", [&](int sent) { sentVersion = sent; });
  WaitFor([&] { return sentVersion != 0; }, [&] { RunFrame(0.016); });
  EXPECT_EQ(sentVersion, version);
  Diagnostic::Error("second");
  EXPECT_EQ(Diagnostic::CurrentFilePath(), current);

  const std::string sent = request.get();
  EXPECT_NE(sent.find("_tulk_error_1001_abc.zip\""), std::string::npos);
  const std::size_t begin = sent.find("PK\x03\x04"), end = sent.rfind("\r\n--");  // of the archive
  ASSERT_NE(begin, std::string::npos);
  const std::string path = Folders::persistent + "/log_report.zip";
  std::ofstream(path, std::ios::binary) << sent.substr(begin, end - begin);
  const ZipReader archive(path);
  ASSERT_EQ(archive.Entries().size(), 1u);
  EXPECT_TRUE(current.ends_with(archive.Entries()[0].name)) << archive.Entries()[0].name;
  std::string text;
  archive.Read(0, [&](std::string_view block) { text += block; });
  EXPECT_NE(text.find("first"), std::string::npos);
  // Byte 11 of the archive has the hour of the file's date in its upper five bits.
  const int hourOfDate = uint8_t(sent[begin + 11]) >> 3;
  const int hourInName = std::stoi(archive.Entries()[0].name.substr(11, 2));  // of "2026_05_01/09_07_00"
  EXPECT_LE((hourOfDate - hourInName + 24) % 24, 1) << "the date and the name of a file are both in local time";
  Clock::Set(nullptr);
  FrameGameConfig::uploadLogAddress.clear();
}
