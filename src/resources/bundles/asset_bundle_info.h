// An open bundle: who needs it, and who uses what was taken from it. Main thread.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/engine/bundles.h"

// An asset that its bundle remembers.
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

  // The same asset each time, as long as somebody uses it. The path is where it lies when there are no bundles.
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
  void Retain() { ++refCount; }
  void Release() { --refCount; }
  void Retain(const Ref<Asset>& owner);  // who uses it, which must be given
  void Release(const Ref<Asset>& owner) { references.erase(owner.Get()); }
  void InstantiateAsset(const Ref<Asset>& asset);  // it is used now, and by this one if there is one
  int UpdateReference();                           // how many still use it
  bool isUnused();
  void ResetLifeTime() {
    if (_isReady) MarkAbUsed();
  }
  void MarkAbUsed();

  Ref<AssetLoaded> GetAssetLoaded(const std::string& assetName) const;
  bool IsAssetCacheReachMax() const { return int(loadedAssets.size()) >= MAX_ASSET_CACHE_CNT; }
  void PopOneAssetCache();  // the one whose last use lies back the longest

  void UnloadBundle();  // what was taken stays with its users
  void Dispose();

  const std::string bundleName;
  Ref<Bundle> bundle;  // none when it could not be opened
  int refCount = 0;    // of the bundles that need it
  bool _isReady = true;
  std::vector<Ref<AssetBundleInfo>> deps;
  std::vector<std::string> depChildren;  // who needs it
  std::function<void()> onUnloaded;

  // --- nothing here calls these
  void AddLoadedAsset(const std::string& assetName, const Ref<AssetLoaded>& entry);

 private:
  std::unordered_map<const Asset*, Weak<Asset>> references;
  std::map<std::string, Ref<AssetLoaded>> loadedAssets;
  double _readyTime = 0;
};
