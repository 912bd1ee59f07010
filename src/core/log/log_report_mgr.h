// Sends the newest log files to whoever runs the game, as one archive. Nobody waits for it: it reads a file a frame,
// and packs beside the main thread. Main thread.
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
  static constexpr std::size_t logFilesSizeLimit = 20 << 20;  // bytes in one archive

  void ReportCurNewestLogFileToServer(const std::string& uin, const std::string& openId,
                                      std::function<void(int version)> callback = {});  // when it has arrived
  static std::string GenerateUploadName(const std::string& filePrefix, const std::string& uin,
                                        const std::string& openId);

  // --- nothing here calls these
  void ReportLogFileToServer(int iVersion, const std::string& uin, const std::string& openId,
                             std::function<void(int version)> callback);
  // The current file alone. The answer, or "error:" and what went wrong.
  void ReportCurrenttLogFileToServer(const std::string& url, const std::string& errorLabels,
                                     std::function<void(const std::string&)> callback);
  void ZipLogFolder(std::function<void(const std::string& path)> savedAction);
  static void CopyStream(std::istream& input, std::ostream& output);

 private:
  using Told = std::function<void(bool arrived, const std::string& answer)>;
  using Packed = std::function<void(std::string archive)>;
  static Routine Pack(std::vector<std::string> paths, Packed then);
  static Routine Upload(std::string url, std::string archive, std::string name, Told then);
  static void Run(Routine routine);
  int iLogReportVersion = 0;
};
