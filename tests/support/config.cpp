#include "support/config.h"

#include <mutex>
#include <utility>

#include "config/content_writer.h"
#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "core/config/frame_application.h"
#include "core/log/diagnostic.h"
#include "platform/engine/assets.h"
#include "support/failures.h"

// Reads the packed data again. The tables are built from it.
static void ReadPackedData() {
  constexpr bool prefersDownloadedCopy = false;
  DataTableMgr::Instance().Init(prefersDownloadedCopy);
  CDTMgr::Instance().Reset();
}

void LoadConfig(std::string_view rows) {
  Assets::AddFile(FrameApplication::DATATABLE_FILE_PATH_LOCAL, WriteConfigBlob(rows));
  ReadPackedData();
}

std::string SampleGameFolder() { return CONTENT; }

void LoadSampleGame() {
  Assets::ClearAddedFiles();
  Assets::SetRoot(SampleGameFolder());
  ReadPackedData();
}

void AddToSampleGame(std::string_view rows) {
  // The data are a message of protocol buffers. Two of them behind each other have the rows of both.
  const auto packed = Assets::ReadBytes(FrameApplication::DATATABLE_FILE_PATH_LOCAL);
  Assets::AddFile(FrameApplication::DATATABLE_FILE_PATH_LOCAL, packed.value() + WriteConfigBlob(rows));
  ReadPackedData();
}

static std::mutex mutex;
static std::vector<std::string> errors;

ErrorLog::ErrorLog() {
  Take();  // those of an earlier log that its test didn't want to know
  Diagnostic::Init([](const std::string& record) {
    constexpr std::string_view endOfTime = "]: ";
    const std::lock_guard lock(mutex);
    errors.push_back(record.substr(record.find(endOfTime) + endOfTime.size()));
  });
  RecordFailures();  // again, since Diagnostic::Init has replaced onFailure
}
ErrorLog::~ErrorLog() {
  Diagnostic::Init(nullptr);
  RecordFailures();
}
std::vector<std::string> ErrorLog::Take() {
  const std::lock_guard lock(mutex);
  return std::exchange(errors, {});
}
