/*
 * Moves requests from two queues through the channels, a step in each frame. Load() enqueues the
 * request of a record, Update() starts it in a free channel, and a later frame finds its operation
 * done and has the callbacks called. What a frame does depends on step: while a scene loads or
 * unused bundles are about to close, no new request starts. Records are kept per bundle together
 * with their request, so later callers of the same asset share both.
 */
#include "resources/service/asset_service.h"

#include <algorithm>

#include "core/config/frame_application.h"
#include "resources/resource_manager.h"

Routine AssetService::Initialize() {
  GetNode().KeepAcrossScenes();
  const std::string folder = "/" + ABManager::GetAndroidAssetRelativePath(), packed = FrameApplication::AssetPath();
  ABManager::BaseDownloadingURL = packed + folder;
  ABManager::FilesRootPath = (usesEditorBundles ? FrameConfig::EditorAssetBundleFileRelativePath() : packed) + folder;
  QVAssetPool::Instance().LoadInternal();
  const auto manifest = ABManager::Initialize(ABManager::BaseDownloadingURL + ABManager::PlatformFolder());
  const auto downloaded = ABManager::Instance()->LoadManifestExternal(ABManager::PlatformFolder());
  const auto areOpen = [=] { return manifest->IsDone() && (!downloaded || downloaded->IsDone()); };
  co_await Until(areOpen);
  ABManager::SetManifestFrom(manifest);
  constexpr bool isExternal = true;
  ABManager::SetManifestFrom(downloaded, isExternal);
  // Comes last, so that code which finds the service through Services can rely on the manifests.
  Services::AddService<IAssetService>(this);
}

void AssetService::OnDestroy() {
  // Bundles go last, since disposing of the assets still releases the bundles that those needed.
  UnloadAssetService();
  for (auto& [path, assets] : std::exchange(_BundleAssetContainerDict, {})) assets.Dispose();
  ClearCacheAssets();
  UnloadAssetBundleManager();
  QVBehaviour::OnDestroy();
}

// --- requests

bool AssetService::CheckNames(const std::string& bundlePath, const std::string& assetName) {
  if (!bundlePath.empty() && !assetName.empty()) return true;
  Diagnostic::Error(" load asset bundle path {0} error {1}", bundlePath, assetName);
  return false;
}

Ref<LoadedAsset> AssetService::GetOrAddRecord(const std::string& bundlePath, const std::string& assetName,
                                              bool cacheable) {
  LoadedAssetContainer& assets = _BundleAssetContainerDict[bundlePath];
  const Ref<LoadedAsset> existing = assets.GetLoaedAsset(assetName);
  // The cacheable argument matters only for a new record. An existing one keeps its own setting.
  if (!existing) return assets.NewLoaedAsset(bundlePath, assetName, cacheable);
  existing->Reset();  // its asset may have been released: then the caller loads it again
  return existing;
}

Ref<LoadedAsset> AssetService::GetLoadedAsset(const std::string& bundlePath, const std::string& assetName) {
  const auto found = _BundleAssetContainerDict.find(bundlePath);
  // Uses find(), so that asking for an unknown bundle adds no empty container. A hit also counts
  // as a visit for the cache.
  return found == _BundleAssetContainerDict.end() ? nullptr : found->second.GetLoaedAsset(assetName);
}

Ref<AssetBundleLoadRequest> AssetService::LoadAssetBundle(const std::string& bundlePath,
                                                          AssetBundleLoadRequest::AssetBundleLoadCallback callback) {
  // Each call has a request of its own, so two calls for one bundle count as two loads and need
  // two unloads.
  const auto request = AssetBundleLoadRequest::Get(bundlePath, std::move(callback));
  Enqueue(request, false);  // false: not in the background
  return request;
}

// A request that waits in the background moves to the other queue if it is made again without `background`.
void AssetService::Enqueue(const Request& request, bool background) {
  const auto isIn = [&](const auto& requests) { return std::ranges::find(requests, request) != requests.end(); };
  request->isPending = true;
  // A request may be in only one place at a time, or it would be loaded twice.
  if (isIn(_LoadingQueue) || isIn(_channelConcurrency)) return;
  if (background && isIn(_lowPriorityLoadingLst)) return;
  std::erase(_lowPriorityLoadingLst, request);
  (background ? _lowPriorityLoadingLst : _LoadingQueue).push_back(request);
}

bool AssetService::Loading() const {
  return !_LoadingQueue.empty() || !_lowPriorityLoadingLst.empty() || _MarlCoro ||
         std::ranges::any_of(_channelConcurrency, [](const Request& request) { return bool(request); });
}

// --- each frame

void AssetService::Update() {
  ExcDelayCallback();
  switch (step) {
    case Step::Loading: return ConcurrencyLoadAsset();
    case Step::Level:  // a scene is loading
      if (_MarlCoro->IsRunning()) return;
      _MarlCoro = nullptr;
      break;
    case Step::Unloading:
      const bool areLoadsRunning = FinishLoads();
      if (areLoadsRunning) return;
      ResourceManager::UnloadUnused();
      break;
  }
  step = Step::Loading;
}

// Calls the callbacks that were added in the last frame for assets that had been loaded before.
void AssetService::ExcDelayCallback() {
  // The list is emptied first, because a callback may request another loaded asset, which then
  // waits for the next frame. A record can be in the list twice: its first turn calls all its
  // callbacks, and the second finds none left.
  for (const auto& record : std::exchange(_callbackDelyEexList, {})) {
    record->LoadRequest->isPending = false;
    if (record->IsLoaded()) record->LoadRequest->DoDoneAction();
  }
}

// Gives each free channel the next request, and starts to load it.
void AssetService::ConcurrencyLoadAsset() {
  const auto takeNext = [](std::deque<Request>& waiting, Request& channel) {
    if (channel || waiting.empty()) return;
    channel = waiting.front();
    waiting.pop_front();
  };
  // Done before the loop, so that channels which become free here are filled again in the same
  // frame.
  FinishLoads();
  for (std::size_t i = 0; i < _channelConcurrency.size(); ++i) {
    Request& channel = _channelConcurrency[i];
    // The order gives normal requests precedence. With one normal and three background requests
    // and all channels free, channel 0 takes the normal one and channel 1 a background one. The
    // other two wait until channel 0 or 1 is free again.
    if (_loadConcurrency) takeNext(_LoadingQueue, channel);
    if (i < _lowPriorityChannelNumber) takeNext(_lowPriorityLoadingLst, channel);
    if (!channel || channel->mLoadOperation) continue;  // no request, or it was started in an earlier frame
    channel->RequestLoad();
    // The channel is free before the callbacks run, since they may request the same asset again.
    if (!channel->mLoadOperation) std::exchange(channel, nullptr)->OnLoadFailed();
  }
}

bool AssetService::FinishLoads() {
  bool isLoading = false;
  for (Request& channel : _channelConcurrency) {
    if (!channel || !channel->mLoadOperation) continue;
    // This includes loads that found no such asset: their callbacks get null. OnLoadFailed() is
    // only for loads that could not start. As there, the channel is emptied before the callbacks
    // run.
    if (channel->mLoadOperation->IsDone)
      std::exchange(channel, nullptr)->OnLoadSuccessful();
    else
      isLoading = true;
  }
  return isLoading;
}

// --- scenes

void AssetService::loadLevel(const std::string& bundlePath, const std::string& sceneName) {
  if (_MarlCoro) return Diagnostic::Error(" current in level loading... ");
  step = Step::Level;
  _MarlCoro = Run(LoadLevel(bundlePath, sceneName));
}

// Update() doesn't finish loads while a scene is loading, so this routine does it. Requests still
// in the queues wait until the scene is there.
Routine AssetService::PrapareLevelload() {
  const auto areLoaded = [this] { return !FinishLoads(); };
  co_await Until(areLoaded);
}

// --- unloading

void AssetService::UnloadAssetBundle(const std::string& bundlePath) {
  // Free channels are null, hence the first test.
  const auto isOfBundle = [&](const Request& request) { return request && request->AssetBundlePath == bundlePath; };
  if (std::ranges::any_of(_LoadingQueue, isOfBundle) || std::ranges::any_of(_channelConcurrency, isOfBundle))
    return Diagnostic::Error(" assetbundle{0} in loading can not unload ", bundlePath);
  AssetBundleManager::UnloadAssetBundle(bundlePath);
}

void AssetService::UnLoadBundleAllAsset(const std::string& bundlePath) {
  const auto found = _BundleAssetContainerDict.find(bundlePath);
  if (found != _BundleAssetContainerDict.end()) found->second.Dispose();
}

void AssetService::UnloadAll() {
  for (auto& [bundlePath, assets] : std::exchange(_BundleAssetContainerDict, {})) {
    assets.Dispose();
    UnloadAssetBundle(bundlePath);
  }
}

void AssetService::UnloadAssetService() {
  for (auto* const waiting : {&_lowPriorityLoadingLst, &_LoadingQueue}) {
    // Loads that already have a channel go on. The callbacks of a dropped request stay in it, and
    // are called if its asset is requested again before it is disposed of.
    for (const Request& request : std::exchange(*waiting, {})) request->isPending = false;
  }
  for (const auto& record : std::exchange(_callbackDelyEexList, {})) record->LoadRequest->isPending = false;
}

void AssetService::UnloadUnusedLoadedAsset() {
  for (auto& [bundlePath, assets] : _BundleAssetContainerDict) assets.UnloadUnusedAsset();
}

void AssetService::RequestUnloadMarlUnusedAsset() {
  // Leaves a scene load alone: if step changed then, Update() would not clear _MarlCoro, and
  // loadLevel() would refuse every later scene.
  if (step == Step::Loading) step = Step::Unloading;
}
