// Where the application keeps its files, and how it ends.
#pragma once

#include <functional>
#include <string>

#include "core/config/frame_config.h"
#include "platform/device.h"
#include "platform/engine/assets.h"

class FrameApplication {
 public:
  static std::string AssetPath() { return Assets::Root(); }                   // packed with the application
  static std::string DataPath() { return Folders::persistent; }               // stays between two runs
  static std::string StoragePath() { return FrameConfig::AppStoragePath(); }  // below DataPath, ends with a separator
  static std::string DATATABLE_FILE_PATH() { return StoragePath() + "ClientDataTable/china/data.bytes"; }
  static constexpr const char* DATATABLE_FILE_PATH_LOCAL = "DataTable/china/data";

  static inline std::function<void(int code)> QuitHandle;  // in place of the engine's end
  static void Quit(int code);
};
