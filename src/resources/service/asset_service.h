// Loads what bundles hold, up to 16 assets at a time, and keeps what was used last. Comes up with the client, but
// nothing here loads through it: it is for who wants his loads counted. Main thread.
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
  static inline bool opensWhereItStarted = false;  // bundles of who builds them, not those in the package
  Routine Initialize();                            // from its end on the others find it among the services

  // The asset's record, which may still have to be loaded. Whoever asks for another type than those before him is an
  // error, and gets a Failure if he wants to be called.
  template <class T>
  Ref<LoadedAsset> LoadAsset(const std::string& bundlePath, const std::string& assetName,
                             const std::optional<AssetLoadCallback<T>>& callback = {}, bool cacheable = true) {
    return Load<T>(bundlePath, assetName, callback, {.cacheable = cacheable});
  }
  template <class T>
  Ref<LoadedAsset> LoadAssetBackground(const std::string& bundlePath, const std::string& assetName,
                                       const std::optional<AssetLoadCallback<T>>& callback = {}) {
    return Load<T>(bundlePath, assetName, callback, {.cacheable = false, .background = true});
  }
  template <class T>
  Ref<LoadedAsset> LoadAssetSync(const std::string& bundlePath, const std::string& assetName, bool cacheable = true) {
    if (!IsNamed(bundlePath, assetName)) return nullptr;
    const Ref<LoadedAsset> record = Record(bundlePath, assetName, cacheable);
    if (!record->IsLoaded()) {
      record->SetAsset(AssetBundleManager::LoadAssetSync(bundlePath, assetName, &AssetBundleManager::TakeAs<T>));
    }
    return record;
  }
  template <class T>
  Ref<LoadedAsset> AddOtherLoadedAsset(const Ref<T>& asset, const std::string& bundlePath,
                                       const std::string& assetName) {
    const Ref<LoadedAsset> record = Record(bundlePath, assetName, false);
    if (record->IsLoaded()) return record;
    record->LoadRequest = Make<TSAssetLoadRequestTyped<T>>(record);
    record->SetAsset(asset);
    return record;
  }
  Ref<AssetBundleLoadRequest> LoadAssetBundle(const std::string& bundlePath,
                                              AssetBundleLoadRequest::AssetBundleLoadCallback callback);
  Ref<LoadedAsset> GetLoadedAsset(const std::string& bundlePath, const std::string& assetName);
  void loadLevel(const std::string& bundlePath, const std::string& sceneName);

  void UnloadAssetBundle(const std::string& bundlePath);  // not while something of it is being loaded
  void UnLoadAssetBundle(const std::string& bundlePath) { AssetBundleManager::UnloadAssetBundle(bundlePath); }
  void UnLoadBundleAllAsset(const std::string& bundlePath);  // forgets its assets
  void UnloadAll();
  void UnloadAssetService();  // forgets what waits
  void UnloadAssetBundleManager() { AssetBundleManager::UnloadAllAssetBundle(); }
  void UnloadUnusedLoadedAsset();
  void RequestUnloadMarlUnusedAsset();  // once what is being loaded is there
  void ClearCacheAssets() { LoadedAssetContainer::ClearAssetCache(); }

  bool Loading() const;
  bool AssetUnloading() const { return step == Step::Unloading; }
  void LoadConcurrency(bool value) { _loadConcurrency = value; }  // without, only what runs in the background begins

 private:
  enum class Step { Loading, Level, Unloading };
  using Request = Ref<AssetLoadRequest>;
  struct LoadOptions {
    bool cacheable = true;    // the cache may keep the asset after its last user
    bool background = false;  // other loads come first
  };

  template <class T>
  Ref<LoadedAsset> Load(const std::string& bundlePath, const std::string& assetName,
                        const std::optional<AssetLoadCallback<T>>& callback, LoadOptions options) {
    if (!IsNamed(bundlePath, assetName)) {
      if (callback) (*callback)(nullptr, "path empty");
      return nullptr;
    }
    const Ref<LoadedAsset> record = Record(bundlePath, assetName, options.cacheable);
    if (!record->LoadRequest) record->LoadRequest = Make<TSAssetLoadRequestTyped<T>>(record);
    const Request request = record->LoadRequest;
    auto* const typed = dynamic_cast<TSAssetLoadRequestTyped<T>*>(request.Get());
    if (!typed) Diagnostic::Error(" load asset type error....  path:{0} name:{1}", bundlePath, assetName);
    if (callback) typed ? typed->CB.Add(*callback) : void(request->AddCallback<T>(*callback));
    if (!record->IsLoaded()) {
      Enqueue(request, options.background);
    } else if (callback) {
      request->isUnderWay = true;
      _callbackDelyEexList.push_back(record);
    }
    return record;
  }
  static bool IsNamed(const std::string& bundlePath, const std::string& assetName);
  Ref<LoadedAsset> Record(const std::string& bundlePath, const std::string& assetName, bool cacheable);
  void Enqueue(const Request& request, bool background);

  void OnDestroy() override;
  void Update() override;
  void ExcDelayCallback();
  void ConcurrencyLoadAsset();
  bool FinishLoads();  // answers whether some still go on
  Routine PrapareLevelload() override;

  std::map<std::string, LoadedAssetContainer> _BundleAssetContainerDict;
  std::deque<Request> _lowPriorityLoadingLst, _LoadingQueue;
  std::vector<Ref<LoadedAsset>> _callbackDelyEexList;  // loaded already, and somebody wants to hear of it
  std::array<Request, 16> _channelConcurrency;
  static constexpr std::size_t _lowPriorityChannelNumber = 2;  // the first ones also take what runs in the background
  bool _loadConcurrency = true;
  Step step = Step::Loading;
  Ref<RunningRoutine> _MarlCoro;  // loads a scene
};
using IAssetService = AssetService;
