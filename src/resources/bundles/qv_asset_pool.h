// What is told of bundles in the text file AssetDatabase.manifest beside them: of those in the package, and of those
// that an update has downloaded. Main thread.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

struct QVDescAsset {
  std::string AssetName;
  int MemorySize = 0;  // bytes
  int MemoryUsageFlag = 0;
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

  // "ver=120003", a line that says nothing, and two for each bundle: "ui/main|4096|(its hash)" and
  // "icon,2048|bg,512". A Failure for another version, a bundle named twice and a missing line.
  void Load(std::string_view text);
  void LoadInternal();  // the package's own file, if it has one
  void LoadExternal();  // the one of the downloaded bundles, unless those of the package are newer

  static std::string VersionFile();  // stands beside the downloaded bundles once all of them are in place
  static int DownloadedVersion();    // 0: none are

  // External: downloaded ones. None, 0 or zeros for what nobody has described.
  const QVDescAssetbundle* GetAssetbundleDesc(std::string_view name, bool external) const;
  const QVDescAsset* GetAssetDesc(std::string_view name, std::string_view asset, bool external) const;

  int ResourceVersion = 0;

  // --- nothing here calls these
  static int ToBaseVersion(int resourceVersion);
  uint32_t GetAssetBundleCRC(std::string_view name, bool external) const;
  std::string GetAssetBundleHash(std::string_view name, bool external) const;

 private:
  using Database = std::map<std::string, QVDescAssetbundle, std::less<>>;
  static void CreateDict(std::string_view text, Database& database, bool external);
  Database _assetDatabaseDict, _assetDatabaseDictExternal;
};
