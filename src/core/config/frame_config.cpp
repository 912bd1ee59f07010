/*
 * Works out the application's folders, and remembers chosen paths in the stored settings.
 */
#include "core/config/frame_config.h"

#include <filesystem>

#include "core/config/frame_application.h"
#include "core/log/diagnostic.h"
#include "platform/device.h"
#include "platform/engine/settings.h"

static std::string CreateStorageFolder() {
  const std::string path = FrameApplication::DataPath() + "/" + FrameConfig::AppName + "/";
  std::error_code error;
  // With an error code this doesn't throw, and a folder that already exists is no error.
  std::filesystem::create_directories(path, error);
  if (!error) return path;
  Diagnostic::Error("创建目录失败：{0}", path);  // "the folder can't be created"
  Diagnostic::Error("{0}", error.message());
  return Folders::cache + "/";
}

const std::string& FrameConfig::AppStoragePath() {
  // Runs once, at the first call, so DataPath() must be final by then. The cache folder also stays
  // for the whole run if it was the fallback.
  static const std::string path = CreateStorageFolder();
  return path;
}

std::string FrameConfig::LogFilePath() { return FrameApplication::DataPath() + "/VIZuved_Logs/"; }

std::string FrameConfig::EditorAssetBundleFileRelativePath() {
  return std::filesystem::current_path().generic_string();
}

std::string FrameConfig::GetPath(const std::string& defaultPath, const std::string& pathKey) {
  // A stored path wins, so the default of the first call also answers later calls that pass
  // another one.
  if (StoredSettings::Has(pathKey)) return StoredSettings::Text(pathKey);
  StoredSettings::Set(pathKey, defaultPath);
  StoredSettings::Save();
  return defaultPath;
}

int64_t FreeDiskSpace(const std::string& folder) {
  std::error_code error;
  // An empty name stands for the current folder. A result of 0 can mean a full disk or a failed
  // query.
  const auto space = std::filesystem::space(folder.empty() ? "." : folder, error);
  return error ? 0 : int64_t(space.available);
}
