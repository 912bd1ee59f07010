// The folders of the application's files, and its end.
#pragma once

#include <functional>
#include <string>

#include "core/config/frame_config.h"
#include "platform/device.h"
#include "platform/engine/assets.h"

class FrameApplication {
 public:
  static std::string AssetPath() { return Assets::Root(); }      // files that are packed with the application
  static std::string DataPath() { return Folders::persistent; }  // files that outlast a run
  static std::string StoragePath() { return FrameConfig::AppStoragePath(); }  // a folder in DataPath; ends with "/"

  // The game's data: the downloaded copy, and the packed one as an asset.
  static std::string DATATABLE_FILE_PATH() { return StoragePath() + "ClientDataTable/china/data.bytes"; }
  static constexpr const char* DATATABLE_FILE_PATH_LOCAL = "DataTable/china/data";

  static inline std::function<void(int code)> QuitHandle;  // if set, Quit calls it in place of ending the engine
  static void Quit(int code);
};
