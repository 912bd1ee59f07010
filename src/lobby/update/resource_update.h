// Updates the downloaded bundles: asks the lobby server for the list of resource packs (resource_update_config.h), and
// downloads the pack for this version of the game. A full pack replaces all downloaded bundles, and an increment is
// added to them. Nothing starts this update. Main thread.
#pragma once

#include <functional>
#include <string>

#include "lobby/update/resource_update_config.h"
#include "lobby/update/update_manager.h"

struct TMsgReqResDownload;
struct TMsgResResDownload;

class ResourceUpdateManager : public UpdateManager<ResourceUpdateManager> {
 public:
  // onGetMssage: the server has replied. onComplete: the update has ended; true: there are new bundles now.
  // versionNumber: the application's, as in Build::versionNumber().
  void CheckResourceUpdate(UpdateCallback onComplete, UpdateCallback onGetMssage, int versionNumber,
                           std::function<void()> onStartDownload = {});
  void ShowTips();  // asks the player whether to start the download. Nothing calls it
  void StartUpdate();
  int InstalledVersion() const;  // of the bundles; 0: unknown, and then nothing is updated

  static std::string CONFIG_FILE_PATH();
  int NewResourceVersion = 0;  // of the bundles in the newest pack

  // --- nothing here calls these
  // Compares versions, and no CRC. True if the installed bundles are too old for this version of the game.
  // requiredVersions: "1000:100000007,1001:100100009" means that version 1000 of the game needs version 100000007 of
  // the bundles, and so on.
  bool CheckResourceCRC(const std::string& requiredVersions) const;
  static void clearConfigFile();
  static uint32_t GetLocalConfigFileCrc();

 private:
  struct Pack {
    bool isIncrement;       // adds to the installed bundles, and doesn't replace them
    std::string url, path;  // path: where it is downloaded to
    uint32_t crc;
    int size;  // bytes
  };
  void OnCreate() override;
  void ClearData() override;
  void send_RES_DOWNLOAD_Req();
  void parse_Res_Download_Rsp(const TMsgReqResDownload&, const Ref<TMsgResResDownload>& rsp);
  void CheckUpdate();
  void Download(const std::string& url, const std::string& path, int size, uint32_t crc,
                std::function<void()> onDownloaded);
  void Install(const Pack& pack);
  void Unzip(const Pack& pack);
  void Reload();
  void RunStep(const std::function<void()>& step);  // if the step throws, asks the player whether to repeat it
  void OnFailed(const std::string& why);            // why: the error's text for the player
  void UpdateComplete(bool changed);

  std::function<void()> lastStep;  // of RunStep(), for a repetition
  ResourceUpdateConfigNew _config;
  int _versionNumber = 0;  // of the game, as in the list of packs: 1000 for version 1.0
};
