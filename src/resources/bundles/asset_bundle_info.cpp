/*
 * Keeps the record of one bundle and tells when it may close. Bundles that need it count in
 * refCount, its users stand in references, and MarkAbUsed() restarts its minimum lifetime.
 * Dispose() undoes what AddDependency() did, so that the needed bundles can become unused in turn.
 */
#include "resources/bundles/asset_bundle_info.h"

#include <algorithm>

#include "platform/engine/engine.h"
#include "platform/failure.h"

void AssetBundleInfo::AddDependency(const Ref<AssetBundleInfo>& target) {
  if (!target || std::ranges::find(deps, target) != deps.end()) return;
  deps.push_back(target);
  ++target->refCount;
  target->depChildren.push_back(bundleName);
}

// Assigns, and doesn't insert: an asset that has ended may have had the same address.
void AssetBundleInfo::Retain(const Ref<Asset>& owner) {
  if (!owner) throw Failure("Please set the user!");
  references[owner.Get()] = owner;
}

void AssetBundleInfo::InstantiateAsset(const Ref<Asset>& asset) {
  if (asset) Retain(asset);
  MarkAbUsed();
}

void AssetBundleInfo::MarkAbUsed() { _readyTime = Time::Now(); }

int AssetBundleInfo::UpdateReference() {
  // The entry of an owner that has ended is null by now, and no longer counts.
  std::erase_if(references, [](const auto& user) { return !user.second; });
  return int(references.size());
}

bool AssetBundleInfo::isUnused() {
  // The walk through references comes last, so it is spared while another condition fails.
  return _isReady && refCount <= 0 && Time::Now() - _readyTime > minLifeTime && UpdateReference() == 0;
}

Ref<AssetLoaded> AssetBundleInfo::GetAssetLoaded(const std::string& assetName) const {
  const auto found = loadedAssets.find(assetName);
  return found == loadedAssets.end() ? nullptr : found->second;
}

void AssetBundleInfo::PopOneAssetCache() {
  const auto oldest =
      std::ranges::min_element(loadedAssets, {}, [](const auto& entry) { return entry.second->visitTime; });
  // An empty cache yields end(), which must not be erased.
  if (oldest != loadedAssets.end()) loadedAssets.erase(oldest);
}

void AssetBundleInfo::AddLoadedAsset(const std::string& assetName, const Ref<AssetLoaded>& entry) {
  if (GetAssetLoaded(assetName)) throw Failure("the asset is cached already: " + assetName);
  // Makes room first, so that the new entry can't be the one dropped.
  if (IsAssetCacheReachMax()) PopOneAssetCache();
  entry->visitTime = Time::Now();
  loadedAssets[assetName] = entry;
}

void AssetBundleInfo::UnloadBundle() {
  constexpr bool withoutAssets = false;  // assets in use stay
  if (const Ref<Bundle> old = std::exchange(bundle, nullptr)) old->Unload(withoutAssets);
}

void AssetBundleInfo::Dispose() {
  for (const auto& [name, asset] : std::exchange(loadedAssets, {})) asset->Dispose();
  UnloadBundle();
  for (const auto& needed : std::exchange(deps, {})) {
    std::erase(needed->depChildren, bundleName);
    --needed->refCount;
  }
  references.clear();
  // Cleared before the call, so that it runs once even if it leads back here.
  if (const auto unloaded = std::exchange(onUnloaded, nullptr)) unloaded();
}
