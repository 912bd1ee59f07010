#include "resources/bundles/qv_asset_pool.h"

#include <algorithm>
#include <optional>

#include "core/config/frame_config.h"
#include "core/files/file_util.h"
#include "core/log/diagnostic.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "resources/bundles/ab_manager.h"
#include "resources/bundles/qv_enc_util.h"

QVAssetPool& QVAssetPool::Instance() {
  static QVAssetPool& instance = *new QVAssetPool;
  return instance;
}

int QVAssetPool::ToBaseVersion(int resourceVersion) { return resourceVersion / FrameConfig::BaseVersionSpliter; }

// Cuts off the first line and returns it. Empty: the text has ended, which a zero byte also means.
static std::optional<std::string_view> NextLine(std::string_view& text) {
  if (text.empty() || text[0] == '\0') return {};
  const std::size_t end = text.find('\n');
  std::string_view line = text.substr(0, end);
  text.remove_prefix(end == text.npos ? text.size() : end + 1);
  if (line.ends_with('\r')) line.remove_suffix(1);
  return line;
}

void QVAssetPool::Load(std::string_view text) {
  const std::string_view first = NextLine(text).value_or("");
  if (first.empty()) return;
  const auto version = ParseInt(first.substr(first.find('=') + 1));  // without "=", the whole line
  if (!version) throw Failure("no resource version: " + std::string(first));
  ResourceVersion = *version;
  NextLine(text);                               // the second line isn't used
  CreateDict(text, _assetDatabaseDict, false);  // false: these are the package's bundles
}

static bool ReadBundle(std::string_view line, QVDescAssetbundle& bundle) {
  const auto fields = Split(line, '|');
  if (fields.size() < 3) return false;
  const auto crc = ParseLong(fields[1]);
  const bool isHash = fields[2].size() == 32 && fields[2].find_first_not_of("0123456789abcdefABCDEF") == line.npos;
  if (!crc || *crc < 0 || *crc > UINT32_MAX || !isHash) return false;
  bundle = {.Name = std::string(fields[0]), .CRC = uint32_t(*crc), .Hash = std::string(fields[2]), .Assets = {}};
  return true;
}

static std::vector<QVDescAsset> ReadAssets(std::string_view line) {
  std::vector<QVDescAsset> assets;
  for (const std::string_view entry : Split(line, '|')) {
    const auto parts = Split(entry, ',');
    if (parts.size() != 2) continue;
    assets.push_back({.AssetName = std::string(parts[0]), .MemorySize = ParseInt(parts[1]).value_or(0)});
  }
  return assets;
}

void QVAssetPool::CreateDict(std::string_view text, Database& database, bool external) {
  const auto add = [&](QVDescAssetbundle bundle) {
    const std::string name = bundle.Name;
    if (!database.emplace(name, std::move(bundle)).second) throw Failure("a bundle is described twice: " + name);
  };
  database.clear();
  while (const auto line = NextLine(text)) {
    QVDescAssetbundle bundle;
    if (!ReadBundle(*line, bundle)) {
      Diagnostic::Error("no description of a bundle: {0}", *line);
      break;  // the bundles above this line still count
    }
    const auto assets = NextLine(text);
    if (!assets) throw Failure("no assets are described of " + bundle.Name);
    bundle.Assets = ReadAssets(*assets);
    add(std::move(bundle));
  }
  // The manifest's own bundle. Its check sum is 0 in the package and 1 in the download. So they count as different
  // versions, and GetAssetBundleUrl() returns the downloaded one.
  add({.Name = ABManager::PlatformFolder(), .CRC = external ? 1U : 0U, .Assets = {}});
}

// A missing or damaged file doesn't stop the client.
template <class Read>
static void ReadDescription(const std::string& folder, const Read& read) {
  const std::string file = folder + GameEnvironment::Instance().assetConfigFile;
  if (!FileUtils::Exists(file)) return;
  try {
    read(FileUtil::FsReadAllText(file));
  } catch (const std::exception& failure) { Diagnostic::Error("{0}: {1}", file, failure.what()); }
}

void QVAssetPool::LoadInternal() {
  ReadDescription(ABManager::BaseDownloadingURL, [this](const std::string& text) { Load(text); });
}

void QVAssetPool::LoadExternal() {
  _assetDatabaseDictExternal.clear();
  if (DownloadedVersion() <= ResourceVersion) return;
  ReadDescription(ABManager::EXTERNAL_FOLDER(), [this](std::string_view text) {
    NextLine(text), NextLine(text);  // the version, and a line that isn't used
    Database described;
    CreateDict(text, described, true);
    _assetDatabaseDictExternal = std::move(described);
  });
}

std::string QVAssetPool::VersionFile() { return ABManager::EXTERNAL_FOLDER() + "version"; }
int QVAssetPool::DownloadedVersion() {
  try {
    return ParseInt(FileUtils::getDataFromFile(VersionFile()).value_or("")).value_or(0);
  } catch (const std::exception& failure) {
    Diagnostic::Error("{0}", failure.what());
    return 0;  // the package's bundles are used until the next update
  }
}

const QVDescAssetbundle* QVAssetPool::GetAssetbundleDesc(std::string_view name, bool external) const {
  const Database& database = external ? _assetDatabaseDictExternal : _assetDatabaseDict;
  const auto found = database.find(name);
  return found == database.end() ? nullptr : &found->second;
}
uint32_t QVAssetPool::GetAssetBundleCRC(std::string_view name, bool external) const {
  const auto* const bundle = GetAssetbundleDesc(name, external);
  return bundle ? bundle->CRC : 0;
}
std::string QVAssetPool::GetAssetBundleHash(std::string_view name, bool external) const {
  const auto* const bundle = GetAssetbundleDesc(name, external);
  return bundle ? bundle->Hash : QVDescAssetbundle().Hash;
}

// Only the package's description is used for assets, also for those of downloaded bundles. If no name matches exactly,
// upper and lower case may differ.
const QVDescAsset* QVAssetPool::GetAssetDesc(std::string_view name, std::string_view asset, bool external) const {
  if (asset.empty() || !GetAssetbundleDesc(name, external)) return nullptr;
  const auto* const bundle = GetAssetbundleDesc(name, false);
  if (!bundle) return nullptr;
  const QVDescAsset* sameIgnoringCase = nullptr;
  for (const QVDescAsset& desc : bundle->Assets) {
    if (desc.AssetName == asset) return &desc;
    const bool isSame = desc.AssetName.size() == asset.size() && EndsWithIgnoreCase(desc.AssetName, asset);
    if (isSame && !sameIgnoringCase) sameIgnoringCase = &desc;
  }
  return sameIgnoringCase;
}
