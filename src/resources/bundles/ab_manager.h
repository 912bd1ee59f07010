// Opens bundles, which are files with many assets. A bundle may need others: then those are opened, too. A bundle is
// open only once. UnloadUnusedBundle() closes those that aren't in use. Main thread.
//
// Bundles come with the client's package. An update downloads newer ones into another folder: these are "external".
#pragma once

#include <map>
#include <string>
#include <vector>

#include "platform/engine/node.h"
#include "resources/bundles/asset_bundle_loader.h"

class ABManager : public Component {
 public:
  static constexpr int MAX_REQUEST = 100;  // files that may be opening at the same time
  using Callback = AssetBundleLoader::Callback;

  static ABManager* Instance() { return instance.Get(); }
  // Creates the manager, and starts opening the bundle with the manifest: the list of all bundles.
  static Ref<BundleRequest> Initialize(const std::string& manifestBundle);

  // Opens a bundle now. If that fails, there is a record all the same, but each asset of it is null.
  Ref<AssetBundleInfo> LoadSync(const std::string& name);
  // Opens a bundle in a later frame. Higher priorities come first.
  Ref<AssetBundleLoader> LoadAbAsync(const std::string& name, Callback complete, int prority = 0);

  // The file of a bundle. It is the downloaded one (external: true) if the package has another version of it, or none.
  static std::string GetAssetBundleUrl(const std::string& name, bool& external);
  static std::string GetAbPath(const std::string& name, bool& external);
  static std::string GetInPkgAssetBundlePath(const std::string& name) { return FilesRootPath + name; }
  // The names of all bundles that a bundle needs, directly or not, in the order of opening.
  static std::vector<std::string> GetAllDepPaths(const std::string& name);
  static void HandleBundleMissLogic(const std::string& name);
  static std::string GetAndroidAssetRelativePath();
  static std::string PlatformFolder();   // "Android"
  static std::string EXTERNAL_FOLDER();  // the folder of downloaded bundles. All folder paths here end with a slash
  // The folder of the package's bundles. The first path is for finding out whether they exist, the second for opening
  // them.
  static inline std::string BaseDownloadingURL, FilesRootPath;

  Ref<AssetBundleInfo> GetBundleInfo(const std::string& name) const;
  void RemoveBundleInfo(const Ref<AssetBundleInfo>& bundle);
  void UnloadUnusedBundle();  // bundles that only the closed ones needed may stay open until the next call
  void RemoveAll();           // closes all bundles. Requests that aren't complete start again

  // Starts opening the manifest of the downloaded bundles, and closes all bundles before. Null: nothing was downloaded.
  Ref<BundleRequest> LoadManifestExternal(const std::string& manifestBundle);
  static void SetManifestFrom(const Ref<BundleRequest>& opened, bool external = false);  // null: does nothing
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
  void StartNewLoaders();
  Ref<AssetBundleLoader> CreateLoader(const std::string& name);
  void Enqueue(const Ref<AssetBundleLoader>& loader) { _requestQueue.push_back(loader); }
  void LoadComplete(const Ref<AssetBundleLoader>& loader);
  Ref<Bundle> Open(const std::string& name);

  using Loaders = std::vector<Ref<AssetBundleLoader>>;
  std::map<std::string, Ref<AssetBundleInfo>, std::less<>> _loadedAssetBundle;
  std::map<std::string, Ref<AssetBundleLoader>> mLoaderCache;
  Loaders _nonCompleteLoaderSet;  // requested since the last frame
  Loaders _currentLoadQueue;      // started, and not complete yet
  Loaders _thisTimeLoaderSet;     // requested since all were complete the last time
  Loaders _requestQueue;          // the bundles that they need are open: their own files come next
  Loaders opening;                // their files are being opened
  AssetBundleLoadProgress _progress;

  static inline Weak<ABManager> instance;
  static inline Ref<BundleManifest> m_AssetBundleManifest, m_AssetBundleManifestExternal;
};
