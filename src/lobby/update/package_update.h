// Replaces the application by a newer version: asks the player, downloads the package, gives it the mark of the
// installed one (the store that it comes from; see binary_patch.h), and passes it to the phone's installer. The
// installer only gets packages that have the check sum from the server. Nothing starts this update. Main thread.
#pragma once

#include <functional>
#include <string>

#include "lobby/update/game_update_panel.h"
#include "lobby/update/update_manager.h"
#include "proto/legacy.h"

// Downloads and installs one package. Continues with the files that an earlier run has left in its folder.
class PackageDownloader : public Object {
 public:
  using InstalledCallback = std::function<void()>;                     // the installer or the store's page has opened
  using FailedCallback = std::function<void(const std::string& why)>;  // why: the error's text for the player
  PackageDownloader(const GameClient::TPkgVerConfigRsp& package, InstalledCallback onInstall, FailedCallback onFailed);

  void StartDownload();
  void DownloadFullPackage();
  static void Clear();  // deletes the folder with the downloaded files

  // --- nothing here calls these
  // Another way to the new package: builds it from the installed package and from the patch in the folder. If the
  // installed package has another check sum than `crc`, or if the patch doesn't fit, the whole package is downloaded.
  void CheckLocalPackageCRC(const std::string& crc);
  float GetPatchProgress() const;  // 0 to 1

 private:
  using STATE = GameUpdatePanel::STATE;
  // True if the server has no package, but the address of a store's page. Then the page opens.
  bool IsWebPage() const;
  void ResetComment();  // gives the downloaded package the mark of the installed one
  // Installs the package if its check sum is right. Otherwise a package of an earlier run is downloaded again, and one
  // that has just been downloaded is an error.
  enum class PackageOrigin { EarlierRun, JustDownloaded };
  void InstallIfValid(PackageOrigin origin);
  bool CheckCompositePackageCRC(uint32_t compositeCrc) const;
  void Setup();
  void CRCCheckThread(uint32_t crc);  // for CheckLocalPackageCRC()
  void Patch();
  void OnPatched(uint32_t crc);
  void Show(STATE state) const;

  const GameClient::TPkgVerConfigRsp package;
  const InstalledCallback onInstall;
  const FailedCallback onFailed;
  // The package with its mark, the package as it was downloaded, and the patch. Empty for a page.
  std::string _fullPackagePath, _fullPackagePathUncomment, _incrementPackagePath;
  Ref<HttpDownloadService> download;
  int downloadedBytes = 0;  // 0 until the download has ended
};

class PackageUpdateManager : public UpdateManager<PackageUpdateManager> {
 public:
  // onGetMssage: the server has replied. onComplete(true): the installer has been started.
  void CheckPackageUpdate(UpdateCallback onComplete, UpdateCallback onGetMssage,
                          std::function<void()> onStartDownload = {});
  void send_PKG_DOWNLOAD_Req();

  // Sends the request to a server that knows the versions of the application; its reply goes to
  // parse_Pkg_Download_Rsp(). Empty, because there is no such server: the lobby server doesn't know them.
  static inline std::function<void(const GameClient::TPkgVerConfigReq&)> Send;

  // --- nothing here calls these
  void parse_Pkg_Download_Rsp(const GameClient::TPkgVerConfigRsp& rsp);
  const std::string& NewPackageVersion() const { return _pkgVersionConfig.sNewestCltVersion; }
  // Compares versions, and no CRC. True if the application has to be replaced: its version is at most forceVersion.
  bool CheckPackageCRC(const std::string& forceVersion) const;

 private:
  void ClearData() override;
  void ShowUpdateDialog(bool isOptional);  // false: the player can't play without the update
  void ShowErrorDialog(const std::string& why);
  void StartUpdate();
  void SkipUpdate() { CallAndClear(OnComplete, false); }  // false: nothing was updated

  GameClient::TPkgVerConfigRsp _pkgVersionConfig;
  Ref<PackageDownloader> Downloader;
  bool _waitForServer = false;  // the request was sent, and its reply is missing
};
