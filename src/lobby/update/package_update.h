// Replaces the application by a newer version: asks the player, fetches the package, gives it the installed one's mark,
// and hands it to the phone's installer. Only a package that has the check sum told by the server gets there. Nothing
// starts it yet. Main thread.
#pragma once

#include <functional>
#include <string>

#include "lobby/update/game_update_panel.h"
#include "lobby/update/update_manager.h"
#include "proto/legacy.h"

// What an earlier run has left in its folder is gone on with.
class PackageDownloader : public Object {
 public:
  using Told = std::function<void()>;
  using Failed = std::function<void(const std::string& why)>;  // for the player to read
  PackageDownloader(const GameClient::TPkgVerConfigRsp& package, Told onInstall, Failed onFailed);

  void StartDownload();
  void DownloadFullPackage();
  static void Clear();  // the folder

  // --- nothing here calls these
  // The other way: out of the installed package, if that has this check sum, and the patch that lies in the folder.
  void CheckLocalPackageCRC(const std::string& crc);
  float GetPatchProgress() const;  // 0 to 1

 private:
  using STATE = GameUpdatePanel::STATE;
  bool IsPage() const;  // of a store, which has the package
  void ResetComment();
  void Check(bool isFresh);
  bool CheckCompositePackageCRC(uint32_t compositeCrc) const;
  void Setup();
  void CRCCheckThread(uint32_t crc);
  void Patch();
  void OnPatched(uint32_t crc);
  void Show(STATE state) const;

  const GameClient::TPkgVerConfigRsp package;
  const Told onInstall;
  const Failed onFailed;
  std::string _fullPackagePath, _fullPackagePathUncomment, _incrementPackagePath;
  Ref<HttpDownloadService> download;
  int downloaded = 0;  // bytes, once all are here
};

class PackageUpdateManager : public UpdateManager<PackageUpdateManager> {
 public:
  void CheckPackageUpdate(UpdateTold onComplete, UpdateTold onGetMssage, std::function<void()> onStartDownload = {});
  void send_PKG_DOWNLOAD_Req();

  // Carries the question to the server that knows the versions, whose answer is for parse_Pkg_Download_Rsp. The lobby
  // server is none, so it is not asked yet.
  static inline std::function<void(const GameClient::TPkgVerConfigReq&)> Send;

  // --- nothing here calls these
  void parse_Pkg_Download_Rsp(const GameClient::TPkgVerConfigRsp& rsp);
  const std::string& NewPackageVersion() const { return _pkgVersionConfig.sNewestCltVersion; }
  bool CheckPackageCRC(const std::string& forceVersion) const;  // whether the application has to be replaced

 private:
  void Forget() override;
  void ShowUpdateDialog(bool showCancel);
  void ShowErrorDialog(const std::string& why);
  void StartUpdate();
  void SkipUpdate() { CallOnce(OnComplete, false); }

  GameClient::TPkgVerConfigRsp _pkgVersionConfig;
  Ref<PackageDownloader> Downloader;
  bool _waitForServer = false;
};
