// Bundles for the asset service, counted by load: one closes with the last load that was unloaded, unless others use
// it. What they need is counted apart. All are opened by ABManager, so that none is open twice. Main thread.
#pragma once

#include "resources/bundles/ab_manager.h"

// An asset on its way, or only its bundle.
struct AssetBundleLoadAssetOperation : Object {
  bool IsDone = false;
  Ref<::Asset> Asset;
};

class AssetBundleManager {
 public:
  using Take = Ref<Asset> (*)(Bundle& bundle, const std::string& assetName);
  template <class T>
  static Ref<Asset> TakeAs(Bundle& bundle, const std::string& assetName) {
    return bundle.Load<T>(assetName);
  }

  // None without a manager of bundles. Without a name only the bundle is opened.
  static Ref<AssetBundleLoadAssetOperation> LoadAssetAsync(const std::string& bundleName, const std::string& assetName,
                                                           Take take);
  static Ref<Asset> LoadAssetSync(const std::string& bundleName, const std::string& assetName, Take take);
  static Ref<Bundle> LoadAndGetAbSync(const std::string& bundleName);  // no load of its own when there is one

  // What was taken stays with its users.
  static void UnloadAssetBundle(const std::string& bundleName);
  static void UnloadAssetBundleSelfOnly(const std::string& bundleName);
  static void UnloadAssetbundleDependencies(const std::string& bundleName);
  static void UnloadAllAssetBundle();

 private:
  struct LoadedAssetBundle {
    Ref<AssetBundleInfo> m_AssetBundle;
    int m_ReferencedCount = 0;  // loads
  };
  static void Hold(const std::string& bundleName);
  static void LetGo(const std::string& bundleName);
  static Ref<AssetBundleInfo> Open(const std::string& bundleName);
  static inline std::map<std::string, LoadedAssetBundle> m_LoadedAssetBundles;
};
