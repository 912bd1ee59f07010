/*
 * Collects log files, packs them into a zip and posts it to a server or saves it in the cache
 * folder. A request is a chain of callbacks: the paths come from Diagnostic, Pack turns them into
 * an archive, and its callback starts Upload or writes the file. Both are routines, so a request
 * returns at once, and what they need later is captured by value or held by shared pointers. A
 * chain can end early, for instance with no archive to send, and then the caller's callback isn't
 * called.
 */
#include "core/log/log_report_mgr.h"

#include <atomic>
#include <filesystem>
#include <fstream>
#include <memory>
#include <sstream>
#include <thread>

#include "core/config/build.h"
#include "core/config/frame_config.h"
#include "core/config/frame_game_config.h"
#include "core/framework/resource_mgr.h"
#include "core/log/diagnostic.h"
#include "platform/clock.h"
#include "platform/device.h"
#include "platform/net/http.h"
#include "platform/thread.h"

namespace fs = std::filesystem;

constexpr int newestDays = 5, maxFiles = 300;  // of the logs that are sent

LogReportMgr& LogReportMgr::instance() {
  static LogReportMgr instance;
  return instance;
}

void LogReportMgr::Run(Routine routine) {
  // Without a root the routine is dropped: nothing is sent, and no callback is called.
  if (ResourceMgr::root) ResourceMgr::root->Run(std::move(routine));
}

void LogReportMgr::CopyStream(std::istream& input, std::ostream& output) {
  char bytes[32768];
  for (;;) {
    // The last read is usually short and sets the stream's fail state, but gcount() still counts
    // its bytes, so the loop tests the count and not the state. 70000 bytes are copied as 32768,
    // 32768 and 4464.
    input.read(bytes, sizeof bytes);
    if (input.gcount() == 0) return;  // the input has ended
    output.write(bytes, input.gcount());
  }
}

std::string LogReportMgr::GenerateUploadName(const std::string& filePrefix, const std::string& uin,
                                             const std::string& openId) {
  return filePrefix + "_" + uin + "_" + openId;
}

void LogReportMgr::ReportCurNewestLogFileToServer(const std::string& uin, const std::string& openId,
                                                  std::function<void(int)> callback) {
  const std::string name = GenerateUploadName(std::string(FrameConfig::AppName) + "_error", uin, openId);
  Run(Pack(Diagnostic::SearchNewestLogFilePath(newestDays, maxFiles), [=, this](std::string archive) {
    Run(Upload(FrameGameConfig::uploadLogUrl(), std::move(archive), name, [=, this](bool isSent, const std::string&) {
      // A failed upload is silent here. The version is read now, through the singleton, and not
      // when the request began.
      if (isSent && callback) callback(iLogReportVersion);
    }));
  }));
}

void LogReportMgr::ReportLogFileToServer(int iVersion, const std::string& uin, const std::string& openId,
                                         std::function<void(int)> callback) {
  iLogReportVersion = iVersion;
  ReportCurNewestLogFileToServer(uin, openId, std::move(callback));
}

void LogReportMgr::ReportCurrenttLogFileToServer(const std::string& url, const std::string& errorLabels,
                                                 std::function<void(const std::string&)> callback) {
  std::vector<std::string> paths;
  if (const std::string current = Diagnostic::CurrentFilePath(); !current.empty()) paths.push_back(current);
  Run(Pack(std::move(paths), [=](std::string archive) {
    Run(Upload(url, std::move(archive), errorLabels, [=](bool isSent, const std::string& replyOrError) {
      if (callback) callback(isSent ? replyOrError : "error:" + replyOrError);
    }));
  }));
}

void LogReportMgr::ZipLogFolder(std::function<void(const std::string&)> savedAction) {
  Run(Pack(Diagnostic::SearchNewestLogFilePath(newestDays, maxFiles), [=](const std::string& archive) {
    const std::string path = Folders::cache + "/ZippedLogFolder.zip";
    fs::create_directories(Folders::cache);
    std::ofstream file(path, std::ios::binary | std::ios::trunc);
    // write() may only fill the stream's buffer; flush() makes a full disk show up here, before
    // the path is handed on.
    if (!file.write(archive.data(), std::streamsize(archive.size())).flush()) throw Failure("cannot write " + path);
    savedAction(path);
  }));
}

// --- packing

static DateTime LastWritten(const fs::path& path) {  // local time, as in the name of the file
  const auto time = std::chrono::file_clock::to_sys(fs::last_write_time(path)).time_since_epoch();
  const int64_t seconds = std::chrono::duration_cast<std::chrono::seconds>(time).count();
  const DateTime utc = DateTime::Of(1970, 1, 1).AddSeconds(double(seconds));
  // The offset is asked for the moment of writing, as it can differ from today's, for example in
  // summer time.
  return {utc.ticks + Clock::Get().UtcOffsetTicks(utc.ticks)};
}

// The name in the archive has the folder of the day: "2026_05_01/09_07_00". The current log file is closed first; the
// next error opens it again.
static ZipFile ReadLog(const fs::path& path) {
  if (path == Diagnostic::CurrentFilePath()) Diagnostic::CloseLogFile();
  std::ifstream stream(path, std::ios::binary);
  std::ostringstream bytes;
  // Inserting an empty buffer sets the fail state too, so an empty file would end up here; Pack()
  // skips those beforehand.
  if (!stream || !(bytes << stream.rdbuf())) throw Failure("cannot read " + path.string());
  return {(path.parent_path().filename() / path.filename()).generic_string(), std::move(bytes).str(),
          LastWritten(path)};
}

// Reads the files, one a frame, until the archive would be too large. Another thread then packs them.
Routine LogReportMgr::Pack(std::vector<std::string> paths, PackDone onPacked) {
  const auto files = std::make_shared<std::vector<ZipFile>>();
  std::size_t total = 0;
  for (const std::string& path : paths) {
    std::error_code missing;
    const auto size = fs::file_size(path, missing);
    if (missing || size == 0) continue;
    total += size;
    // The callers pass the newest files first, so the oldest are left out. Sizes of 12, 7 and 3 MB
    // add up to 22 MB: the third file and all after it are skipped, even small ones.
    if (total > logFilesSizeLimit) break;
    try {
      files->push_back(ReadLog(path));
    } catch (const std::exception& failure) { Diagnostic::Error("readFile Exception condition={0}", failure.what()); }
    co_await NextFrame();
  }
  const auto archive = std::make_shared<std::string>();
  const auto isPacked = std::make_shared<std::atomic<bool>>(false);
  // The thread is detached and shares ownership of what it touches, so it doesn't depend on the
  // routine's life. It sets the flag last, also after a failure: the routine then finds the
  // complete archive or an empty one, and doesn't wait forever.
  std::thread([=] {
    SetThreadName("LogPacker");
    try {
      *archive = MakeZip(*files);
    } catch (...) { ReportFailure("log archive"); }
    *isPacked = true;
  }).detach();
  const auto hasPacked = [isPacked] { return bool(*isPacked); };
  co_await Until(hasPacked);
  onPacked(std::move(*archive));
}

// --- sending

Routine LogReportMgr::Upload(std::string url, std::string archive, std::string name, UploadDone onDone) {
  if (archive.empty()) co_return;
  co_await NextFrame();
  const std::string file = Build::versionName + "_" + DateTime::Now().ToString("MMddHHmmss") + "_" + name + ".zip";
  const auto post = std::make_shared<HttpPost>(
      url,
      std::vector<FormPart>{{.name = "file", .bytes = std::move(archive), .fileName = file, .type = "text/plain"}});
  const auto hasEnded = [post] { return post->Poll(); };
  co_await Until(hasEnded);
  // A reference into the post, which the shared pointer keeps alive until onDone() has returned.
  const HttpReply& reply = post->Reply();
  const bool isSent = reply.error.empty();
  onDone(isSent, isSent ? reply.body : reply.error);
}
