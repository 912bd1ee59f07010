// Uploads the newest log files as one archive. The game goes on meanwhile: this reads one file in each frame, and
// another thread packs them. Main thread.
#pragma once

#include <functional>
#include <iosfwd>
#include <string>
#include <vector>

#include "platform/engine/routine.h"
#include "platform/formats/zip.h"

class LogReportMgr {
 public:
  static LogReportMgr& instance();
  static constexpr std::size_t logFilesSizeLimit = 20 << 20;  // bytes of the files in one archive, before packing

  void ReportCurNewestLogFileToServer(const std::string& uin, const std::string& openId,
                                      std::function<void(int version)> callback = {});  // after the upload
  static std::string GenerateUploadName(const std::string& filePrefix, const std::string& uin,
                                        const std::string& openId);

  // --- nothing here calls these
  void ReportLogFileToServer(int iVersion, const std::string& uin, const std::string& openId,
                             std::function<void(int version)> callback);
  // Sends only the current file. Calls back with the server's reply, or with "error:" and the reason.
  void ReportCurrenttLogFileToServer(const std::string& url, const std::string& errorLabels,
                                     std::function<void(const std::string&)> callback);
  void ZipLogFolder(std::function<void(const std::string& path)> savedAction);
  static void CopyStream(std::istream& input, std::ostream& output);

 private:
  using UploadDone = std::function<void(bool isSent, const std::string& replyOrError)>;
  using PackDone = std::function<void(std::string archive)>;
  static Routine Pack(std::vector<std::string> paths, PackDone onPacked);
  static Routine Upload(std::string url, std::string archive, std::string name, UploadDone onDone);
  static void Run(Routine routine);  // on ResourceMgr::root
  int iLogReportVersion = 0;         // from ReportLogFileToServer; the callbacks get it back
};
