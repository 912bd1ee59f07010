#include <gmock/gmock.h>
#include <stdlib.h>
#include <sys/resource.h>

#include <algorithm>
#include <csignal>
#include <filesystem>
#include <set>

#include "core/files/file_util.h"
#include "core/log/diagnostic.h"
#include "platform/clock.h"
#include "platform/failure.h"
#include "platform/formats/zip.h"
#include "support/failures.h"

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

namespace {

// Bytes of a log record before its text: the tag "s_-1", which marks a text, and the time, each after its length, and
// two bytes for the length of the text.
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

TEST_F(Files, WritesLogRecordsInTheirFormat) {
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
}

TEST_F(Files, WritesTracesOnlyIntoTheLogFile) {
  Diagnostic::Trace("{0} cores", 8);
  Diagnostic::Error("no map");
  const std::string records = FileUtil::FsReadAllText(Diagnostic::CurrentFilePath());
  EXPECT_EQ(records.substr(recordHeadSize, 8), "8 cores\n");
  EXPECT_THAT(records, EndsWith("no map\n"));
  EXPECT_THAT(errors, ElementsAre(EndsWith("]: no map")));
}

TEST_F(Files, TheFirstErrorOfARunDeletesAllButTheNewestThreeLogFolders) {
  Diagnostic::Error("first");  // then creates a folder for today
  EXPECT_FALSE(fs::exists(root + "log/2020_01_01"));
  for (const char* day : {"2020_01_02", "2020_01_03", "2020_01_04"}) EXPECT_TRUE(fs::exists(root + "log/" + day));
}

// The tests of this fixture begin a log file at 14:03:59.
struct LogFile : Files {
  LogFile() {
    Clock::Set(&clock);
    Diagnostic::CloseAndResetLogFile();
    path = Diagnostic::CurrentFilePath();
  }
  ~LogFile() override { Clock::Set(nullptr); }
  ManualClock clock{DateTime::Of(2026, 12, 18, 14, 3, 59).ticks};
  std::string path;
};

TEST_F(LogFile, HasTheBeginningOfALongText) {
  Diagnostic::Error("begin" + std::string(70'000, 'x') + "end");
  const std::string record = FileUtil::FsReadAllText(path);
  EXPECT_EQ(record.substr(recordHeadSize), "begin" + std::string(maxTextSize - 5, 'x'));
}

// A fatal error has two records, without and with its time. The callback, which gets the time of each error, gets it
// twice.
TEST_F(LogFile, HasAFatalErrorTwice) {
  Diagnostic::Fatal("the end");
  const std::string records = FileUtil::FsReadAllText(path), text = "the end\n";
  EXPECT_EQ(records.substr(recordHeadSize, text.size()), text);
  EXPECT_EQ(records.substr(recordHeadSize + text.size() + recordHeadSize), "[2026-12-18 14:03:59]: the end\n");
  EXPECT_EQ(errors, std::vector<std::string>{"[2026-12-18 14:03:59]: [2026-12-18 14:03:59]: the end"});
}

TEST_F(LogFile, IsFollowedByAnotherOneIfItIsTooLargeWhenItIsOpenedAgain) {
  EXPECT_EQ(path, root + "log/2026_12_18/14_03_59");
  Diagnostic::Error("first");
  constexpr uintmax_t maxFileSize = 5 << 20;  // 5 MiB
  clock.AdvanceNs(1'000'000'000);
  for (const uintmax_t size : {maxFileSize, maxFileSize + 1}) {
    Diagnostic::CloseLogFile();
    fs::resize_file(path, size);
    Diagnostic::Error("more");
    const bool isInOldFile = fs::file_size(path) > size;
    EXPECT_EQ(isInOldFile, size == maxFileSize);
  }
  EXPECT_EQ(Diagnostic::CurrentFilePath(), root + "log/2026_12_18/14_04_00");
}

// Packs the newest log files, and returns their names in the archive.
static std::set<std::string> PackLogs(const std::string& root, int days, int count) {
  FileUtils::SaveFile(root + "logs.zip", Diagnostic::LogFilesToZipStream(days, count));
  FileUtils::ExtractZipFile(root + "logs.zip", root + "logs");
  std::set<std::string> names;
  for (const auto& file : fs::directory_iterator(root + "logs")) {
    names.insert(file.path().filename());
    std::string text = FileUtil::FsReadAllText(file.path());  // such as "2100_01_02/10_00_00": where it was
    std::ranges::replace(text, '/', '_');
    EXPECT_TRUE(text.ends_with(file.path().filename().string())) << file.path() << " has the text " << text;
  }
  fs::remove_all(root + "logs");
  return names;
}

TEST_F(Files, PacksTheNewestLogFiles) {
  for (const char* const file : {"2100_01_01/10_00_00", "2100_01_02/10_00_00", "2100_01_02/11_00_00",
                                 "2100_01_03/10_00_00", "2100_01_03/12_00_00"}) {
    fs::create_directories(fs::path(root + "log/" + file).parent_path());
    std::ofstream(root + "log/" + file) << file;
  }
  EXPECT_THAT(PackLogs(root, /*days=*/1, /*count=*/300), ElementsAre("10_00_00", "12_00_00"));
  EXPECT_THAT(PackLogs(root, /*days=*/2, /*count=*/3), ElementsAre("10_00_00", "11_00_00", "12_00_00"));
  // The second file with the same name also has its day.
  EXPECT_THAT(PackLogs(root, /*days=*/2, /*count=*/4),
              ElementsAre("10_00_00", "11_00_00", "12_00_00", "2100_01_02_10_00_00"));
}

TEST_F(Files, FindsTwoLogFilesMoreThanTheLimit) {
  const std::string day = root + "log/2100_01_01/";
  fs::create_directories(day);
  for (int i = 0; i < 15; ++i) std::ofstream(day + std::to_string(i)) << i;
  EXPECT_EQ(Diagnostic::SearchNewestLogFilePath(/*dayCount=*/1, /*fileLimit=*/10).size(), 12u);
  EXPECT_EQ(Diagnostic::SearchNewestLogFilePath(/*dayCount=*/0, /*fileLimit=*/10).size(), 0u);
}

TEST_F(Files, TheLogGoesOnWhenItsFolderIsDeleted) {
  Diagnostic::Error("before");
  fs::remove_all(root + "log");
  Diagnostic::Error("after");
  EXPECT_TRUE(FileUtil::FsReadAllText(Diagnostic::CurrentFilePath()).ends_with("after\n"));
}

TEST_F(Files, TheLogEndsWithOneErrorWhenItsFolderCantBeCreated) {
  Diagnostic::Error("before");
  fs::remove_all(root + "log");
  std::ofstream(root + "log") << "no folder";
  errors.clear();
  for (int i = 0; i < 2; ++i) Diagnostic::Error("lost");
  EXPECT_THAT(errors, ElementsAre(HasSubstr("no log files"), EndsWith(": lost"), EndsWith(": lost")));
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

// LogQueue has the last messages that the client has sent and received. There is room for 18432 bytes. Each message
// takes 8 bytes more than its text: its size, its number and its time.
TEST(LogQueue, KeepsTheNewestMessagesThatFit) {
  LogQueue queue;
  for (int i = 1; i <= 18; ++i) {
    const bool isSent = i % 2 == 1;
    queue.PushBack(isSent, int16_t(i), std::string(992, char('a' + i)));
  }
  queue.PushBack(true, 1, std::string(18'425, 'x'));  // too long for the whole queue
  EXPECT_EQ(queue.writeToStream().size(), 18'000u);
  constexpr int16_t noNumber = -1;                          // 0 in the queue
  queue.PushBack(true, noNumber, std::string(1'000, 'z'));  // takes the place of message 1
  const std::string newestFirst = queue.writeToStream();
  EXPECT_EQ(newestFirst.size(), 17'000u + 1'008);
  EXPECT_EQ(newestFirst.substr(0, 4), std::string("\xF0\x03\0\0", 4)) << "1008 bytes, no number";
  EXPECT_EQ(newestFirst.substr(1'008, 4), "\xE8\x03\xEE\xFF") << "1000 bytes, number -18: message 18 was received";
  EXPECT_EQ(newestFirst.back(), 'c') << "message 2";
}

TEST_F(Files, ComputesChecksumsOfPartsOfAFile) {
  const std::string path = root + "sum";
  EXPECT_EQ(FileUtils::getCRC(path), 0u);
  ASSERT_TRUE(FileUtils::SaveFile(path, "xx123456789"));
  constexpr uint32_t crcOfDigits = 0xCBF43926, crcOfFile = 0xE705EABE;  // of "123456789" and "xx123456789"
  EXPECT_EQ(FileUtils::getCRC(path), crcOfFile);
  struct {
    int64_t offset, length, readBytes;
    uint32_t crc;
  } cases[] = {{2, 9, 9, crcOfDigits},
               {2, 100, 9, crcOfDigits},  // up to the end of the file
               {11, 5, 0, 0},             // behind it
               {0, 0, 0, 0},
               {-4, INT64_MAX, 11, crcOfFile}};  // an offset below 0 counts as 0
  for (const auto& [offset, length, readBytes, expectedCrc] : cases) {
    uint32_t crc = 1;
    EXPECT_EQ(FileUtils::TryGetCRC(path, crc, offset, length), readBytes) << offset;
    EXPECT_EQ(crc, expectedCrc) << offset;
  }
}

TEST_F(Files, SavingNothingDeletesTheFile) {
  ASSERT_TRUE(FileUtils::SaveFile(root + "data", "bytes"));
  EXPECT_TRUE(FileUtils::SaveFile(root + "data", std::nullopt));
  EXPECT_FALSE(FileUtils::Exists(root + "data"));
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
  EXPECT_EQ(FileUtils::GetExtractedZipSize(archive), 12) << "four files of 3 bytes, also those that are left out";

  FileUtils::SaveFile(root + "keep", "k");
  FileUtils::SaveFile(root + "list", "missing\r\n../keep\n" + root + "keep\na/b/c.txt");
  FileUtils::removeFileList(root + "list", out);
  EXPECT_TRUE(fs::exists(root + "keep"));
  EXPECT_FALSE(fs::exists(out + "/a/b/c.txt"));
}

// Each file is replaced when its new version is complete.
TEST_F(Files, KeepsTheOldVersionOfAFileThatIsDamagedInTheArchive) {
  const std::string out = root + "update/", archive = root + "update.zip";
  fs::create_directories(out);
  FileUtils::SaveFile(out + "one", "old");
  FileUtils::SaveFile(out + "two", "old");
  std::string bytes = MakeZip({{"one", "new", {}}, {"two", std::string(9'000, 'x') + "new", {}}});
  bytes[bytes.find("two") + 6] ^= 1;  // the packed data of the second file, which follow its name
  FileUtils::SaveFile(archive, bytes);
  EXPECT_THROW(FileUtils::ExtractZipFile(archive, out), Failure);
  EXPECT_EQ(FileUtils::getDataFromFile(out + "one"), "new");
  EXPECT_EQ(FileUtils::getDataFromFile(out + "two"), "old");
  EXPECT_EQ(std::distance(fs::directory_iterator(out), {}), 2) << "no temporary file stays";
  FileUtils::SaveFile(archive, "PK no archive");
  EXPECT_THROW(FileUtils::ExtractZipFile(archive, out), Failure);
}

TEST_F(Files, KeepsTheFileWhenACopyFails) {
  const std::string path = root + "data";
  const char* const unreadable = "/proc/self/mem";  // it opens, and then each read fails, as on a broken disk
  FileUtils::SaveFile(path, "0123456789");
  FileUtil::copyFileFromDirectory(path, path);  // a copy onto itself works, too
  EXPECT_EQ(errors.size(), 0u);
  for (const std::string& source : {root + "missing", std::string(unreadable)}) {
    FileUtil::copyFileFromDirectory(source, path);
    EXPECT_EQ(FileUtils::getDataFromFile(path), "0123456789");
  }
  EXPECT_EQ(errors.size(), 2u);
  EXPECT_THROW(FileUtil::FsReadAllText(unreadable), Failure);
}

TEST_F(Files, WriteAllBytesReplacesTheWholeFile) {
  FileUtils::SaveFile(root + "data", "0123456789");
  FileUtil::WriteAllBytes(root + "data", "abc");
  EXPECT_EQ(FileUtils::getDataFromFile(root + "data"), "abc");
}

TEST_F(Files, ReadsNumbersAndTextsAndLogsDamagedOnes) {
  const FileUtil::Stream stream = FileUtil::FileOpen(root + "data", std::ios::in | std::ios::out | std::ios::trunc);
  ASSERT_TRUE(stream);
  FileUtil::BwWrite(*stream, -2);
  FileUtil::BwWrite(*stream, std::string(300, 'x'));
  *stream << "\xFF\xFF\xFF\x7F"  // the length of a text: 256 MiB
             "cut";
  stream->seekg(0);
  EXPECT_EQ(FileUtil::BrReadInt32(*stream), -2);
  EXPECT_EQ(FileUtil::BrReadString(*stream), std::string(300, 'x'));
  EXPECT_EQ(errors.size(), 0u);
  EXPECT_EQ(FileUtil::BrReadString(*stream), std::nullopt);
  EXPECT_EQ(FileUtil::BrReadInt32(*stream), -1) << "the file has ended, which only the error in the log tells";
  EXPECT_EQ(errors.size(), 2u);
}
