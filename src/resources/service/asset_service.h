// Loads assets from bundles, up to 16 at a time, and keeps the last ones in a cache. The client starts this service,
// because Initialize() opens the bundles' manifests. But the game itself loads its assets by ResourceManager.
// Main thread.
#pragma once

#include <array>
#include <deque>
#include <optional>

#include "platform/services/services.h"
#include "resources/service/asset_load_request.h"
#include "resources/service/base_loader.h"

class AssetService : public BaseLoader {
 public:
  using BaseLoader::Load;
  static inline bool usesEditorBundles = false;  // true: uses the bundles of a developer's own build
  Routine Initialize();                          // at its end, Services knows this service

  // Returns the asset's record, which may still have to be loaded. All callers have to use the same T for an asset:
  // another one is logged as an error, and a callback with it throws a Failure, unless the first T was Asset.
  template <class T>
  Ref<LoadedAsset> LoadAsset(const std::string& bundlePath, const std::string& assetName,
                             const std::optional<AssetLoadCallback<T>>& callback = {}, bool cacheable = true) {
    return Load<T>(bundlePath, assetName, callback, {.cacheable = cacheable});
  }
  // The same, but loads after the others, and the cache doesn't keep the asset.
  template <class T>
  Ref<LoadedAsset> LoadAssetBackground(const std::string& bundlePath, const std::string& assetName,
                                       const std::optional<AssetLoadCallback<T>>& callback = {}) {
    return Load<T>(bundlePath, assetName, callback, {.cacheable = false, .background = true});
  }
  // Loads the asset now. If there is no such asset, the record is empty.
  template <class T>
  Ref<LoadedAsset> LoadAssetSync(const std::string& bundlePath, const std::string& assetName, bool cacheable = true) {
    if (!CheckNames(bundlePath, assetName)) return nullptr;
    const Ref<LoadedAsset> record = GetOrAddRecord(bundlePath, assetName, cacheable);
    if (!record->IsLoaded()) {
      record->SetAsset(AssetBundleManager::LoadAssetSync(bundlePath, assetName, &AssetBundleManager::LoadAs<T>));
    }
    return record;
  }
  // Adds an asset that didn't come from this service, as if it had been loaded from the bundle.
  template <class T>
  Ref<LoadedAsset> AddOtherLoadedAsset(const Ref<T>& asset, const std::string& bundlePath,
                                       const std::string& assetName) {
    const Ref<LoadedAsset> record = GetOrAddRecord(bundlePath, assetName, false);
    if (record->IsLoaded()) return record;
    record->LoadRequest = Make<TSAssetLoadRequestTyped<T>>(record);
    record->SetAsset(asset);
    return record;
  }
  // Opens a bundle, and calls back with its name, or with "Error".
  Ref<AssetBundleLoadRequest> LoadAssetBundle(const std::string& bundlePath,
                                              AssetBundleLoadRequest::AssetBundleLoadCallback callback);
  // The record of an asset; null: it wasn't requested, or was unloaded since.
  Ref<LoadedAsset> GetLoadedAsset(const std::string& bundlePath, const std::string& assetName);
  void loadLevel(const std::string& bundlePath, const std::string& sceneName);  // in place of the current scene

  // These two end a load of the bundle. While assets of it are being loaded, the first one only logs an error. The
  // second one, whose name has a capital L, doesn't check that.
  void UnloadAssetBundle(const std::string& bundlePath);
  void UnLoadAssetBundle(const std::string& bundlePath) { AssetBundleManager::UnloadAssetBundle(bundlePath); }
  void UnLoadBundleAllAsset(const std::string& bundlePath);  // its assets, but not the bundle
  void UnloadAll();                                          // the assets and their bundles
  void UnloadAssetService();                                 // drops all requests that wait
  void UnloadAssetBundleManager() { AssetBundleManager::UnloadAllAssetBundle(); }
  void UnloadUnusedLoadedAsset();       // releases the assets that neither the cache nor a caller uses
  void RequestUnloadMarlUnusedAsset();  // closes unused bundles when the current loads have ended
  void ClearCacheAssets() { LoadedAssetContainer::ClearAssetCache(); }

  bool Loading() const;
  bool AssetUnloading() const { return step == Step::Unloading; }
  void LoadConcurrency(bool value) { _loadConcurrency = value; }  // false: only background loads are started

 private:
  enum class Step {
    Loading,   // loads assets, or waits for requests
    Level,     // loads a scene: no other load is started
    Unloading  // waits for the loads that were started, and then closes unused bundles
  };
  using Request = Ref<AssetLoadRequest>;
  struct LoadOptions {
    bool cacheable = true;    // the cache may keep the asset after its last user
    bool background = false;  // other loads come first
  };

  template <class T>
  Ref<LoadedAsset> Load(const std::string& bundlePath, const std::string& assetName,
                        const std::optional<AssetLoadCallback<T>>& callback, LoadOptions options) {
    if (!CheckNames(bundlePath, assetName)) {
      if (callback) (*callback)(nullptr, "path empty");
      return nullptr;
    }
    const Ref<LoadedAsset> record = GetOrAddRecord(bundlePath, assetName, options.cacheable);
    if (!record->LoadRequest) record->LoadRequest = Make<TSAssetLoadRequestTyped<T>>(record);
    const Request request = record->LoadRequest;
    auto* const typed = dynamic_cast<TSAssetLoadRequestTyped<T>*>(request.Get());
    if (!typed) Diagnostic::Error(" load asset type error....  path:{0} name:{1}", bundlePath, assetName);
    if (callback && typed) typed->CB.Add(*callback);
    if (callback && !typed) request->AddCallback<T>(*callback);  // throws, unless the first T was Asset
    if (!record->IsLoaded()) {
      Enqueue(request, options.background);
    } else if (callback) {
      request->isPending = true;
      _callbackDelyEexList.push_back(record);
    }
    return record;
  }
  static bool CheckNames(const std::string& bundlePath, const std::string& assetName);
  Ref<LoadedAsset> GetOrAddRecord(const std::string& bundlePath, const std::string& assetName, bool cacheable);
  void Enqueue(const Request& request, bool background);

  void OnDestroy() override;
  void Update() override;
  void ExcDelayCallback();
  void ConcurrencyLoadAsset();
  bool FinishLoads();  // completes the loads that are done; true: some aren't
  Routine PrapareLevelload() override;

  std::map<std::string, LoadedAssetContainer> _BundleAssetContainerDict;
  std::deque<Request> _lowPriorityLoadingLst, _LoadingQueue;
  std::vector<Ref<LoadedAsset>> _callbackDelyEexList;  // were loaded already: the next frame calls back
  std::array<Request, 16> _channelConcurrency;
  static constexpr std::size_t _lowPriorityChannelNumber = 2;  // so many channels also take background loads
  bool _loadConcurrency = true;
  Step step = Step::Loading;
  Ref<RunningRoutine> _MarlCoro;  // loads a scene; null: none is being loaded
};
using IAssetService = AssetService;
