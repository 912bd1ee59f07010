// Records of the assets that were requested from the asset service. A cache keeps the assets that were used last. An
// asset that leaves the cache is released; if it is still in use elsewhere and is requested again, it isn't loaded a
// second time. Main thread.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/framework/pools.h"
#include "platform/handler.h"
#include "resources/bundles/qv_asset_pool.h"
#include "resources/service/asset_bundle_manager.h"

class AssetLoadRequest;

// The record of one asset. Retain() and Release() count its users: the cache is one of them, and callers may be others.
// After the last Release(), the asset is released.
class LoadedAsset : public Object, public IRefCounter {
 public:
  LoadedAsset(std::string bundlePath, std::string assetName, bool cacheable);
  ~LoadedAsset() override;
  bool IsLoaded() const { return _Asset && _Asset->StillExists(); }
  bool IsLoading() const;
  void SetAsset(Ref<Asset> asset) { _Asset = std::move(asset); }
  void Reset() { isAlive = true; }
  template <class T>
  Ref<T> GetAsset() const {
    return Ref<T>(IsLoaded() ? dynamic_cast<T*>(_Asset.Get()) : nullptr);
  }
  template <class T>
  void CancelCallback(const Handler<const Ref<T>&, const std::string&>& callback);  // in asset_load_request.h
  const QVDescAsset* AssetDesc() const;  // null: the package has no description of it
  void Dispose() override;
  using IRefCounter::Release;  // Object has a function of that name, too

  const std::string BundlePath, AssetName;
  const bool cacheable;               // false: the cache doesn't keep it
  bool isAlive = true;                // false: Dispose() has released the asset
  double visitTime = 0;               // of the last request, in s
  Ref<AssetLoadRequest> LoadRequest;  // null: the asset was loaded without one
  Weak<Asset> assetWeakRef;           // the released asset; empty: it has ended

 private:
  Ref<Asset> _Asset;
};

// The assets that were used last, of all bundles.
class AssetCache {
 public:
  int Capacity = 40, MemCapacity = 20 << 20;             // records, bytes
  void AddAssetToCache(const Ref<LoadedAsset>& record);  // if it is there already, only its time changes
  void ClearCache();

 private:
  bool isCacheFull() const;
  void CheckCapacity();
  std::vector<Ref<LoadedAsset>> cachePool;
  std::vector<Ref<LoadedAsset>> recyceList;  // left the cache, but their assets may still be in use
};

// The records of one bundle's assets.
class LoadedAssetContainer {
 public:
  // Null: not requested yet. If only upper and lower case differ, the record is found, too, but an error is logged.
  Ref<LoadedAsset> GetLoaedAsset(std::string_view assetName);
  Ref<LoadedAsset> NewLoaedAsset(const std::string& bundlePath, const std::string& assetName, bool cacheable);
  void UnloadUnusedAsset();  // releases the assets that have no user
  void Dispose();            // releases all
  static void ClearAssetCache() { assetCache.ClearCache(); }
  static inline AssetCache assetCache;

  // --- nothing here calls these
  void RemoveLoadedAsset(std::string_view assetName);
  static void ReduceAssetCache() { assetCache.Capacity = 20, assetCache.MemCapacity = 10 << 20; }

 private:
  std::vector<Ref<LoadedAsset>> _loadedAssetList;
};

// All assets of a bundle. Nothing here uses this class.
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
