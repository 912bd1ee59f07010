#include "resources/download/download_cache_info.h"

#include "platform/engine/settings.h"

void DownloadCacheInfo::SavaNewPath(const std::string& pathKey, const std::string& newPath,
                                    DownloadCacheInfo* cacheInfo) {
  StoredSettings::Set(pathKey, newPath);
  StoredSettings::Save();
  if (cacheInfo) cacheInfo->cachePath = newPath;
}
