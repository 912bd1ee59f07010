// Brings the game's data up to date before the login: asks the lobby server which ones are current, and fetches them
// when they are not those of this device. What is in force stays until the new ones are complete and checked.
// Main thread.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "lobby/update/update_manager.h"

struct TMsgReqResDownload;
struct TMsgResResDownload;

class DataTableUpdateManager : public UpdateManager<DataTableUpdateManager> {
 public:
  // onGotMsgRsp: whether there is an update.
  void CheckDataTableUpdate(UpdateTold onComplete, UpdateTold onGotMsgRsp, std::function<void()> onStartDownload = {});
  void send_B_FILE_Req();
  void AskAgain();  // for data that could not be had: they may have been withdrawn since

  uint32_t B_FILE_CRC();                                     // of the data on this device
  static uint32_t getResourcesCRC(const std::string& path);  // 0: no such file in the application
  bool CheckDataTableCRC(uint32_t crc) { return crc != B_FILE_CRC(); }

 private:
  struct Update {
    std::string url;
    uint32_t archiveCRC, blobCRC;
    int size;  // of the archive
  };
  void Forget() override;
  using Then = void (DataTableUpdateManager::*)(const TMsgReqResDownload&, const Ref<TMsgResResDownload>& rsp);
  void Ask(Then then);
  void parse_B_FILE_Download_Rsp(const TMsgReqResDownload&, const Ref<TMsgResResDownload>& rsp);
  void OnAskedAgain(const TMsgReqResDownload&, const Ref<TMsgResResDownload>& rsp);
  std::optional<Update> FindUpdate(const TMsgResResDownload& rsp);
  void StartUpdate(Update found);
  void StartDownload();
  void Install();
  std::string Unzip();
  void OnDownloaded(const std::string& failure);  // for the player to read; none: all is well
  void Reload();

  uint32_t _B_FILE_CRC = 0;   // 0: not known
  bool isToBeLoaded = false;  // they came while he played: no check finds these new again
  Update update;
  std::string unzipFailure;
};
