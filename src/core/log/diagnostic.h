// The log of the whole client. Errors go to files, one folder a day, and to a callback; Log and Warn write nothing.
#pragma once

#include <functional>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "platform/shared_handlers.h"
#include "platform/text.h"

// Newest first, by the time at which a file was made.
struct DateCompareFileInfo {
  static int Compare(const std::string& fi1, const std::string& fi2);

  // --- nothing here calls these
  static int CompareAscend(const std::string& fi1, const std::string& fi2) { return Compare(fi2, fi1); }
};

// The last messages in memory, as many as fit. Nothing fills it: FrameConfig has the switch.
class LogQueue {
 public:
  std::string writeToStream() const;  // newest first

  // --- nothing here calls these
  void PushBack(bool send, int16_t cmd, std::string bytes);

 private:
  struct LogMsg {
    int16_t size, cmd;
    int32_t time;
    std::string bytes;
  };
  void Dequeue();
  static constexpr int _limit = 18432;
  mutable std::mutex lock;
  std::vector<LogMsg> queue;
  int _currSize = 0;
};

class Diagnostic {
 public:
  using TextCallback = std::function<void(const std::string&)>;
  static void Init(TextCallback errorCB);     // gets the text of each error; null: nobody does
  static void SetLogPath(std::string sPath);  // ends with a separator. The log begins anew there

  template <class... Args>
  static void Log(const Args&...) {}
  template <class... Args>
  static void Warn(const Args&...) {}
  template <class... Args>
  static void Assert(bool, const Args&...) {}
  static void Assert(bool condition, const char* assertString, bool);

  // Never fails its caller: a format that the arguments do not fill is written as it stands.
  template <class... Args>
  static void Error(std::string_view format, const Args&... args) {
    WriteError(Fill(format, {TextArg(args)...}));
  }

  static std::string CurrentFilePath();
  static void CloseLogFile();  // the next record opens it again
  static void Shutdown();      // nothing more is written in this run

  static inline SharedHandlers<const std::string&, const std::string&> NotifyErrorReport;  // of the download
  static void ReportError(const std::string& error, const std::string& msg) { NotifyErrorReport(error, msg); }

  static std::vector<std::string> GetNewestLogFolders();
  static std::vector<std::string> SearchNewestDateLogFile(int iDayCount);
  static std::vector<std::string> SearchNewestLogFilePath(int dayCount, int fileLimit);

  static constexpr int MAX_LOG_FOLDER_COUNT = 3;

  // --- nothing here calls these
  template <class... Args>
  static void Fatal(std::string_view format, const Args&... args) {
    WriteFatal(Fill(format, {TextArg(args)...}));
  }
  static void SaveMsg(int msgID, std::string_view logBytes, bool send);
  static void CloseAndResetLogFile();
  static std::string WriteQueueToStream();
  static std::string LogFilesToZipStream(int day, int count);

 private:
  static std::string Fill(std::string_view format, const std::vector<TextArg>& args);
  static void WriteError(const std::string& message);
  static void WriteFatal(const std::string& message);
};

// Counts the living objects of a kind.
class ObjectCounter {
 public:
  static void SetActive(bool active);

  // --- nothing here calls these
  static void AddInstance(const std::type_info& type);
  static void RemoveInstance(const std::type_info& type);
  static int GetObjectCount();
};
