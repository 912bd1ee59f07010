/*
 * Splits an asset path into a bundle name and an asset name, and gets that bundle from ABManager.
 * The header's Load calls LoadBundleOf first, which filters the path with ShouldLoadByAb; a null
 * result sends Load to the built-in assets. GetAssetBundle works apart from this, with its own
 * map.
 */
#include "resources/resource_manager.h"

#include <algorithm>

bool ResourceManager::ShouldLoadByAb(std::string_view path) {
  static constexpr std::string_view bundledFolders[] = {"uipanel",   "atlas",  "resource",           "effect", "images",
                                                        "materials", "shader", "animatorcontroller", "sound"};
  // Only the beginning is compared, in any case and without a slash, so "Resources/a" matches
  // "resource".
  const std::string lower = LowerCase(path);
  return std::ranges::any_of(bundledFolders, [&](auto folder) { return lower.starts_with(folder); });
}

// "Images/ItemIcon/sword_01" is the asset sword_01 in the bundle images_itemicon. But "Atlas/Common/btn_ok" has a
// bundle of its own, atlas_common_btn_ok.
std::string ResourceManager::GetAbName(std::string_view path, std::string& assetName) {
  const std::size_t slash = path.rfind('/');
  assetName = slash == path.npos ? "" : path.substr(slash + 1);
  if (slash == path.npos) return "";
  std::string bundle = LowerCase(path.substr(0, slash));
  std::ranges::replace(bundle, '/', '_');
  // The endings are case-sensitive, unlike the folder: "UIPanel/Shop/BagUIPanel" gives
  // uipanel_shop_baguipanel.
  const bool hasOwnBundle =
      bundle.starts_with("atlas") || assetName.ends_with("UIPanel") || assetName.ends_with("UIPanel2");
  return hasOwnBundle ? bundle + "_" + LowerCase(assetName) : bundle;
}

Ref<AssetBundleInfo> ResourceManager::LoadBundleOf(std::string_view path, std::string& assetName) {
  ABManager* const manager = ABManager::Instance();
  if (!manager || !ShouldLoadByAb(path)) return nullptr;
  const auto bundle = manager->LoadSync(GetAbName(path, assetName));
  return assetName.empty() ? nullptr : bundle;  // empty: the path has no folder or no name
}

void ResourceManager::UnloadUnused() {
  if (ABManager* const manager = ABManager::Instance()) manager->UnloadUnusedBundle();
}

Ref<Bundle> ResourceManager::GetAssetBundle(const std::string& file) {
  static std::map<std::string, Ref<Bundle>> bundleDict;
  // A reference into the map, so a bundle reopened below also replaces the closed one for later
  // calls.
  Ref<Bundle>& bundle = bundleDict[file];
  constexpr int64_t startOfFile = 0;
  if (!bundle || !bundle->IsOpen()) bundle = Bundle::Open(file, startOfFile);
  return bundle;
}
