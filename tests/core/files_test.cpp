#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>

#include "core/files/file_util.h"
#include "core/log/diagnostic.h"
#include "platform/clock.h"
#include "platform/failure.h"
#include "platform/formats/zip.h"
#include "support/failures.h"

namespace fs = std::filesystem;

namespace {

// Bytes of a log record before its text: "s_-1" and the time, each after its length, and two bytes for the length of
// the text.
constexpr uintmax_t recordHeadSize = 29;

struct Files : testing::Test {
  Files() {
    char path[] = "/tmp/files_test_XXXXXX";
    root = std::string(mkdtemp(path)) + "/";
    for (const char* day : {"2020_01_01", "2020_01_02", "2020_01_03", "2020_01_04"}) {
      fs::create_directories(root + "log/" + day + "/old");
    }
    Diagnostic::Init([this](const std::string& text) { errors.push_back(text); });
    RecordFailures();  // again, since Diagnostic::Init has replaced onFailure
    Diagnostic::SetLogPath(root + "log/");
  }
  ~Files() override {
    Diagnostic::Init(nullptr);
    RecordFailures();
    Diagnostic::Shutdown();
    fs::remove_all(root);
  }
  std::string root;
  std::vector<std::string> errors;
};

}  // namespace

TEST_F(Files, WritesLogRecordsInTheirFormatAndDeletesOldFolders) {
  Diagnostic::Error("{0}-{1}", 1, 2);
  Diagnostic::Error("{0} {7}", "x");  // there is no argument 7, so the format is written as it is
  const std::string path = Diagnostic::CurrentFilePath(), bytes = FileUtil::FsReadAllText(path);
  ASSERT_EQ(bytes.size(), recordHeadSize + 4 + recordHeadSize + 8);
  EXPECT_EQ(bytes.substr(0, 7), "\x04s_-1\x15[");
  EXPECT_EQ(bytes.substr(27, 6), std::string("\x04\0"
                                             "1-2\n",
                                             6));
  EXPECT_TRUE(bytes.ends_with("{0} {7}\n"));
  ASSERT_EQ(errors.size(), 2u);
  EXPECT_TRUE(errors[0].ends_with("]: 1-2")) << errors[0];
  EXPECT_FALSE(fs::exists(root + "log/2020_01_01"));
  EXPECT_TRUE(fs::exists(root + "log/2020_01_02"));
}

TEST_F(Files, CutsALongLogRecordAndWritesAFatalOneTwice) {
  ManualClock clock(DateTime::Of(2026, 12, 18, 14, 3, 59).ticks);
  Clock::Set(&clock);
  Diagnostic::CloseAndResetLogFile();
  const std::string path = Diagnostic::CurrentFilePath();
  EXPECT_EQ(path, root + "log/2026_12_18/14_03_59");
  Diagnostic::Error(std::string(70'000, 'x'));
  EXPECT_EQ(fs::file_size(path), recordHeadSize + 65535);
  errors.clear();
  Diagnostic::Fatal("the end");
  // The text of the second record begins with the time, which has 23 bytes.
  EXPECT_EQ(fs::file_size(path), recordHeadSize + 65535 + recordHeadSize + 8 + recordHeadSize + 23 + 8);
  EXPECT_EQ(errors, std::vector<std::string>{"[2026-12-18 14:03:59]: [2026-12-18 14:03:59]: the end"});

  // When the log opens its file again and that has more than 5 MB, it begins a new one.
  clock.AdvanceNs(1'000'000'000);
  for (const uintmax_t size : {5'242'880, 5'242'881}) {
    Diagnostic::CloseLogFile();
    fs::resize_file(path, size);
    Diagnostic::Error("more");
    EXPECT_EQ(fs::file_size(path) > size, size == 5'242'880);
  }
  EXPECT_EQ(Diagnostic::CurrentFilePath(), root + "log/2026_12_18/14_04_00");
  Clock::Set(nullptr);
}

TEST_F(Files, PacksTheNewestLogFiles) {
  const std::string day = root + "log/2100_01_01/";  // a day that no real log has
  fs::create_directories(day);
  for (int i = 0; i < 310; ++i) std::ofstream(day + std::to_string(i)) << i;
  EXPECT_EQ(Diagnostic::SearchNewestLogFilePath(1, 300).size(), 302u);
  EXPECT_EQ(Diagnostic::SearchNewestLogFilePath(0, 300).size(), 0u);
  FileUtils::SaveFile(root + "logs.zip", Diagnostic::LogFilesToZipStream(1, 3));
  FileUtils::ExtractZipFile(root + "logs.zip", root + "logs");
  for (const auto& file : fs::directory_iterator(root + "logs")) {
    EXPECT_EQ(FileUtil::FsReadAllText(file.path()), file.path().filename());
  }
  for (const char* other : {"2100_01_02/", "2100_01_03/"}) {
    fs::create_directories(root + "log/" + other);
    std::ofstream(root + "log/" + other + "14_03_59") << other;
  }
  FileUtils::SaveFile(root + "logs.zip", Diagnostic::LogFilesToZipStream(2, 2));
  FileUtils::ExtractZipFile(root + "logs.zip", root + "two");
  EXPECT_EQ(std::distance(fs::directory_iterator(root + "two"), {}), 2) << "files of two days with the same name";
  fs::remove_all(day);
}

TEST_F(Files, TheLogGoesOnWhenItsFolderIsDeleted) {
  Diagnostic::Error("before");
  fs::remove_all(root + "log");
  Diagnostic::Error("after");
  EXPECT_TRUE(FileUtil::FsReadAllText(Diagnostic::CurrentFilePath()).ends_with("after\n"));

  // If the folder can't be created again, the log ends, and the callback gets one error about that.
  const auto loseForGood = [this] {
    fs::remove_all(root + "log");
    std::ofstream(root + "log") << "no folder";
    errors.clear();
    for (int i = 0; i < 2; ++i) Diagnostic::Error("lost");
    fs::remove(root + "log");
    std::_Exit(errors.size() == 3 && errors[0].find("no log files") != std::string::npos ? 0 : 1);
  };
  EXPECT_EXIT(loseForGood(), testing::ExitedWithCode(0), "");
}

TEST_F(Files, LosesOnlyOneLogRecordWhenTheDiskIsFull) {
  Diagnostic::Error("before");
  const std::string path = Diagnostic::CurrentFilePath();
  const auto size = fs::file_size(path);
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  const rlimit full{size + 20, limit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &full);
  Diagnostic::Error("lost");
  setrlimit(RLIMIT_FSIZE, &limit);
  EXPECT_EQ(fs::file_size(path), size);
  Diagnostic::Error("after");
  EXPECT_EQ(fs::file_size(path), size + recordHeadSize + 6);
}

TEST(LogQueue, KeepsTheNewestMessagesThatFit) {
  LogQueue queue;
  for (int i = 1; i <= 18; ++i) queue.PushBack(i % 2, int16_t(i), std::string(992, char('a' + i)));
  queue.PushBack(true, 1, std::string(18'425, 'x'));
  EXPECT_EQ(queue.writeToStream().size(), 18'000u);
  queue.PushBack(true, -1, std::string(1'000, 'z'));
  const std::string dump = queue.writeToStream();
  EXPECT_EQ(dump.size(), 18'008u);
  EXPECT_EQ(dump.substr(0, 4), std::string("\xF0\x03\0\0", 4));
  EXPECT_EQ(dump.substr(1'008, 4), "\xE8\x03\xEE\xFF") << "received messages have a negative number";
  EXPECT_EQ(dump.back(), 'c');
}

TEST_F(Files, ComputesChecksumsOfPartsOfAFile) {
  const std::string path = root + "sum";
  EXPECT_EQ(FileUtils::getCRC(path), 0u);
  ASSERT_TRUE(FileUtils::SaveFile(path, "xx123456789"));
  struct {
    int64_t offset, length, read;
    uint32_t crc;
  } cases[] = {{2, 9, 9, 0xCBF43926},
               {2, 100, 9, 0xCBF43926},
               {11, 5, 0, 0},
               {0, 0, 0, 0},
               {-4, INT64_MAX, 11, FileUtils::getCRC(path)}};
  for (const auto& one : cases) {
    uint32_t crc = 1;
    EXPECT_EQ(FileUtils::TryGetCRC(path, crc, one.offset, one.length), one.read) << one.offset;
    EXPECT_EQ(crc, one.crc) << one.offset;
  }
  EXPECT_TRUE(FileUtils::SaveFile(path, std::nullopt));
  EXPECT_FALSE(FileUtils::Exists(path));
}

TEST_F(Files, IgnoresNamesThatLeadOutOfTheFolder) {
  const std::string out = root + "out", archive = root + "a.zip";
  FileUtils::SaveFile(archive, MakeZip({{"a/b/c.txt", "new", {}},
                                        {"../x.txt", "bad", {}},
                                        {"a/../../y.txt", "bad", {}},
                                        {root + "z.txt", "bad", {}}}));
  FileUtils::ExtractZipFile(archive, out);
  EXPECT_EQ(FileUtils::getDataFromFile(out + "/a/b/c.txt"), "new");
  for (const char* name : {"x.txt", "y.txt", "z.txt"}) EXPECT_FALSE(fs::exists(root + name)) << name;
  EXPECT_EQ(FileUtils::GetExtractedZipSize(archive), 12);

  FileUtils::SaveFile(root + "keep", "k");
  FileUtils::SaveFile(root + "list", "missing\r\n../keep\n" + root + "keep\na/b/c.txt");
  FileUtils::removeFileList(root + "list", out);
  EXPECT_TRUE(fs::exists(root + "keep"));
  EXPECT_FALSE(fs::exists(out + "/a/b/c.txt"));
}

TEST_F(Files, KeepsTheOldFileWhenTheArchiveIsDamaged) {
  const std::string out = root + "update/", archive = root + "update.zip";
  fs::create_directories(out);
  FileUtils::SaveFile(out + "one", "old");
  FileUtils::SaveFile(out + "two", "old");
  std::string bytes = MakeZip({{"one", "new", {}}, {"two", std::string(9'000, 'x') + "new", {}}});
  bytes[bytes.find("two") + 6] ^= 1;
  FileUtils::SaveFile(archive, bytes);
  EXPECT_THROW(FileUtils::ExtractZipFile(archive, out), Failure);
  EXPECT_EQ(FileUtils::getDataFromFile(out + "one"), "new");
  EXPECT_EQ(FileUtils::getDataFromFile(out + "two"), "old");
  EXPECT_EQ(std::distance(fs::directory_iterator(out), {}), 2);
  FileUtils::SaveFile(archive, "PK no archive");
  EXPECT_THROW(FileUtils::ExtractZipFile(archive, out), Failure);
}

TEST_F(Files, KeepsTheFileWhenACopyFailsAndRefusesDamagedData) {
  const std::string path = root + "data";
  FileUtils::SaveFile(path, "0123456789");
  FileUtil::copyFileFromDirectory(root + "missing", path);
  EXPECT_EQ(errors.size(), 1u);
  FileUtil::copyFileFromDirectory(path, path);
  FileUtil::WriteAllBytes(path, "abc");
  EXPECT_EQ(FileUtils::getDataFromFile(path), "abc3456789");
  const char* const unreadable = "/proc/self/mem";  // it opens, and then each read fails, as on a broken disk
  EXPECT_THROW(FileUtil::FsReadAllText(unreadable), Failure);
  FileUtil::copyFileFromDirectory(unreadable, path);
  EXPECT_EQ(FileUtils::getDataFromFile(path), "abc3456789");
  EXPECT_EQ(errors.size(), 2u);

  const FileUtil::Stream stream = FileUtil::FileOpen(path, std::ios::in | std::ios::out | std::ios::trunc);
  ASSERT_TRUE(stream);
  FileUtil::BwWrite(*stream, -2);
  FileUtil::BwWrite(*stream, std::string(300, 'x'));
  *stream << "\xFF\xFF\xFF\x7F"
             "cut";  // announces 256 MB
  stream->seekg(0);
  EXPECT_EQ(FileUtil::BrReadInt32(*stream), -2);
  EXPECT_EQ(FileUtil::BrReadString(*stream), std::string(300, 'x'));
  EXPECT_EQ(FileUtil::BrReadString(*stream), std::nullopt);
  EXPECT_EQ(FileUtil::BrReadInt32(*stream), -1);
  EXPECT_EQ(errors.size(), 4u);
}
