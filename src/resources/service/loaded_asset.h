// The assets that the service was asked for, by bundle. Those of the last uses stay in a cache; one that nobody counts
// on is let go of, and comes back if others still use it. Main thread.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/framework/pools.h"
#include "platform/handler.h"
#include "resources/bundles/qv_asset_pool.h"
#include "resources/service/asset_bundle_manager.h"

class AssetLoadRequest;

class LoadedAsset : public Object, public IRefCounter {
 public:
  LoadedAsset(std::string bundlePath, std::string assetName, bool cacheable);
  ~LoadedAsset() override;
  bool IsLoaded() const { return _Asset && _Asset->Alive(); }
  bool IsLoading() const;
  void SetAsset(Ref<Asset> asset) { _Asset = std::move(asset); }
  void Reset() { isAlive = true; }
  template <class T>
  Ref<T> GetAsset() const {
    return Ref<T>(IsLoaded() ? dynamic_cast<T*>(_Asset.Get()) : nullptr);
  }
  template <class T>
  void CancelCallback(const Handler<const Ref<T>&, const std::string&>& callback);  // in asset_load_request.h
  const QVDescAsset* AssetDesc() const;  // null when the package does not describe it
  void Dispose() override;
  using IRefCounter::Release;  // not the one of its references

  const std::string BundlePath, AssetName;
  const bool cacheable;
  bool isAlive = true;
  double visitTime = 0;  // s
  Ref<AssetLoadRequest> LoadRequest;
  Weak<Asset> assetWeakRef;  // once it is disposed of

 private:
  Ref<Asset> _Asset;
};

class AssetCache {
 public:
  int Capacity = 40, MemCapacity = 20 << 20;             // records, bytes
  void AddAssetToCache(const Ref<LoadedAsset>& record);  // or notes that it was used
  void ClearCache();

 private:
  bool isCacheFull() const;
  void CheckCapacity();
  std::vector<Ref<LoadedAsset>> cachePool, recyceList;  // the second ones were let go of, and others use their assets
};

class LoadedAssetContainer {
 public:
  Ref<LoadedAsset> GetLoaedAsset(std::string_view assetName);  // in other letters, too, which is an error
  Ref<LoadedAsset> NewLoaedAsset(const std::string& bundlePath, const std::string& assetName, bool cacheable);
  void RemoveLoadedAsset(std::string_view assetName);
  void UnloadUnusedAsset();
  void Dispose();
  static void ClearAssetCache() { assetCache.ClearCache(); }
  static void ReduceAssetCache() { assetCache.Capacity = 20, assetCache.MemCapacity = 10 << 20; }
  static inline AssetCache assetCache;

 private:
  std::vector<Ref<LoadedAsset>> _loadedAssetList;
};

// All that a bundle holds.
struct LoadedBundleAsset {
  explicit LoadedBundleAsset(std::string bundleName) : AssetBundle(std::move(bundleName)) {}
  void Load(Bundle& bundle) { AssetArr = bundle.LoadAll<Asset>(); }
  bool IsLoaded() const { return !AssetArr.empty(); }
  template <class T>
  Ref<T> GetAsset(std::string_view name) const {
    for (const Ref<Asset>& asset : AssetArr) {
      if (T* const fits = dynamic_cast<T*>(asset.Get()); fits && fits->path == name) return Ref<T>(fits);
    }
    return nullptr;
  }
  void Dispose() { AssetArr.clear(); }

  const std::string AssetBundle;
  std::vector<Ref<Asset>> AssetArr;
};
