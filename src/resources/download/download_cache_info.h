// Where downloads of one kind are kept: a place that the player may choose, and that stays between two runs. Main
// thread. Nothing here calls it: it is for the setting that will ask him.
#pragma once

#include <string>

struct DownloadCacheInfo {
  int cacheSize = 0;
  std::string cachePath, pathKey, defaultPath;  // the key is that of the stored setting

  static void SavaNewPath(const std::string& pathKey, const std::string& newPath, DownloadCacheInfo* cacheInfo);
};
