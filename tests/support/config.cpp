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

void LoadConfig(std::string_view rows) {
  Assets::AddFile(FrameApplication::DATATABLE_FILE_PATH_LOCAL, WriteConfigBlob(rows));
  DataTableMgr::Instance().Init(false);
  CDTMgr::Instance().Reset();
}

std::string SampleGameFolder() { return CONTENT; }

void LoadSampleGame() {
  Assets::ClearAddedFiles();
  Assets::SetRoot(SampleGameFolder());
  DataTableMgr::Instance().Init(false);
  CDTMgr::Instance().Reset();
}

void AddToSampleGame(std::string_view rows) {
  const auto packed = Assets::ReadBytes(FrameApplication::DATATABLE_FILE_PATH_LOCAL);
  Assets::AddFile(FrameApplication::DATATABLE_FILE_PATH_LOCAL, packed.value() + WriteConfigBlob(rows));
  DataTableMgr::Instance().Init(false);
  CDTMgr::Instance().Reset();
}

static std::mutex mutex;
static std::vector<std::string> errors;

ErrorLog::ErrorLog() {
  Take();
  Diagnostic::Init([](const std::string& record) {
    const std::lock_guard lock(mutex);
    errors.push_back(record.substr(record.find("]: ") + 3));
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
