// Brings the downloaded bundles up to date: asks the lobby server for the list of resource packs, fetches the one for
// this version of the game, and puts what it holds in place of, or beside, the bundles of earlier ones. Nothing starts
// it yet. Main thread.
#pragma once

#include <functional>
#include <string>

#include "lobby/update/resource_update_config.h"
#include "lobby/update/update_manager.h"

struct TMsgReqResDownload;
struct TMsgResResDownload;

class ResourceUpdateManager : public UpdateManager<ResourceUpdateManager> {
 public:
  // onComplete: whether there are other bundles now.
  void CheckResourceUpdate(UpdateTold onComplete, UpdateTold onGetMssage, int versionNumber,
                           std::function<void()> onStartDownload = {});
  void ShowTips();  // asks the player, who reads how much there is to download
  void StartUpdate();
  int InstalledVersion() const;  // of the bundles; 0: not known

  static std::string CONFIG_FILE_PATH();
  int NewResourceVersion = 0;

  // --- nothing here calls these
  // Whether "1000:7,1001:9" (game and bundles) calls for other ones than are there.
  bool CheckResourceCRC(const std::string& forced) const;
  static void clearConfigFile();
  static uint32_t GetLocalConfigFileCrc();

 private:
  struct Pack {
    bool isIncrement;  // it adds to the bundles that are there
    std::string url, path;
    uint32_t crc;
    int size;  // bytes
  };
  void OnCreate() override;
  void Forget() override;
  void send_RES_DOWNLOAD_Req();
  void parse_Res_Download_Rsp(const TMsgReqResDownload&, const Ref<TMsgResResDownload>& rsp);
  void CheckUpdate();
  void Download(const std::string& url, const std::string& path, int size, uint32_t crc, std::function<void()> then);
  void Install(const Pack& pack);
  void Unzip(const Pack& pack);
  void Reload();
  void Try(const std::function<void()>& step);
  void OnFailed(const std::string& why);
  void UpdateComplete(bool changed);

  std::function<void()> again;  // what has failed
  ResourceUpdateConfigNew _config;
  int _versionNumber = 0;  // of the game, as the list has it
};
