// Descriptions of bundles: names, check sums and assets. They come from the text file AssetDatabase.manifest, which
// lies beside the bundles. There is one for those of the package, and one for those that an update has downloaded
// (external). Main thread.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

struct QVDescAsset {
  std::string AssetName;
  int MemorySize = 0;       // bytes
  int MemoryUsageFlag = 0;  // always 0, like the next one: the file doesn't have them
  int64_t lastWriteTime = 0;
};
struct QVDescAssetbundle {
  std::string Name;
  uint32_t CRC = 0;
  std::string Hash = std::string(32, '0');  // hexadecimal
  std::vector<QVDescAsset> Assets;
};

class QVAssetPool {
 public:
  static QVAssetPool& Instance();

  // Reads the package's description. The first line is "ver=120003", and the second one is ignored. Then each bundle
  // has two lines: "ui/main|4096|0123…cdef" with its name, CRC and hash, and "icon,2048|bg,512" with its assets and
  // their bytes. Throws a Failure if the version is no number, a bundle has only one line, or a name comes twice.
  void Load(std::string_view text);
  void LoadInternal();  // from the package's file, if there is one
  void LoadExternal();  // from the downloaded file, if its version is higher than that of the package

  static std::string VersionFile();  // is written when an update has downloaded all of its bundles
  static int DownloadedVersion();    // 0: nothing was downloaded

  // external: of downloaded bundles. Null, 0 or a hash of zeros: there is no description.
  const QVDescAssetbundle* GetAssetbundleDesc(std::string_view name, bool external) const;
  const QVDescAsset* GetAssetDesc(std::string_view name, std::string_view asset, bool external) const;

  int ResourceVersion = 0;  // from the first line of the description, such as 120003

  // --- nothing here calls these
  static int ToBaseVersion(int resourceVersion);
  uint32_t GetAssetBundleCRC(std::string_view name, bool external) const;
  std::string GetAssetBundleHash(std::string_view name, bool external) const;

 private:
  using Database = std::map<std::string, QVDescAssetbundle, std::less<>>;
  static void CreateDict(std::string_view text, Database& database, bool external);
  Database _assetDatabaseDict, _assetDatabaseDictExternal;
};
