// Counts the loads of each bundle for the asset service. A bundle closes when all its loads were unloaded, unless
// others use it. The bundles that it needs are counted separately. ABManager opens all of them, so that none is open
// twice. Main thread.
#pragma once

#include "resources/bundles/ab_manager.h"

// An asset that is being loaded, or only its bundle.
struct AssetBundleLoadAssetOperation : Object {
  bool IsDone = false;
  Ref<::Asset> Asset;  // null: not done, only the bundle was wanted, or there is no such asset
};

class AssetBundleManager {
 public:
  using LoadFunction = Ref<Asset> (*)(Bundle& bundle, const std::string& assetName);
  template <class T>
  static Ref<Asset> LoadAs(Bundle& bundle, const std::string& assetName) {
    return bundle.Load<T>(assetName);
  }

  // Null: there is no ABManager. An empty asset name only opens the bundle. `loadAsset` is LoadAs<T>.
  static Ref<AssetBundleLoadAssetOperation> LoadAssetAsync(const std::string& bundleName, const std::string& assetName,
                                                           LoadFunction loadAsset);
  static Ref<Asset> LoadAssetSync(const std::string& bundleName, const std::string& assetName, LoadFunction loadAsset);
  static Ref<Bundle> LoadAndGetAbSync(const std::string& bundleName);  // counts as a load only if it is the first one

  // Assets that are in use stay.
  static void UnloadAssetBundle(const std::string& bundleName);
  static void UnloadAssetBundleSelfOnly(const std::string& bundleName);
  static void UnloadAssetbundleDependencies(const std::string& bundleName);
  static void UnloadAllAssetBundle();

 private:
  struct LoadedAssetBundle {
    Ref<AssetBundleInfo> m_AssetBundle;
    int m_ReferencedCount = 0;  // loads
  };
  static void Retain(const std::string& bundleName);   // counts a load
  static void Release(const std::string& bundleName);  // ends a load, and closes the bundle after the last one
  static Ref<AssetBundleInfo> Open(const std::string& bundleName);
  static inline std::map<std::string, LoadedAssetBundle> m_LoadedAssetBundles;
};
