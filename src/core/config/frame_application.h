// Where the application keeps its files.
#pragma once

#include <functional>
#include <string>

class FrameApplication {
 public:
  static std::string AssetPath();            // packed with the application
  static std::string DataPath();             // stays between two runs
  static std::string StoragePath();          // below DataPath, ends with a separator
  static std::string DATATABLE_FILE_PATH() { return StoragePath() + "ClientDataTable/china/data.bytes"; }
  static constexpr const char* DATATABLE_FILE_PATH_LOCAL = "DataTable/china/data";

  static inline std::function<void(int code)> QuitHandle;
  static void Quit(int code);
};
