// An open bundle, the bundles that need it, and its assets that are in use. Main thread.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/engine/bundles.h"

// An asset in the cache of its bundle. Only AddLoadedAsset() fills that cache, and nothing here calls it.
struct AssetLoaded : Object {
  AssetLoaded() = default;
  AssetLoaded(std::string bundlePath, std::string assetName, bool cacheable)
      : cacheable(cacheable), AssetName(std::move(assetName)), BundlePath(std::move(bundlePath)) {}
  bool IsLoaded() const { return bool(Asset); }
  template <class T>
  Ref<T> GetAsset() const {
    return Ref<T>(dynamic_cast<T*>(Asset.Get()));
  }
  void Dispose() { isAlive = false, Asset = nullptr; }

  int RefCount = 0;
  bool isAlive = true, cacheable = false;
  double visitTime = 0;  // s
  Ref<::Asset> Asset;
  std::string AssetName, BundlePath;
};

class AssetBundleInfo : public Object {
 public:
  static constexpr int MAX_ASSET_CACHE_CNT = 3;
  static constexpr double minLifeTime = 5;  // s after its last use

  AssetBundleInfo(std::string name, Ref<Bundle> bundle = {}) : bundleName(std::move(name)), bundle(std::move(bundle)) {}

  // The same object as long as it is in use; null: there is no such asset. The path is for games without bundles: it
  // finds the built-in asset.
  template <class T>
  Ref<T> Load(const std::string& name, const std::string& path = "") {
    Ref<T> asset;
    if (const auto cached = GetAssetLoaded(name))
      asset = cached->GetAsset<T>();
    else if (bundle)
      asset = bundle->Load<T>(name, path);
    if (asset) InstantiateAsset(asset);
    return asset;
  }

  void AddDependency(const Ref<AssetBundleInfo>& target);
  void Retain() { ++refCount; }  // counts a user of the bundle as if another bundle needed it
  void Release() { --refCount; }
  void Retain(const Ref<Asset>& owner);  // the bundle stays open as long as this asset exists. Null is a Failure
  void Release(const Ref<Asset>& owner) { references.erase(owner.Get()); }
  void InstantiateAsset(const Ref<Asset>& asset);  // notes a use of the bundle; null: without an asset
  int UpdateReference();                           // the number of its assets that are still in use
  bool isUnused();                                 // no bundle and no asset needs it, and its last use is 5 s ago
  void ResetLifeTime() {
    if (_isReady) MarkAbUsed();
  }
  void MarkAbUsed();

  Ref<AssetLoaded> GetAssetLoaded(const std::string& assetName) const;
  bool IsAssetCacheReachMax() const { return int(loadedAssets.size()) >= MAX_ASSET_CACHE_CNT; }
  void PopOneAssetCache();  // removes the oldest one

  void UnloadBundle();  // closes the file; assets in use stay
  void Dispose();       // also releases the bundles that it needs

  const std::string bundleName;
  Ref<Bundle> bundle;                      // null: it couldn't be opened
  int refCount = 0;                        // the number of bundles that need it, and of Retain()
  bool _isReady = true;                    // false while the bundles that it needs are being opened
  std::vector<Ref<AssetBundleInfo>> deps;  // the bundles that it needs
  std::vector<std::string> depChildren;    // the bundles that need it
  std::function<void()> onUnloaded;

  // --- nothing here calls these
  void AddLoadedAsset(const std::string& assetName, const Ref<AssetLoaded>& entry);

 private:
  std::unordered_map<const Asset*, Weak<Asset>> references;
  std::map<std::string, Ref<AssetLoaded>> loadedAssets;
  double _readyTime = 0;  // of the last use, in s
};
