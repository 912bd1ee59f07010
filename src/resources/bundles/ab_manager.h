// Where bundles lie, which are open, and what they need. Each is opened once, with all that it needs, and stays open
// until somebody unloads what is unused. Main thread.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "platform/engine/node.h"
#include "resources/bundles/asset_bundle_loader.h"

class ABManager : public Component {
 public:
  static constexpr int MAX_REQUEST = 100;  // files that are being opened
  using Callback = AssetBundleLoader::Callback;

  static ABManager* Instance() { return instance.Get(); }
  static Ref<BundleRequest> Initialize(const std::string& manifestBundle);  // begins to open that one

  // The record of a bundle that cannot be opened gives nothing.
  Ref<AssetBundleInfo> LoadSync(const std::string& name);
  // In a later frame, a higher priority first.
  Ref<AssetBundleLoader> LoadAbAsync(const std::string& name, Callback complete, int prority = 0);

  // Where a bundle lies: among the downloaded ones when the package describes another one, or has none.
  static std::string GetAssetBundleUrl(const std::string& name, bool& external);
  static std::string GetAbPath(const std::string& name, bool& external);
  static std::string GetInPkgAssetBundlePath(const std::string& name) { return FilesRootPath + name; }
  static std::vector<std::string> GetAllDepPaths(const std::string& name);  // what is needed first comes first
  static void HandleBundleMissLogic(const std::string& name);
  static std::string GetAndroidAssetRelativePath();
  static std::string PlatformFolder();   // "Android"
  static std::string EXTERNAL_FOLDER();  // of downloaded bundles. All folders end with a separator
  static inline std::string BaseDownloadingURL, FilesRootPath;  // in the package: to look for them, and to open them

  Ref<AssetBundleInfo> GetBundleInfo(const std::string& name) const;
  void RemoveBundleInfo(const Ref<AssetBundleInfo>& bundle);
  void UnloadUnusedBundle();  // what only those needed may stay until the next time
  void RemoveAll();           // what is being loaded starts anew

  // Of the downloaded bundles; none when there are none. What is open closes.
  Ref<BundleRequest> LoadManifestExternal(const std::string& manifestBundle);
  static void TakeManifest(const Ref<BundleRequest>& opened, bool external = false);  // nothing from none
  static void SetManifest(Ref<BundleManifest> manifest, bool external = false);

  std::function<void(const AssetBundleLoadProgress&)> onProgress;

  // --- nothing here calls these
  static bool CheckAssetBundleExist(const std::string& name);
  void RemoveBundle(const std::string& name);
  void CheckUnusedBundle() { UnloadUnusedBundle(); }

 private:
  friend AssetBundleLoader;
  void Awake() override { instance = this; }
  void Update() override;
  void StartNew();
  Ref<AssetBundleLoader> CreateLoader(const std::string& name);
  void Enqueue(const Ref<AssetBundleLoader>& loader) { _requestQueue.push_back(loader); }
  void LoadComplete(const Ref<AssetBundleLoader>& loader);
  Ref<Bundle> Open(const std::string& name);

  using Loaders = std::vector<Ref<AssetBundleLoader>>;
  std::map<std::string, Ref<AssetBundleInfo>, std::less<>> _loadedAssetBundle;
  std::map<std::string, Ref<AssetBundleLoader>> mLoaderCache;
  Loaders _nonCompleteLoaderSet;  // asked for since the last frame
  Loaders _currentLoadQueue;      // asked for, and not yet complete
  Loaders _thisTimeLoaderSet;     // asked for since it last was idle
  Loaders _requestQueue;          // have what they need, and wait for a turn
  Loaders opening;
  AssetBundleLoadProgress _progress;

  static inline Weak<ABManager> instance;
  static inline Ref<BundleManifest> m_AssetBundleManifest, m_AssetBundleManifestExternal;
};
