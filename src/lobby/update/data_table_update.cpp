#include "lobby/update/data_table_update.h"

#include <filesystem>

#include "battle/world/config_mgr.h"
#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "core/config/frame_application.h"
#include "core/files/file_util.h"
#include "core/files/temporary_folder.h"
#include "core/framework/resource_mgr.h"
#include "core/log/diagnostic.h"
#include "lobby/bag/neutral_module.h"
#include "lobby/update/game_update_panel.h"
#include "net/proto_controller.h"
#include "platform/failure.h"
#include "platform/formats/digest.h"
#include "proto/enums.h"
#include "proto/zone.h"
#include "shell/app/game_boot.h"

using enum ECommonText;

namespace fs = std::filesystem;
using enum E_MSG_ID;
using STATE = GameUpdatePanel::STATE;

static std::string UnpackFolder() { return FrameApplication::StoragePath() + "ClientDataTable/china/"; }
static std::string ArchivePath() { return UnpackFolder() + "all_table_data.zip"; }

// --- the check

void DataTableUpdateManager::CheckDataTableUpdate(UpdateCallback onComplete, UpdateCallback onGotMsgRsp,
                                                  std::function<void()> onStartDownload) {
  Begin(eText_configUpdate, std::move(onComplete), std::move(onGotMsgRsp), std::move(onStartDownload));
  send_B_FILE_Req();
}

void DataTableUpdateManager::send_B_FILE_Req() { SendRequest(&DataTableUpdateManager::parse_B_FILE_Download_Rsp); }

void DataTableUpdateManager::SendRequest(ReplyHandler then) {
  constexpr int china = 0, highQuality = 1;
  const auto request = Make<TMsgReqResDownload>();
  request->eLang = china;
  request->eDeviceQuality = highQuality;
  ProtoController::SendRequest(E_MSG_ID_RES_DOWNLOAD, request, this, then, OnRefusal::CallbackHandlesError);
}

void DataTableUpdateManager::parse_B_FILE_Download_Rsp(const TMsgReqResDownload&, const Ref<TMsgResResDownload>& rsp) {
  if (!rsp) return;          // UpdateController asks the player whether to try again
  if (!OnGotMsgRsp) return;  // the update has been cancelled, or a reply has come already
  const auto found = FindUpdate(*rsp);
  CallAndClear(OnGotMsgRsp, found.has_value());
  if (found) return StartUpdate(*found);
  if (isReloadPending) Reload();
  CallAndClear(OnComplete, false);
}

// Returns the first tables in the reply that have to be downloaded. Reads all check sums, also behind these tables, so
// that a damaged reply throws.
std::optional<DataTableUpdateManager::Update> DataTableUpdateManager::FindUpdate(const TMsgResResDownload& rsp) {
  std::optional<Update> found;
  for (const auto& file : rsp.vecResFileData) {
    if (file->eResType != E_RES_PKG_TYPE_CONF) continue;
    const Update offered{file->sUrl, ParseCRC(file->sZipCRC), ParseCRC(file->sCRC), file->iFileSize};
    const bool hasOtherTables = CheckDataTableCRC(offered.blobCRC);
    if (!found && hasOtherTables) found = offered;
  }
  if (found && ReturnToPackedTables(found->blobCRC)) return {};
  return found;
}

// After an update of the application, the offered tables may have come with it, while the device still has older ones
// that were downloaded. Returns false if the offered tables are other ones.
bool DataTableUpdateManager::ReturnToPackedTables(uint32_t offeredCRC) {
  if (offeredCRC != getResourcesCRC(FrameApplication::DATATABLE_FILE_PATH_LOCAL)) return false;
  std::error_code error;
  fs::remove(FrameApplication::DATATABLE_FILE_PATH(), error);
  if (error) return false;
  _B_FILE_CRC = 0;
  isReloadPending = true;
  return true;
}

// The check sum of the tables on this device. All tables are in one file, the "B_FILE". If the downloaded file can't be
// read, the sum is 0, so that the file is downloaded again.
uint32_t DataTableUpdateManager::B_FILE_CRC() {
  if (_B_FILE_CRC != 0) return _B_FILE_CRC;
  const std::string downloaded = FrameApplication::DATATABLE_FILE_PATH();
  constexpr int64_t start = 0, toTheEnd = INT64_MAX;
  if (FileUtils::Exists(downloaded))
    FileUtils::TryGetCRC(downloaded, _B_FILE_CRC, start, toTheEnd);
  else
    _B_FILE_CRC = getResourcesCRC(FrameApplication::DATATABLE_FILE_PATH_LOCAL);
  return _B_FILE_CRC;
}

uint32_t DataTableUpdateManager::getResourcesCRC(const std::string& path) {
  const auto bytes = ResourceMgr::LoadTextBytes(path);
  return bytes ? Crc32(*bytes) : 0;
}

// --- the download

void DataTableUpdateManager::StartUpdate(Update found) {
  update = std::move(found);
  CallAndClear(OnStartDownload);
  StartDownload();
}

void DataTableUpdateManager::StartDownload() {
  constexpr int byFileSize = -1;  // a large file gets more threads
  DownloadUpdate(
      download,
      {.fileURL = update.url,
       .destPath = ArchivePath(),
       .totalSize = update.size,
       .max_thread_count = byFileSize,
       .verifyCRC = update.archiveCRC},
      [this](int size) {
        GameUpdatePanel::SetProgressInfo(STATE::UNZIP, size, size);
        Install();
      },
      [this](const std::string& why) { OnDownloaded(why); });
}

// Unzip() blocks the main thread. So it runs in a later frame, when the player can already see that files are unpacked.
void DataTableUpdateManager::Install() {
  installTween = &Tween::Start(this)
                      .Wait(0)
                      .Call([this] { unzipError = Unzip(); })
                      .Wait(0.2)
                      .Call([this] { OnDownloaded(unzipError); })
                      .Unscaled();
}

// Unpacks the archive into another folder, and replaces the old tables only if the new ones are complete.
std::string DataTableUpdateManager::Unzip() {
  std::string why = CommonText(eText_updateFailTips);
  try {
    const int64_t size = FileUtils::GetExtractedZipSize(ArchivePath());
    if (const DiskSpace space(ArchivePath()); !space.Fits(size)) {
      why = space.MissingSpaceText(size);
      throw Failure("no room for the new data");
    }
    const TemporaryFolder unpacked(FrameApplication::StoragePath() + "ClientDataTable/new");
    FileUtils::ExtractZipFile(ArchivePath(), unpacked.path.string());
    fs::remove(ArchivePath());
    const fs::path blob = unpacked.path / fs::path(FrameApplication::DATATABLE_FILE_PATH()).filename();
    if (FileUtils::getCRC(blob.string()) != update.blobCRC) throw Failure("the new data are not what they should be");
    fs::rename(blob, FrameApplication::DATATABLE_FILE_PATH());
  } catch (const std::exception& failure) {
    Diagnostic::Error("{0}", failure.what());
    std::error_code ignored;
    fs::remove(ArchivePath(), ignored);  // it may be damaged, and the next one may need the space
    return why;
  }
  GameUpdatePanel::SetProgressInfo(STATE::RELOAD);
  return "";
}

// False while the player is in the game: the battle reads the tables, and all devices of a team need the same ones.
// After the log-out, the next check loads the new ones.
static bool CanReload() {
  const CGameBoot& boot = *CGameBoot::Instance();
  return !boot.Launcher() && !boot.IsSwitching();
}

void DataTableUpdateManager::CheckAgain() { SendRequest(&DataTableUpdateManager::OnCheckedAgain); }

void DataTableUpdateManager::OnCheckedAgain(const TMsgReqResDownload&, const Ref<TMsgResResDownload>& rsp) {
  const bool hasList = rsp && (rsp->iRet == 0 || rsp->iRet == E_SVR_RET_RES_FILE_NOT_FOUND);  // not found: an empty one
  if (!hasList) return OnDownloaded(CommonText(eText_updateFailTips));
  if (const auto found = FindUpdate(*rsp)) return StartUpdate(*found);
  if (isReloadPending && CanReload()) Reload();
}

void DataTableUpdateManager::OnDownloaded(const std::string& failure) {
  const bool hasNewTables = failure.empty();
  _B_FILE_CRC = 0;
  if (!hasNewTables) Diagnostic::Error("DataTable Download failed");
  isReloadPending |= hasNewTables;
  if (CanReload()) {
    if (hasNewTables)
      Reload();
    else
      questionId = App_Panel::Instance().ShowCommonPopPanel("", failure, [this] { CheckAgain(); });
  }
  CallAndClear(OnComplete, hasNewTables);
}

// Loads the new tables, and everything that the client has read from the old ones at its start.
void DataTableUpdateManager::Reload() {
  isReloadPending = false;
  DataTableMgr::Instance().Init(true);  // true: reads the downloaded copy, if there is one
  CDTMgr::Instance().Reset();
  ConfigMgr::Get().CallAwake();
  Neutral_Module::ReadCreatures();
}

void DataTableUpdateManager::ClearData() {
  UpdateManager::ClearData();
  _B_FILE_CRC = 0;
}
