// The folder for downloads of one kind, which the player may choose. It is stored in the settings. Nothing here uses
// this: there is no window for it. Main thread.
#pragma once

#include <string>

struct DownloadCacheInfo {
  int cacheSize = 0;
  std::string cachePath, pathKey, defaultPath;  // pathKey: the name of the stored setting

  static void SavaNewPath(const std::string& pathKey, const std::string& newPath, DownloadCacheInfo* cacheInfo);
};
