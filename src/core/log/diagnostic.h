// The log of the whole client. Errors go to files, in one folder for each day, and to a callback. Traces only go to the
// files. Log and Warn do nothing.
#pragma once

#include <functional>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "platform/concurrent_handlers.h"
#include "platform/text.h"

// Compares files by the time of their creation, for sorting: 1 if the first is older, -1 if it is newer.
struct DateCompareFileInfo {
  static int Compare(const std::string& fi1, const std::string& fi2);

  // --- nothing here calls these
  static int CompareAscend(const std::string& fi1, const std::string& fi2) { return Compare(fi2, fi1); }
};

// Keeps the newest network messages in memory, up to 18 KB. Nothing here fills it.
class LogQueue {
 public:
  std::string writeToStream() const;  // all messages, the newest first

  // --- nothing here calls these
  void PushBack(bool send, int16_t cmd, std::string bytes);

 private:
  struct LogMsg {
    int16_t size;  // of bytes, plus 8 for the other fields
    int16_t cmd;   // the message's id, or for a received message, minus its id; 0: no message
    int32_t time;  // since the first message, in 100 ns; overflows after 3.5 minutes
    std::string bytes;
  };
  void Dequeue();
  static constexpr int _limit = 18432;  // of _currSize
  mutable std::mutex lock;
  std::vector<LogMsg> queue;
  int _currSize = 0;  // bytes
};

class Diagnostic {
 public:
  using TextCallback = std::function<void(const std::string&)>;
  static void Init(TextCallback errorCB);     // called with the text of each error; may be null
  static void SetLogPath(std::string sPath);  // ends with "/". Begins a new log there

  template <class... Args>
  static void Log(const Args&...) {}
  template <class... Args>
  static void Warn(const Args&...) {}
  template <class... Args>
  static void Assert(bool, const Args&...) {}
  static void Assert(bool condition, const char* assertString, bool);  // if it is false, prints the text

  // Never throws. If the format and the arguments don't fit, it writes the format as it is.
  template <class... Args>
  static void Error(std::string_view format, const Args&... args) {
    WriteError(FormatText(format, {TextArg(args)...}));
  }
  // As Error(), but without the callback: for what is no error, but helps to understand the errors around it.
  template <class... Args>
  static void Trace(std::string_view format, const Args&... args) {
    WriteTrace(FormatText(format, {TextArg(args)...}));
  }

  static std::string CurrentFilePath();
  static void CloseLogFile();  // the next record opens it again
  static void Shutdown();      // ends the log of this run

  // Errors of downloads. Nothing here listens.
  static inline ConcurrentHandlers<const std::string&, const std::string&> NotifyErrorReport;
  static void ReportError(const std::string& error, const std::string& msg) { NotifyErrorReport(error, msg); }

  // Paths, the newest first.
  static std::vector<std::string> GetNewestLogFolders();                                 // one for each day
  static std::vector<std::string> SearchNewestDateLogFile(int iDayCount);                // the newest of these folders
  static std::vector<std::string> SearchNewestLogFilePath(int dayCount, int fileLimit);  // up to fileLimit + 2 files

  static constexpr int MAX_LOG_FOLDER_COUNT = 3;  // older ones are deleted with the first record of a run

  // --- nothing here calls these
  template <class... Args>
  static void Fatal(std::string_view format, const Args&... args) {
    WriteFatal(FormatText(format, {TextArg(args)...}));
  }
  static void SaveMsg(int msgID, std::string_view logBytes, bool send);  // send: the client has sent it
  static void CloseAndResetLogFile();                                    // the next record begins a new file
  static std::string WriteQueueToStream();
  static std::string LogFilesToZipStream(int day, int count);  // up to `count` files of the newest days, as an archive

 private:
  static std::string FormatText(std::string_view format, const std::vector<TextArg>& args);
  static void WriteTrace(const std::string& message);
  static void WriteError(const std::string& message);
  static void WriteFatal(const std::string& message);
};

// Counts the objects of each class. Nothing here calls it.
class ObjectCounter {
 public:
  static void SetActive(bool active);  // false: AddInstance and RemoveInstance do nothing
  static void AddInstance(const std::type_info& type);
  static void RemoveInstance(const std::type_info& type);
  static int GetObjectCount();
};
