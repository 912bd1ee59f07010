#include "lobby/update/resource_update.h"

#include <algorithm>
#include <filesystem>

#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "core/config/build.h"
#include "core/config/frame_application.h"
#include "core/files/file_util.h"
#include "core/files/temporary_folder.h"
#include "core/log/diagnostic.h"
#include "lobby/update/game_update_panel.h"
#include "lobby/update/update_controller.h"
#include "net/proto_controller.h"
#include "net/qv_network.h"
#include "platform/failure.h"
#include "platform/formats/digest.h"
#include "platform/services/services.h"
#include "platform/text.h"
#include "proto/zone.h"
#include "resources/bundles/ab_manager.h"
#include "resources/bundles/qv_asset_pool.h"
#include "resources/bundles/qv_enc_util.h"
#include "resources/service/asset_service.h"

using enum ECommonText;

namespace fs = std::filesystem;
using STATE = GameUpdatePanel::STATE;

static std::string DownloadFolder() { return FrameApplication::StoragePath() + "ResUpdateCache/"; }
static fs::path BundleFolder() { return fs::path(ABManager::EXTERNAL_FOLDER()).lexically_normal().parent_path(); }

std::string ResourceUpdateManager::CONFIG_FILE_PATH() { return FrameApplication::StoragePath() + "ResUpdate.cfg"; }
void ResourceUpdateManager::clearConfigFile() { FileUtils::Delete(CONFIG_FILE_PATH()); }
uint32_t ResourceUpdateManager::GetLocalConfigFileCrc() { return FileUtils::getCRC(CONFIG_FILE_PATH()); }

// If the list of packs can't be read, the server sends a new one.
void ResourceUpdateManager::OnCreate() {
  try {
    _config.Load(CONFIG_FILE_PATH());
  } catch (const std::exception& failure) { Diagnostic::Error("{0}", failure.what()); }
}

// --- the check

void CheckVersion::CheckResourceUpdate(Callback onComplete, Callback onGetMssage, int versionNumber) {
  ResourceUpdateManager::GetModule().CheckResourceUpdate(std::move(onComplete), std::move(onGetMssage), versionNumber,
                                                         DelegateFun::LoginOutResUpdate);
}

void ResourceUpdateManager::CheckResourceUpdate(UpdateCallback onComplete, UpdateCallback onGetMssage,
                                                int versionNumber, std::function<void()> onStartDownload) {
  _versionNumber = versionNumber / FrameConfig::BaseVersionSpliter;
  Begin(eText_resourceUpdate, std::move(onComplete), std::move(onGetMssage), std::move(onStartDownload));
  send_RES_DOWNLOAD_Req();
}

void ResourceUpdateManager::send_RES_DOWNLOAD_Req() {
  constexpr int china = 0, highQuality = 1;
  DelegateFun::TempEnableReconnect();
  const auto request = Make<TMsgReqResDownload>();
  request->eLang = china;
  request->eDeviceQuality = highQuality;
  const auto list = Make<TBFileData>();  // the list of packs that this device has
  list->sFileName = "ResUpdate.cfg";
  list->sCRC = LowerCase(FormatCRC(_config.GetConfigCrc()));
  request->vecFileData = {list};
  ProtoController::SendRequest(E_MSG_ID::E_MSG_ID_RES_DOWNLOAD, request, this,
                               &ResourceUpdateManager::parse_Res_Download_Rsp, OnRefusal::CallbackHandlesError);
}

void ResourceUpdateManager::parse_Res_Download_Rsp(const TMsgReqResDownload&, const Ref<TMsgResResDownload>& rsp) {
  constexpr int listOfPacks = 6;  // a type of files
  if (!rsp) return;               // UpdateController asks the player whether to try again
  if (!OnGotMsgRsp) return;       // the update has been cancelled, or a reply has come already
  CallAndClear(OnGotMsgRsp, true);
  DelegateFun::RebackEnableReconnect();
  if (rsp->iRet != 0) return UpdateComplete(false);
  const auto& files = rsp->vecResFileData;
  const auto found = std::ranges::find_if(files, [](const auto& file) { return file->eResType == listOfPacks; });
  if (found == files.end()) return CheckUpdate();  // the list on this device is current
  RunStep([this, file = *found] {
    Download(file->sUrl, CONFIG_FILE_PATH(), file->iFileSize, ParseCRC(file->sCRC), [this] {
      _config.Clear();
      _config.Load(CONFIG_FILE_PATH());
      CheckUpdate();
    });
  });
}

int ResourceUpdateManager::InstalledVersion() const {
  const int versionInPackage = QVAssetPool::Instance().ResourceVersion;  // came with the application
  return versionInPackage > 0 ? std::max(versionInPackage, QVAssetPool::DownloadedVersion()) : 0;
}

void ResourceUpdateManager::CheckUpdate() {
  const FullConfig* const newest = _config.FindFullConfig(_versionNumber);
  if (!newest) return UpdateComplete(false);
  NewResourceVersion = newest->MaxVersion;
  const int installed = InstalledVersion();
  const bool isUnknown = installed < 1, isCurrent = installed >= NewResourceVersion;
  if (isUnknown || isCurrent) return UpdateComplete(false);
  StartUpdate();
}

bool ResourceUpdateManager::CheckResourceCRC(const std::string& requiredVersions) const {
  for (const std::string_view entry : Split(requiredVersions, ',')) {
    const auto parts = Split(entry, ':');
    if (parts.size() != 2 || ParseInt(parts[0]) != _versionNumber) continue;
    const int installed = InstalledVersion();
    return installed > 0 && ParseInt(parts[1]).value_or(0) > installed;
  }
  return false;
}

void ResourceUpdateManager::ShowTips() {
  // "5MB", "0.5MB" or "0.05MB".
  constexpr int KiB = 1024, MiB = 1024 * KiB;
  const int installed = InstalledVersion();
  const int size = _config.GetDownloadSize(_versionNumber, installed);
  const float sizeInMiB = float(size) / MiB;
  const std::string sizeText =
      size > MiB ? Format("{0}MB", int(sizeInMiB)) : Format(size > 100 * KiB ? "{0:F1}MB" : "{0:F2}MB", sizeInMiB);
  questionId = App_Panel::Instance().ShowCommonPopPanel(
      CommonText(_config.FindIncConfig(_versionNumber, installed) ? eText_incrementUpdate : eText_resourceUpdate),
      Format(CommonText(eText_newResTips), sizeText), [this] { StartUpdate(); });
}

// --- the download

void ResourceUpdateManager::RunStep(const std::function<void()>& step) {
  lastStep = step;
  try {
    step();
  } catch (const std::exception& failure) {
    Diagnostic::Error("{0}", failure.what());
    OnFailed(CommonText(eText_updateFailTips));
  }
}

void ResourceUpdateManager::OnFailed(const std::string& why) {
  questionId = App_Panel::Instance().ShowCommonPopPanel(
      "", why, [this] { RunStep(std::function(lastStep)); }, [this] { UpdateComplete(false); });
}

void ResourceUpdateManager::Download(const std::string& url, const std::string& path, int size, uint32_t crc,
                                     std::function<void()> onDownloaded) {
  DownloadUpdate(
      download, {.fileURL = url, .destPath = path, .totalSize = size, .verifyCRC = crc},
      [this, onDownloaded = std::move(onDownloaded)](int) { RunStep(onDownloaded); },
      [this](const std::string& why) { OnFailed(why); });
}

void ResourceUpdateManager::StartUpdate() {
  const FullConfig* const full = _config.FindFullConfig(_versionNumber);
  if (!full) return UpdateComplete(false);
  CallAndClear(OnStartDownload);
  RunStep([this, full = *full] {
    const IncConfig* const increment = _config.FindIncConfig(_versionNumber, InstalledVersion());
    const std::string& crc = increment ? increment->Crc : full.FullResourceCrc;
    const Pack pack{.isIncrement = bool(increment),
                    .url = increment ? increment->Url : full.FullResourceUrl,
                    .path = DownloadFolder() + crc + ".zip",
                    .crc = ParseCRC(crc),
                    .size = increment ? increment->Size : full.FullResourceSize};
    // A pack may contain code, so it is never installed unchecked.
    if (pack.crc == 0) throw Failure("a pack without a check sum: " + pack.url);
    const bool isDownloaded = FileUtils::getCRC(pack.path) == pack.crc;  // by an earlier attempt
    if (isDownloaded) return Install(pack);
    Download(pack.url, pack.path, pack.size, pack.crc, [=, this] { Install(pack); });
  });
}

// --- the installation

// Unzip() blocks the main thread. So it runs in a later frame, when the player can already see that files are unpacked.
void ResourceUpdateManager::Install(const Pack& pack) {
  GameUpdatePanel::SetProgressInfo(STATE::UNZIP, pack.size, pack.size);
  installTween = &Tween::Start(this).Wait(0).Call([=, this] { RunStep([=, this] { Unzip(pack); }); }).Unscaled();
}

// Moves newFolder to `target`, and the old folder there to `backup`. If newFolder can't be moved, `target` stays as it
// was.
static void ReplaceFolder(const fs::path& target, const fs::path& newFolder, const fs::path& backup) {
  fs::rename(target, backup);
  std::error_code error;
  fs::rename(newFolder, target, error);
  if (!error) return;
  fs::rename(backup, target);
  throw fs::filesystem_error("cannot replace the bundles", newFolder, target, error);
}

// Unpacks the pack into another folder first, so that a damaged pack leaves the installed bundles alone. The version
// number is deleted first and written last: if the client ends in between, the next check updates again.
void ResourceUpdateManager::Unzip(const Pack& pack) {
  const fs::path target = BundleFolder();
  const TemporaryFolder temporary(target.string() + ".new");
  const fs::path unpacked = temporary.path / "new";
  fs::create_directories(unpacked);
  FileUtils::ExtractZipFile(pack.path, unpacked.string());

  // The game has to restart if the pack has a file with the name "restart", or new code.
  bool needsRestart = fs::remove(unpacked / "restart");
  const std::string codeFile = (unpacked / GameEnvironment::Instance().assemblyFile).string();
  if (const auto code = FileUtils::getDataFromFile(codeFile)) {
    FileUtil::FsWriteAllText(GameEnvironment::AssemblyPath(), *code);  // not moved: it may be another disk
    fs::remove(codeFile);
    needsRestart = true;
  }

  // Moves the bundles to their place.
  fs::create_directories(target);
  fs::remove(QVAssetPool::VersionFile());
  if (pack.isIncrement)
    FileUtils::MoveAll(unpacked.string(), target.string());
  else
    ReplaceFolder(target, unpacked, temporary.path / "old");
  const std::string removals = (target / "remove.txt").string();  // the bundles that the new version no longer has
  FileUtils::removeFileList(removals, target.string());
  fs::remove(removals);
  FileUtil::FsWriteAllText(QVAssetPool::VersionFile(), std::to_string(NewResourceVersion));

  // Loads the new bundles, now or after a restart.
  GameUpdatePanel::SetProgressInfo(STATE::RELOAD);
  if (!needsRestart) {
    installTween = &Tween::Start(this).Wait(0.2).Call([this] { Reload(); }).Unscaled();
    return;
  }
  const auto restart = [] {
    if (!Build::IsAndroid()) return FrameApplication::Quit(0);
    Native::RestartApplication();
    Services::phone->Restart(0);  // without a delay
  };
  // A player who doesn't want to restart goes on with the bundles that are loaded.
  questionId = App_Panel::Instance().ShowCommonPopPanel(CommonText(eText_EquipTips), CommonText(eText_resUpdateRestat),
                                                        restart, [this] { UpdateComplete(true); });
}

// Closes all bundles, so that the new ones are opened from now on.
void ResourceUpdateManager::Reload() {
  if (AssetService* const service = Services::GetService<AssetService>()) {
    service->UnloadAssetBundleManager();
    service->UnloadAssetService();
  }
  if (ABManager* const bundles = ABManager::Instance()) {
    bundles->UnloadUnusedBundle();
    bundles->RemoveAll();
    const auto manifest = bundles->LoadManifestExternal(ABManager::PlatformFolder());
    if (!manifest) Diagnostic::Error("the new pack does not describe its bundles");
    ABManager::SetManifestFrom(manifest, true);  // true: for the downloaded bundles
  }
  if (NetworkStateHandler* const handler = NetWorkMgr::GetNetStateHandler()) handler->RemoveAllListener();
  GameUpdatePanel::SetProgressInfo(STATE::REINIT);
  UpdateComplete(true);
}

// --- the end

void ResourceUpdateManager::UpdateComplete(bool changed) {
  FileUtils::DeletedDirectory(DownloadFolder());
  CallAndClear(OnComplete, changed);
}

void ResourceUpdateManager::ClearData() {
  if (OnGotMsgRsp) DelegateFun::RebackEnableReconnect();
  UpdateManager::ClearData();
  lastStep = {};
}
