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
constexpr uintmax_t maxTextSize = 65535;  // of a record

struct Files : testing::Test {
  Files() {
    char path[] = "/tmp/files_test_XXXXXX";
    root = std::string(mkdtemp(path)) + "/";
    for (const char* day : {"2020_01_01", "2020_01_02", "2020_01_03", "2020_01_04"}) {  // logs of earlier runs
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
  const std::string text1 = "1-2\n", text2 = "{0} {7}\n";
  ASSERT_EQ(bytes.size(), recordHeadSize + text1.size() + recordHeadSize + text2.size());
  EXPECT_EQ(bytes.substr(0, 7), "\x04s_-1\x15[") << "4 bytes of tag, and 21 bytes of time, which begins with [";
  EXPECT_EQ(bytes.substr(27, 6), std::string("\x04\0", 2) + text1) << "4 bytes of text";
  EXPECT_TRUE(bytes.ends_with(text2));
  ASSERT_EQ(errors.size(), 2u);
  EXPECT_TRUE(errors[0].ends_with("]: 1-2")) << errors[0];
  EXPECT_FALSE(fs::exists(root + "log/2020_01_01")) << "only the newest three folders stay";
  EXPECT_TRUE(fs::exists(root + "log/2020_01_02"));
}

TEST_F(Files, CutsALongLogRecordAndWritesAFatalOneTwice) {
  ManualClock clock(DateTime::Of(2026, 12, 18, 14, 3, 59).ticks);
  Clock::Set(&clock);
  Diagnostic::CloseAndResetLogFile();
  const std::string path = Diagnostic::CurrentFilePath();
  EXPECT_EQ(path, root + "log/2026_12_18/14_03_59");
  Diagnostic::Error(std::string(70'000, 'x'));
  EXPECT_EQ(fs::file_size(path), recordHeadSize + maxTextSize);
  errors.clear();
  Diagnostic::Fatal("the end");
  const std::string text = "the end\n", textWithTime = "[2026-12-18 14:03:59]: the end\n";
  EXPECT_EQ(fs::file_size(path),
            recordHeadSize + maxTextSize + recordHeadSize + text.size() + recordHeadSize + textWithTime.size());
  EXPECT_EQ(errors, std::vector<std::string>{"[2026-12-18 14:03:59]: [2026-12-18 14:03:59]: the end"});

  // If the file has more than 5 MiB when it is opened again, a new one begins.
  constexpr uintmax_t maxFileSize = 5 << 20;
  clock.AdvanceNs(1'000'000'000);
  for (const uintmax_t size : {maxFileSize, maxFileSize + 1}) {
    Diagnostic::CloseLogFile();
    fs::resize_file(path, size);
    Diagnostic::Error("more");
    const bool isInOldFile = fs::file_size(path) > size;
    EXPECT_EQ(isInOldFile, size == maxFileSize);
  }
  EXPECT_EQ(Diagnostic::CurrentFilePath(), root + "log/2026_12_18/14_04_00") << "1 s later than the first file";
  Clock::Set(nullptr);
}

TEST_F(Files, PacksTheNewestLogFiles) {
  const std::string day = root + "log/2100_01_01/";  // a day that no real log has
  fs::create_directories(day);
  for (int i = 0; i < 310; ++i) std::ofstream(day + std::to_string(i)) << i;
  // The files of the newest day, and then of no day, with a limit of 300.
  EXPECT_EQ(Diagnostic::SearchNewestLogFilePath(1, 300).size(), 302u) << "two more than the limit";
  EXPECT_EQ(Diagnostic::SearchNewestLogFilePath(0, 300).size(), 0u);
  FileUtils::SaveFile(root + "logs.zip", Diagnostic::LogFilesToZipStream(1, 3));
  FileUtils::ExtractZipFile(root + "logs.zip", root + "logs");
  for (const auto& file : fs::directory_iterator(root + "logs")) {
    EXPECT_EQ(FileUtil::FsReadAllText(file.path()), file.path().filename());
  }
  for (const char* nextDay : {"2100_01_02/", "2100_01_03/"}) {
    fs::create_directories(root + "log/" + nextDay);
    std::ofstream(root + "log/" + nextDay + "14_03_59") << nextDay;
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
  const auto loseFolder = [this] {
    fs::remove_all(root + "log");
    std::ofstream(root + "log") << "no folder";
    errors.clear();
    for (int i = 0; i < 2; ++i) Diagnostic::Error("lost");
    fs::remove(root + "log");
    const bool isAsExpected = errors.size() == 3 && errors[0].find("no log files") != std::string::npos;
    std::_Exit(isAsExpected ? 0 : 1);
  };
  EXPECT_EXIT(loseFolder(), testing::ExitedWithCode(0), "");
}

TEST_F(Files, LosesOnlyOneLogRecordWhenTheDiskIsFull) {
  Diagnostic::Error("before");
  const std::string path = Diagnostic::CurrentFilePath();
  const auto size = fs::file_size(path);
  // Files can't grow by more than 20 bytes, and so only a part of the record can be written.
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit oldLimit;
  getrlimit(RLIMIT_FSIZE, &oldLimit);
  const rlimit newLimit{size + 20, oldLimit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &newLimit);
  Diagnostic::Error("lost");
  setrlimit(RLIMIT_FSIZE, &oldLimit);
  EXPECT_EQ(fs::file_size(path), size) << "the part was removed";
  Diagnostic::Error("after");
  EXPECT_EQ(fs::file_size(path), size + recordHeadSize + std::string("after\n").size());
}

// The queue has room for 18432 bytes. Each message takes 8 bytes more than its text: its size, its number and its time.
TEST(LogQueue, KeepsTheNewestMessagesThatFit) {
  LogQueue queue;
  for (int i = 1; i <= 18; ++i) {
    const bool isSent = i % 2 == 1;
    queue.PushBack(isSent, int16_t(i), std::string(992, char('a' + i)));
  }
  queue.PushBack(true, 1, std::string(18'425, 'x'));  // too long for the whole queue
  EXPECT_EQ(queue.writeToStream().size(), 18'000u);
  queue.PushBack(true, -1, std::string(1'000, 'z'));  // takes the place of message 1
  const std::string newestFirst = queue.writeToStream();
  EXPECT_EQ(newestFirst.size(), 18'008u);
  EXPECT_EQ(newestFirst.substr(0, 4), std::string("\xF0\x03\0\0", 4)) << "1008 bytes, no number";
  EXPECT_EQ(newestFirst.substr(1'008, 4), "\xE8\x03\xEE\xFF") << "1000 bytes, number -18: message 18 was received";
  EXPECT_EQ(newestFirst.back(), 'c') << "message 2";
}

TEST_F(Files, ComputesChecksumsOfPartsOfAFile) {
  const std::string path = root + "sum";
  EXPECT_EQ(FileUtils::getCRC(path), 0u);
  ASSERT_TRUE(FileUtils::SaveFile(path, "xx123456789"));
  constexpr uint32_t crcOfDigits = 0xCBF43926;  // of "123456789"
  struct {
    int64_t offset, length, readBytes;
    uint32_t crc;
  } cases[] = {{2, 9, 9, crcOfDigits},
               {2, 100, 9, crcOfDigits},  // up to the end of the file
               {11, 5, 0, 0},             // behind it
               {0, 0, 0, 0},
               {-4, INT64_MAX, 11, FileUtils::getCRC(path)}};  // the whole file
  for (const auto& [offset, length, readBytes, expectedCrc] : cases) {
    uint32_t crc = 1;
    EXPECT_EQ(FileUtils::TryGetCRC(path, crc, offset, length), readBytes) << offset;
    EXPECT_EQ(crc, expectedCrc) << offset;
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
  EXPECT_EQ(FileUtils::GetExtractedZipSize(archive), 12) << "four files of 3 bytes";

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
  bytes[bytes.find("two") + 6] ^= 1;  // damages the second file in the archive
  FileUtils::SaveFile(archive, bytes);
  EXPECT_THROW(FileUtils::ExtractZipFile(archive, out), Failure);
  EXPECT_EQ(FileUtils::getDataFromFile(out + "one"), "new");
  EXPECT_EQ(FileUtils::getDataFromFile(out + "two"), "old");
  EXPECT_EQ(std::distance(fs::directory_iterator(out), {}), 2) << "no temporary file stays";
  FileUtils::SaveFile(archive, "PK no archive");
  EXPECT_THROW(FileUtils::ExtractZipFile(archive, out), Failure);
}

// FileUtil and FileUtils are two classes of the game, with functions for the same files.
TEST_F(Files, KeepsTheFileWhenACopyFailsAndRefusesDamagedData) {
  const std::string path = root + "data";
  FileUtils::SaveFile(path, "0123456789");
  FileUtil::copyFileFromDirectory(root + "missing", path);
  EXPECT_EQ(errors.size(), 1u);
  FileUtil::copyFileFromDirectory(path, path);
  FileUtil::WriteAllBytes(path, "abc");  // doesn't cut a longer file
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
             "cut";  // a text whose length says 256 MiB
  stream->seekg(0);
  EXPECT_EQ(FileUtil::BrReadInt32(*stream), -2);
  EXPECT_EQ(FileUtil::BrReadString(*stream), std::string(300, 'x'));
  EXPECT_EQ(FileUtil::BrReadString(*stream), std::nullopt);
  EXPECT_EQ(FileUtil::BrReadInt32(*stream), -1);
  EXPECT_EQ(errors.size(), 4u);
}
