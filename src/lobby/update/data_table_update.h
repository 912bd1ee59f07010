// Updates the game's tables before the login: asks the lobby server for the check sum of the current tables, and
// downloads them if neither an earlier download nor the application has them. The new tables replace the old ones only
// after they have been downloaded completely and checked. All tables are in one file, the "B_FILE". Main thread.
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
  // onGotMsgRsp: the server has replied; true: there is an update. onComplete(true): it has been downloaded.
  void CheckDataTableUpdate(UpdateCallback onComplete, UpdateCallback onGotMsgRsp,
                            std::function<void()> onStartDownload = {});
  void send_B_FILE_Req();
  // Requests the check sum once more: after a failed download, because the server may have replaced these tables since,
  // or if the request was lost with its connection.
  void CheckAgain();

  uint32_t B_FILE_CRC();                                     // check sum of the tables on this device
  static uint32_t getResourcesCRC(const std::string& path);  // of a file in the application; 0: there is none
  bool CheckDataTableCRC(uint32_t crc) { return crc != B_FILE_CRC(); }  // true: the device has other tables

 private:
  struct Update {
    std::string url;
    uint32_t archiveCRC, blobCRC;  // of the zip archive, and of the file with the tables in it
    int size;                      // of the archive, bytes
  };
  void ClearData() override;
  using ReplyHandler = void (DataTableUpdateManager::*)(const TMsgReqResDownload&, const Ref<TMsgResResDownload>& rsp);
  void SendRequest(ReplyHandler then);
  void parse_B_FILE_Download_Rsp(const TMsgReqResDownload&, const Ref<TMsgResResDownload>& rsp);
  void OnCheckedAgain(const TMsgReqResDownload&, const Ref<TMsgResResDownload>& rsp);
  std::optional<Update> FindUpdate(const TMsgResResDownload& rsp);
  bool ReturnToPackedTables(uint32_t offeredCRC);
  void StartUpdate(Update found);
  void StartDownload();
  void Install();
  std::string Unzip();                            // returns the error's text; empty: done
  void OnDownloaded(const std::string& failure);  // the error's text for the player; empty: done
  void Reload();

  uint32_t _B_FILE_CRC = 0;  // 0: not computed yet, or the file can't be read
  // The client has the new tables, but still uses the old ones: perhaps the player was already in the game. The next
  // check finds no newer ones, and loads these.
  bool isReloadPending = false;
  Update update;
  std::string unzipError;
};
