/*
 * Takes a new application package from the server's answer to the phone's installer.
 * PackageUpdateManager keeps the answer, asks the player and creates a PackageDownloader for each
 * attempt; the downloader fetches the package, marks it, compares its check sum and hands it over.
 * Its files are named after the package's check sum, so a later run can go on from the stage whose
 * file exists. Check sums and patches are computed in threads, whose callbacks hold only weak
 * references and do nothing once the downloader is gone. Errors come back through onFailed to a
 * dialog, and trying again starts with a new downloader.
 */
#include "lobby/update/package_update.h"

#include <algorithm>
#include <filesystem>

#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "core/config/build.h"
#include "core/config/frame_application.h"
#include "core/files/file_util.h"
#include "core/log/diagnostic.h"
#include "lobby/login/login_module.h"
#include "lobby/update/binary_patch.h"
#include "lobby/update/update_controller.h"
#include "platform/failure.h"
#include "platform/formats/digest.h"
#include "platform/services/services.h"
#include "platform/text.h"
#include "proto/enums.h"

using enum ECommonText;

// The slash at the end is needed, because file names are appended directly. All files of this
// update are in this folder, so Clear() removes them together.
static std::string Folder() { return FrameApplication::StoragePath() + "PkgUpgradeCache/"; }

// --- the package

PackageDownloader::PackageDownloader(const GameClient::TPkgVerConfigRsp& package, InstalledCallback onInstall,
                                     FailedCallback onFailed)
    : package(package), onInstall(std::move(onInstall)), onFailed(std::move(onFailed)) {
  // The check sum isn't parsed for a page, so an answer that only has an address may leave it out.
  if (IsWebPage()) return;
  // The check sum in the name keeps packages apart: a file left over from another package has
  // another name and is not taken for this one.
  _fullPackagePath = Folder() + FormatCRC(ParseCRC(package.sClientPkgCRC)) + ".apk";
  _fullPackagePathUncomment = _fullPackagePath + ".uncomment";
  _incrementPackagePath = Folder() + FormatCRC(ParseCRC(package.sClientPkgCRC)) + ".patchFile";
}

bool PackageDownloader::IsWebPage() const { return Build::IsIOS() || package.iClientPkgSize < 1; }

void PackageDownloader::Clear() { FileUtils::DeletedDirectory(Folder()); }

// Passes the same number as progress and as total, so the bar is full after a download. For a
// package of an earlier run both are 0, and the bar is empty.
void PackageDownloader::Show(STATE state) const {
  GameUpdatePanel::SetProgressInfo(state, downloadedBytes, downloadedBytes);
}

// Starts at the latest stage that is already reached: the marked package only has to be checked,
// the unmarked one has to be marked first, and without either the download begins.
void PackageDownloader::StartDownload() {
  if (IsWebPage()) {
    // Any other address, also an empty one, throws. PackageUpdateManager::StartUpdate() catches
    // this and shows the error dialog.
    if (!package.sUpdateURL.starts_with("https://") && !package.sUpdateURL.starts_with("http://"))
      throw Failure("no address of a page: " + package.sUpdateURL);
    Services::phone->OpenURL(package.sUpdateURL);
    // The update counts as done here, because what the player does on the page can't be followed.
    return onInstall();
  }
  if (FileUtils::Exists(_fullPackagePath)) return InstallIfValid(PackageOrigin::EarlierRun);
  if (!FileUtils::Exists(_fullPackagePathUncomment)) return DownloadFullPackage();
  ResetComment();  // the earlier run ended before this
  InstallIfValid(PackageOrigin::EarlierRun);
}

void PackageDownloader::DownloadFullPackage() {
  DownloadUpdate(
      download,
      {.fileURL = package.sUpdateURL,
       .destPath = _fullPackagePathUncomment,
       .totalSize = package.iClientPkgSize,
       .verifyCRC = ParseCRC(package.sClientPkgCRC)},
      [this](int size) {
        // Must be set before InstallIfValid(), whose Show() reads it.
        downloadedBytes = size;
        ResetComment();
        InstallIfValid(PackageOrigin::JustDownloaded);
      },
      onFailed);
}

// Each store marks its copy of the package with a comment. The new package gets the mark of the installed one.
void PackageDownloader::ResetComment() {
  // Takes the comment from the installed package and writes the result to a new file, so the
  // download itself stays available as a source.
  BinaryPatchUtility::ResetComment(Services::phone->PackagePath(), _fullPackagePathUncomment, _fullPackagePath);
  // A missing result is only logged here. The callers go on to InstallIfValid(), which decides
  // what happens next.
  if (!FileUtils::Exists(_fullPackagePath)) Diagnostic::Error("ResetComment error");
}

bool PackageDownloader::CheckCompositePackageCRC(uint32_t compositeCrc) const {
  return compositeCrc == ParseCRC(package.sClientPkgCRC);
}

void PackageDownloader::InstallIfValid(PackageOrigin origin) {
  Show(STATE::CHECK_CRC);
  BsdiffDelegate::delegate_GetModifiedCRCInThread(_fullPackagePath, [self = Weak(this), origin](uint32_t crc) {
    if (!self) return;
    if (self->CheckCompositePackageCRC(crc)) return self->Setup();
    // Without this, the next StartDownload() would find the same damaged file and begin with it
    // again.
    std::filesystem::remove(self->_fullPackagePath);
    // A file of an earlier run gets one new download. That download comes back here as
    // JustDownloaded and then fails, so a wrong package on the server can't cause an endless loop.
    if (origin == PackageOrigin::EarlierRun) return self->DownloadFullPackage();
    Diagnostic::Error("the new package is damaged: {0}", FormatCRC(crc));
    self->onFailed(CommonText(eText_updateFailTips));
  });
}

// Reports success as soon as the package has been handed over; it doesn't look at the result of
// the installation.
void PackageDownloader::Setup() {
  Show(STATE::SETUP);
  Services::phone->InstallPackage(_fullPackagePath);
  onInstall();
}

// --- the patch

void PackageDownloader::CheckLocalPackageCRC(const std::string& crc) { CRCCheckThread(ParseCRC(crc)); }

void PackageDownloader::CRCCheckThread(uint32_t crc) {
  Show(STATE::CHECK_CRC);
  const auto compare = [self = Weak(this), crc](uint32_t installed) {
    if (!self) return;
    self->Show(STATE::NONE);
    // A patch only fits the exact package that it was made from, so any difference in the
    // installed one leads to the full download.
    if (installed != crc) return self->DownloadFullPackage();
    if (FileUtils::Exists(self->_incrementPackagePath)) self->Patch();
  };
  BsdiffDelegate::delegate_GetModifiedCRCInThread(Services::phone->PackagePath(), compare);
}

void PackageDownloader::Patch() {
  // The package is built under a temporary name, because StartDownload() takes a file at
  // _fullPackagePath for a finished one. OnPatched() forms the same name again, so both must
  // change together.
  const std::string composite = _fullPackagePath + ".compositeTmp";
  Show(STATE::PATCH);
  BsdiffDelegate::delegate_PatchInThread({Services::phone->PackagePath(), composite, _incrementPackagePath},
                                         [self = Weak(this)](uint32_t crc) {
                                           if (self) self->OnPatched(crc);
                                         });
}

void PackageDownloader::OnPatched(uint32_t crc) {
  const std::string composite = _fullPackagePath + ".compositeTmp";
  Show(STATE::NONE);
  if (CheckCompositePackageCRC(crc)) {
    // Gets its final name only after its check sum has proved right.
    std::filesystem::rename(composite, _fullPackagePath);
    return Setup();
  }
  Diagnostic::Error("the patch does not lead to the new package: {0}", FormatCRC(crc));
  std::filesystem::remove(composite);
  // The same patch would give the same wrong result next time, so it is deleted together with what
  // it produced.
  std::filesystem::remove(_incrementPackagePath);
  DownloadFullPackage();
}

// Compares the size that the patch code reports with the size of the whole package: 50 MB of 200
// MB gives 0.25. A size below 1 would make the division meaningless, so it gives 0.
float PackageDownloader::GetPatchProgress() const {
  if (package.iClientPkgSize < 1) return 0;
  return std::min(1.0f, float(BsdiffDelegate::delegate_GetCompositeSize()) / float(package.iClientPkgSize));
}

// --- the check

void CheckVersion::CheckPackageUpdate(Callback onComplete, Callback onGetMssage) {
  PackageUpdateManager::GetModule().CheckPackageUpdate(std::move(onComplete), std::move(onGetMssage),
                                                       DelegateFun::LoginOutPkgUpdate);
}

void PackageUpdateManager::CheckPackageUpdate(UpdateCallback onComplete, UpdateCallback onGetMssage,
                                              std::function<void()> onStartDownload) {
  Begin(eText_versionUpdate, std::move(onComplete), std::move(onGetMssage), std::move(onStartDownload));
  send_PKG_DOWNLOAD_Req();
}

void PackageUpdateManager::send_PKG_DOWNLOAD_Req() {
  // Set before sending, so that a reply which arrives during Send() is already expected. It also
  // records that TempEnableReconnect() has to be undone, either by the reply or by ClearData().
  _waitForServer = true;
  DelegateFun::TempEnableReconnect();  // until the reply, the client reconnects by itself
  if (Send)                            // not set as long as no server knows the versions
    Send({.sCltVersion = Build::versionName,
          .sSubChannel = "*",
          .eLang = RouterClient::china,
          .sOpenID = Login_Module::OpenId});
}

void PackageUpdateManager::parse_Pkg_Download_Rsp(const GameClient::TPkgVerConfigRsp& rsp) {
  CallAndClear(OnGotMsgRsp, false);
  // A reply that nobody waits for any more, such as a second one or one after ClearData(), ends
  // here, so RebackEnableReconnect() runs once for each request.
  if (!_waitForServer) return;
  _waitForServer = false;
  DelegateFun::RebackEnableReconnect();
  // Has to be stored before the dialog opens: the dialogs and StartUpdate() read it, not the
  // reply.
  _pkgVersionConfig = rsp;
  switch (rsp.iUpdateFlag) {
    case E_CLIENT_VERSION_UPDATE_TYPE_OPTION:
    case E_CLIENT_VERSION_UPDATE_TYPE_FORCE:
      return ShowUpdateDialog(rsp.iUpdateFlag == E_CLIENT_VERSION_UPDATE_TYPE_OPTION);
    // The application is current, so packages left by earlier runs are of no more use.
    case E_CLIENT_VERSION_UPDATE_TYPE_NO: PackageDownloader::Clear(); break;
    // An unknown flag is logged and then treated as no update, but the downloaded files are kept.
    default: Diagnostic::Error("PackageUpdateManager: ParsePackageUpdate error");
  }
  SkipUpdate();
}

// With "105", versions up to and including 105 give true, and 106 gives false. A text that is not
// a number counts as 0 and gives false.
bool PackageUpdateManager::CheckPackageCRC(const std::string& forceVersion) const {
  const int version = ParseInt(forceVersion).value_or(0);
  return version > 0 && version >= Build::versionNumber();
}

// --- the questions to the player

// The dialog always has a button to cancel. If the player can't play without the update, it opens the dialog again.
void PackageUpdateManager::ShowUpdateDialog(bool isOptional) {
  std::string content = _pkgVersionConfig.sPkgUpdateInfo;
  // A size of 0 adds no line; 52428800 bytes add "50.0MB".
  if (const int size = _pkgVersionConfig.iClientPkgSize; size != 0)
    content += "\r\n" + CommonText(eText_total) + Format("{0:F1}MB", float(size) / 1024 / 1024);
  const auto onCancel = [this, isOptional] {
    if (isOptional)
      SkipUpdate();
    else
      ShowUpdateDialog(isOptional);
  };
  questionId = App_Panel::Instance().ShowCommonPopPanel(
      CommonText(eText_newVersion), content, [this] { StartUpdate(); }, onCancel);
}

// Offers to try again. If the player doesn't want to, the first question opens once more.
void PackageUpdateManager::ShowErrorDialog(const std::string& why) {
  // Hides the progress bar while the window waits for the player's answer.
  GameUpdatePanel::SetProgressInfo(GameUpdatePanel::STATE::NONE);
  questionId = App_Panel::Instance().ShowCommonPopPanel(
      "", why, [this] { StartUpdate(); },
      [this] { ShowUpdateDialog(_pkgVersionConfig.iUpdateFlag == E_CLIENT_VERSION_UPDATE_TYPE_OPTION); });
}

void PackageUpdateManager::StartUpdate() {
  // Runs at the first attempt only: when the player tries again, the callback has already been
  // cleared.
  CallAndClear(OnStartDownload);
  const auto onInstall = [this] { CallAndClear(OnComplete, true); };
  const auto onFailed = [this](const std::string& why) { ShowErrorDialog(why); };
  // Covers what is thrown at once, such as an unreadable check sum or a bad page address. Failures
  // later in the download arrive through onFailed, after this block has been left. Both ways end
  // in the same dialog.
  try {
    Downloader = Make<PackageDownloader>(_pkgVersionConfig, onInstall, onFailed);
    Downloader->StartDownload();
  } catch (const std::exception& failure) {
    Diagnostic::Error("{0}", failure.what());
    onFailed(CommonText(eText_updateFailTips));
  }
}

void PackageUpdateManager::ClearData() {
  UpdateManager::ClearData();
  // Releases the downloader, so that check sum and patch threads which are still running find
  // their weak reference empty and neither install anything nor open a dialog.
  Downloader = nullptr;
  // If the reply has come, the reconnect setting has been restored already, and restoring it twice
  // must be avoided.
  if (_waitForServer) DelegateFun::RebackEnableReconnect();
  _waitForServer = false;
}
