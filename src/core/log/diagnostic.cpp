#include "core/log/diagnostic.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <sstream>
#include <typeindex>

#include "platform/date_time.h"
#include "platform/failure.h"
#include "platform/formats/zip.h"

namespace fs = std::filesystem;

namespace {

// The state of the log. writeLock guards everything but the callback.
struct LogFile {
  std::recursive_mutex writeLock;
  std::string root;  // the folder of the log; ends with "/"
  std::string path;  // of the current file; empty: the next record begins a new one
  std::ofstream stream;
  bool hasClearOutDateLog = false;  // the old folders were deleted in this run
  bool shutdowned = false;          // no more records are written
  LogQueue queue;

  std::mutex callbackLock;
  Diagnostic::TextCallback Log_Error_CB;
};
LogFile& logFile = *new LogFile;  // never destroyed: other static objects may log while they end

constexpr uintmax_t maxFileSize = 5 << 20;  // 5 MiB; only checked when a file is opened again
constexpr const char* textTag = "s_-1";     // see WriteLog()

// 100 ns since 1970, or 0 if the system doesn't know it. SortNewestFirst then sorts by name, which is a date, too.
int64_t CreationTime([[maybe_unused]] const std::string& path) {
#if !defined(__ANDROID__) || __ANDROID_API__ >= 30  // older versions of Android have no statx()
  struct statx info;
  if (statx(AT_FDCWD, path.c_str(), 0, STATX_BTIME, &info) == 0 && (info.stx_mask & STATX_BTIME)) {
    return info.stx_btime.tv_sec * 10'000'000 + info.stx_btime.tv_nsec / 100;
  }
#endif
  return 0;
}

void SortNewestFirst(std::vector<std::string>& paths) {
  std::vector<std::pair<int64_t, std::string>> dated;
  for (std::string& path : paths) dated.emplace_back(CreationTime(path), std::move(path));
  std::ranges::sort(dated, std::greater());
  for (std::size_t i = 0; i < paths.size(); ++i) paths[i] = std::move(dated[i].second);
}

enum class Entries { Files, Folders };

std::vector<std::string> ListFolder(const std::string& folder, Entries wanted, std::size_t limit = SIZE_MAX) {
  std::vector<std::string> paths;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end && paths.size() < limit;
       entry.increment(error)) {
    const Entries kind = entry->is_directory(error) ? Entries::Folders : Entries::Files;
    if (kind == wanted) paths.push_back(entry->path().string());
  }
  return paths;
}

void SearchAndDeleteOutDateLogFile() {
  std::vector<std::string> folders = ListFolder(logFile.root, Entries::Folders);
  SortNewestFirst(folders);
  for (std::size_t i = Diagnostic::MAX_LOG_FOLDER_COUNT; i < folders.size(); ++i) {
    std::error_code skipped;
    fs::remove_all(folders[i], skipped);
  }
}

// Chooses a new file, such as root/2026_05_01/09_07_00.
void ResetCurLogDirectory() {
  if (logFile.root.empty()) throw Failure("no folder for the log");
  const std::string day = logFile.root + DateTime::Now().ToString("yyyy_MM_dd");
  fs::create_directories(day);
  logFile.path = day + "/" + DateTime::Now().ToString("HH_mm_ss");
}

void CloseStream() {
  if (logFile.stream.is_open()) logFile.stream.close();
  logFile.stream.clear();
}

// The length in one byte, and then the text.
void AppendWithLength(std::string& record, std::string_view text) {
  record += char(uint8_t(text.size()));
  record += text;
}

// Appends a record: the tag, the time, the length of the payload in two bytes, the lower first, and the payload. The
// payload is cut after 65535 bytes.
void SaveLogToFile(std::string_view tag, std::string_view time, std::string_view payload) {
  std::error_code missing;
  const uintmax_t size = fs::file_size(logFile.path, missing);
  if (missing) {  // a new file, or somebody has deleted it, maybe with its folder
    CloseStream();
    fs::create_directories(fs::path(logFile.path).parent_path());
  }
  if (!logFile.stream.is_open()) {
    if (!missing && size > maxFileSize) ResetCurLogDirectory();
    logFile.stream.open(logFile.path, std::ios::binary | std::ios::app);
  }
  const uintmax_t sizeBefore = fs::file_size(logFile.path, missing);
  const std::size_t length = std::min<std::size_t>(payload.size(), 65535);
  std::string record;
  AppendWithLength(record, tag);
  AppendWithLength(record, time);
  record += {char(length & 255), char(length >> 8)};
  record += payload.substr(0, length);
  logFile.stream.write(record.data(), std::streamsize(record.size()));
  logFile.stream.flush();
  if (logFile.stream) return;
  // The disk may be full. This record is lost, and the next one opens the file again. Remove the part that was written,
  // since it would make all later records unreadable.
  CloseStream();
  std::error_code ignored;
  if (!missing) fs::resize_file(logFile.path, sizeBefore, ignored);
}

std::string FormatLogMsg(const std::string& msg) {
  return "[" + DateTime::Now().ToString("yyyy-MM-dd HH:mm:ss") + "]: " + msg;
}

void CallBack(const std::string& message) {
  Diagnostic::TextCallback callback;
  {
    const std::lock_guard lock(logFile.callbackLock);
    callback = logFile.Log_Error_CB;
  }
  try {
    if (callback) callback(FormatLogMsg(message));
  } catch (...) {}  // Error() never throws
}

// The tag of a record is "s_12" for a message with the id 12 that was sent, and "r_12" if it was received. Texts have
// "s_-1". If the log's folder can't be created, the log of this run ends.
void WriteLog(const std::string& tag, std::string_view bytes) {
  std::string problem;
  {
    const std::lock_guard lock(logFile.writeLock);
    if (logFile.shutdowned) return;
    try {
      if (!logFile.hasClearOutDateLog) {
        logFile.hasClearOutDateLog = true;
        SearchAndDeleteOutDateLogFile();
      }
      if (logFile.path.empty()) ResetCurLogDirectory();
      SaveLogToFile(tag, DateTime::Now().ToString("[yyyy-MM-dd HH:mm:ss]"), bytes);
    } catch (const std::exception& failure) {
      Diagnostic::Shutdown();
      if (!logFile.root.empty()) problem = failure.what();  // no root: the log has no files
    }
  }
  if (!problem.empty()) CallBack("no log files in this run: " + problem);
}

}  // namespace

int DateCompareFileInfo::Compare(const std::string& fi1, const std::string& fi2) {
  const int64_t time1 = CreationTime(fi1), time2 = CreationTime(fi2);
  return time1 == time2 ? 0 : time1 < time2 ? 1 : -1;
}

void LogQueue::PushBack(bool send, int16_t cmd, std::string bytes) {
  static const int64_t setup_time = DateTime::Now().ticks;
  constexpr int headerSize = 8;  // of the fields before the bytes; see LogMsg
  if (bytes.size() > _limit - headerSize) return;
  const int size = headerSize + int(bytes.size());
  const std::lock_guard guard(lock);
  for (int removed = 0; _currSize + size > _limit; ++removed) {
    if (removed == 300) return;  // gives up the new message rather than more than 300 small ones
    Dequeue();
  }
  const int signedCmd = cmd == -1 ? 0 : send ? cmd : -cmd;  // below 0: the message was received
  queue.push_back({int16_t(size), int16_t(signedCmd), int32_t(DateTime::Now().ticks - setup_time), std::move(bytes)});
  _currSize += size;
}

void LogQueue::Dequeue() {
  _currSize -= queue.front().size;
  queue.erase(queue.begin());
}

std::string LogQueue::writeToStream() const {
  const std::lock_guard guard(lock);
  std::string stream;
  const auto append = [&](int64_t value, int byteCount) {  // the lowest byte first
    for (int i = 0; i < byteCount; ++i) stream += char(value >> 8 * i);
  };
  for (auto msg = queue.rbegin(); msg != queue.rend(); ++msg) {
    append(msg->size, 2), append(msg->cmd, 2), append(msg->time, 4);
    stream += msg->bytes;
  }
  return stream;
}

void Diagnostic::Init(TextCallback errorCB) {
  const std::lock_guard lock(logFile.callbackLock);
  logFile.Log_Error_CB = std::move(errorCB);
  onFailure = [](const char* boundary, const char* text) { Error("{0}: {1}", boundary, text); };
}

void Diagnostic::SetLogPath(std::string sPath) {
  const std::lock_guard lock(logFile.writeLock);
  CloseStream();
  logFile.root = std::move(sPath);
  logFile.path.clear();
  logFile.hasClearOutDateLog = logFile.shutdowned = false;
}

void Diagnostic::Assert(bool condition, const char* assertString, bool) {
  if (!condition) std::fprintf(stderr, "%s\n", FormatLogMsg(assertString).c_str());
}

std::string Diagnostic::FormatText(std::string_view format, const std::vector<TextArg>& args) {
  if (args.empty()) return std::string(format);
  try {
    return FormatList(format, args);
  } catch (const Failure&) { return std::string(format); }
}

void Diagnostic::WriteTrace(const std::string& message) { WriteLog(textTag, message + "\n"); }

void Diagnostic::WriteError(const std::string& message) {
  WriteTrace(message);
  CallBack(message);
}

// Writes two records: the message, and the message with its time.
void Diagnostic::WriteFatal(const std::string& message) {
  WriteTrace(message);
  WriteError(FormatLogMsg(message));
}

void Diagnostic::SaveMsg(int msgID, std::string_view logBytes, bool send) {
  WriteLog((send ? "s_" : "r_") + std::to_string(msgID), logBytes);
}

std::string Diagnostic::CurrentFilePath() {
  const std::lock_guard lock(logFile.writeLock);
  return logFile.path;
}

void Diagnostic::CloseLogFile() {
  const std::lock_guard lock(logFile.writeLock);
  CloseStream();
}

void Diagnostic::CloseAndResetLogFile() {
  const std::lock_guard lock(logFile.writeLock);
  CloseStream();
  ResetCurLogDirectory();
}

void Diagnostic::Shutdown() {
  const std::lock_guard lock(logFile.writeLock);
  CloseStream();
  logFile.shutdowned = true;
}

std::string Diagnostic::WriteQueueToStream() {
  const std::lock_guard lock(logFile.writeLock);
  return logFile.queue.writeToStream();
}

std::vector<std::string> Diagnostic::GetNewestLogFolders() {
  std::string root;
  {
    const std::lock_guard lock(logFile.writeLock);
    root = logFile.root;
  }
  std::vector<std::string> folders = ListFolder(root, Entries::Folders, 100);
  SortNewestFirst(folders);
  return folders;
}

std::vector<std::string> Diagnostic::SearchNewestDateLogFile(int iDayCount) {
  std::vector<std::string> folders = GetNewestLogFolders();
  folders.resize(std::min(folders.size(), std::size_t(std::max(iDayCount, 0))));
  return folders;
}

std::vector<std::string> Diagnostic::SearchNewestLogFilePath(int dayCount, int fileLimit) {
  std::vector<std::string> files;
  for (const std::string& folder : SearchNewestDateLogFile(dayCount)) {
    for (std::string& path : ListFolder(folder, Entries::Files)) {
      files.push_back(std::move(path));
      if (fileLimit-- < 0) break;  // in this order, up to fileLimit + 2 files are taken
    }
    if (fileLimit < 0) break;
  }
  SortNewestFirst(files);
  return files;
}

std::string Diagnostic::LogFilesToZipStream(int day, int count) {
  constexpr int maxFiles = 300;
  std::vector<std::string> paths = SearchNewestLogFilePath(day, maxFiles);
  paths.resize(std::min(paths.size(), std::size_t(std::max(count, 0))));
  std::vector<ZipFile> files;
  std::set<std::string> names;  // two files have the same name if they began at the same time of different days
  for (const std::string& path : paths) {
    std::ifstream stream(path, std::ios::binary);
    if (!stream) throw Failure("cannot read the log file " + path);
    std::ostringstream bytes;
    bytes << stream.rdbuf();
    const fs::path place(path);
    std::string name = place.filename();
    const bool isNew = names.insert(name).second;
    if (!isNew) name = place.parent_path().filename().string() + "_" + name;
    files.push_back({std::move(name), std::move(bytes).str(), DateTime::Now()});
  }
  return MakeZip(files);
}

namespace {
std::mutex counterLock;
bool countersActive = true;
std::map<std::type_index, int> counters;
}  // namespace

void ObjectCounter::SetActive(bool active) {
  const std::lock_guard lock(counterLock);
  countersActive = active;
}
void ObjectCounter::AddInstance(const std::type_info& type) {
  const std::lock_guard lock(counterLock);
  if (countersActive) ++counters[type];
}
void ObjectCounter::RemoveInstance(const std::type_info& type) {
  const std::lock_guard lock(counterLock);
  const auto found = counters.find(type);
  if (countersActive && found != counters.end()) --found->second;
}
int ObjectCounter::GetObjectCount() {
  const std::lock_guard lock(counterLock);
  int sum = 0;
  for (const auto& [type, count] : counters) sum += count;
  return sum;
}
