// Replaces the application by a newer version: asks the player, fetches the package, gives it the installed one's mark,
// and hands it to the phone's installer. Only a package that has the check sum told by the server gets there. Nothing
// starts it yet. Main thread.
#pragma once

#include <functional>
#include <string>

#include "core/framework/module.h"
#include "lobby/update/game_update_panel.h"
#include "proto/legacy.h"

class HttpDownloadService;

// What an earlier run has left in its folder is gone on with.
class PackageDownloader : public Object {
 public:
  using Told = std::function<void()>;
  using Failed = std::function<void(const std::string& why)>;  // for the player to read
  PackageDownloader(const GameClient::TPkgVerConfigRsp& package, Told onInstall, Failed onFailed);

  void StartDownload();
  void DownloadFullPackage();
  // The other way: out of the installed package, if that has this check sum, and the patch that lies in the folder.
  void CheckLocalPackageCRC(const std::string& crc);
  float GetPatchProgress() const;  // 0 to 1
  static void Clear();             // the folder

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
  void Show(STATE state, int speed = -1) const;

  const GameClient::TPkgVerConfigRsp package;
  const Told onInstall;
  const Failed onFailed;
  std::string _fullPackagePath, _fullPackagePathUncomment, _incrementPackagePath;
  Ref<HttpDownloadService> download;
  int DownloadedBytes = 0, TotalBytes = 0;
};

class PackageUpdateManager : public Module<PackageUpdateManager> {
 public:
  void CheckPackageUpdate(std::function<void(bool)> onComplete, std::function<void(bool)> onGetMssage,
                          std::function<void()> onStartDownload = {});
  void send_PKG_DOWNLOAD_Req();
  void parse_Pkg_Download_Rsp(const GameClient::TPkgVerConfigRsp& rsp);
  void Cancel();  // nothing of all this comes any more
  const std::string& NewPackageVersion() const { return _pkgVersionConfig.sNewestCltVersion; }
  bool CheckPackageCRC(const std::string& forceVersion) const;  // whether the application has to be replaced

  // Carries the question to the server that knows the versions, whose answer is for parse_Pkg_Download_Rsp. The lobby
  // server is none, so it is not asked yet.
  static inline std::function<void(const GameClient::TPkgVerConfigReq&)> Send;

 private:
  void Forget() override;
  bool StaysAtLogOut() const override { return true; }
  void ShowUpdateDialog(bool showCancel);
  void ShowErrorDialog(const std::string& why);
  void StartUpdate();
  void SkipUpdate() { Complete(false); }
  void Complete(bool isInstalled);

  std::function<void(bool)> OnComplete, OnGetMssage;
  std::function<void()> OnStartDownload;
  GameClient::TPkgVerConfigRsp _pkgVersionConfig;
  Ref<PackageDownloader> Downloader;
  bool _waitForServer = false;
  int question = 0;  // to the player
};
