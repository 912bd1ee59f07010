#include "resources/bundles/ab_manager.h"

#include <algorithm>

#include "core/config/frame_config.h"
#include "core/config/platform_choose.h"
#include "core/files/file_util.h"
#include "core/log/diagnostic.h"
#include "platform/device.h"
#include "platform/text.h"
#include "resources/bundles/collection_pools.h"
#include "resources/bundles/qv_asset_pool.h"
#include "resources/bundles/qv_enc_util.h"

// Other bundles have some bytes in front of their content, but those with a manifest have none.
constexpr int64_t manifestOffset = 0;

Ref<BundleRequest> ABManager::Initialize(const std::string& manifestBundle) {
  Node& node = Node::Create("ABManager");
  node.KeepAcrossScenes();
  node.Add<ABManager>();
  m_AssetBundleManifest = m_AssetBundleManifestExternal = nullptr;
  return BundleRequest::Start(manifestBundle, manifestOffset);
}

// --- the bundles' files

std::string ABManager::PlatformFolder() {
  switch (PlatformChoose::OnChooseWhichPlatfrom()) {
    case Platform::IOS: return "iOS";
    case Platform::Win32: return "Windows";
    default: return "Android";  // also in the editor
  }
}

std::string ABManager::EXTERNAL_FOLDER() {
  return Folders::persistent + "/" + FrameConfig::AssetBundlesFolder + "//" + PlatformFolder() + "/";
}

std::string ABManager::GetAndroidAssetRelativePath() {
  return Format("{0}/{1}/", FrameConfig::AssetBundlesFolder, PlatformFolder());
}

std::string ABManager::GetAssetBundleUrl(const std::string& name, bool& external) {
  const std::string packed = BaseDownloadingURL + name, downloaded = EXTERNAL_FOLDER() + name;
  const QVAssetPool& pool = QVAssetPool::Instance();
  const auto* const downloadedDesc = pool.GetAssetbundleDesc(name, true);
  const auto* const packedDesc = pool.GetAssetbundleDesc(name, false);
  external = false;
  if (!downloadedDesc) return packed;
  const bool isInPackage = FileUtils::Exists(packed);
  const bool isSameVersion = packedDesc && packedDesc->CRC == downloadedDesc->CRC;
  if (isInPackage && isSameVersion) return packed;
  external = FileUtils::Exists(downloaded);
  if (external) return downloaded;
  // The downloaded file is gone. The package's version takes its place, if there is one.
  if (!isInPackage) HandleBundleMissLogic(name);
  return packed;
}

std::string ABManager::GetAbPath(const std::string& name, bool& external) {
  const std::string path = GetAssetBundleUrl(name, external);
  return external ? path : GetInPkgAssetBundlePath(name);
}

void ABManager::HandleBundleMissLogic(const std::string& name) {
  Diagnostic::Error("AssetBundleManager: bundle {0} is missing", name);
}

bool ABManager::CheckAssetBundleExist(const std::string& name) {
  const QVAssetPool& pool = QVAssetPool::Instance();
  return pool.GetAssetbundleDesc(name, false) || pool.GetAssetbundleDesc(name, true);  // packed or downloaded
}

// --- the bundles that a bundle needs

static std::vector<std::string> DependenciesOf(const Ref<BundleManifest>& manifest, const std::string& name) {
  if (!manifest) return {};
  const auto found = manifest->dependencies.find(name);
  return found == manifest->dependencies.end() ? std::vector<std::string>() : found->second;
}

std::vector<std::string> ABManager::GetAllDepPaths(const std::string& name) {
  bool external = false;  // true: the downloaded version of the bundle is used, and it may need other bundles
  if (m_AssetBundleManifestExternal) GetAssetBundleUrl(name, external);
  return DependenciesOf(external ? m_AssetBundleManifestExternal : m_AssetBundleManifest, name);
}

// " a b" if the bundles a and b need each other; "": no bundles do
static std::string FindCircularDependencies(const Ref<BundleManifest>& manifest) {
  std::string circle;
  for (const auto& [name, neededBundles] : manifest->dependencies) {
    const auto needsThisBundle = [&, &name = name](const std::string& needed) {
      const auto itsDependencies = DependenciesOf(manifest, needed);
      return std::ranges::find(itsDependencies, name) != itsDependencies.end();
    };
    if (std::ranges::any_of(neededBundles, needsThisBundle)) circle += " " + name;
  }
  return circle;
}

// Bundles that need each other can be opened all the same, but are reported: they were packed wrongly.
void ABManager::SetManifest(Ref<BundleManifest> manifest, bool external) {
  if (const std::string circle = manifest ? FindCircularDependencies(manifest) : ""; !circle.empty())
    Diagnostic::Error("AssetBundleManager: bundles need each other:{0}", circle);
  (external ? m_AssetBundleManifestExternal : m_AssetBundleManifest) = std::move(manifest);
}

void ABManager::SetManifestFrom(const Ref<BundleRequest>& opened, bool external) {
  if (const Ref<Bundle> bundle = opened ? opened->Get() : nullptr)
    SetManifest(bundle->Load<BundleManifest>(BundleManifest::name), external);
}

// --- opening at once

// If a loader is opening the file already, waits for it. Otherwise opens the file here.
Ref<Bundle> ABManager::Open(const std::string& name) {
  const auto loader = mLoaderCache.find(name);
  if (loader != mLoaderCache.end() && loader->second->request) return loader->second->request->Get();
  bool external = false;
  return Bundle::Open(GetAbPath(name, external), QVEncUtil::ENC_OFFSET);
}

Ref<AssetBundleInfo> ABManager::LoadSync(const std::string& name) {
  if (const auto found = _loadedAssetBundle.find(name); found != _loadedAssetBundle.end()) return found->second;
  const auto record = Make<AssetBundleInfo>(name);
  record->_isReady = false;
  _loadedAssetBundle[name] = record;  // first, since a needed bundle may need this one, too
  for (const std::string& neededName : GetAllDepPaths(name)) {
    // If the needed bundle isn't ready, this call comes from its own LoadSync(): the two bundles need each other. Then
    // only one of them counts the other as needed. Otherwise neither would ever be unused, and close.
    if (const auto needed = LoadSync(neededName); needed->_isReady) record->AddDependency(needed);
  }
  record->bundle = Open(name);
  record->_isReady = true;
  return record;
}

// --- opening over several frames

Ref<AssetBundleLoader> ABManager::CreateLoader(const std::string& name) {
  Ref<AssetBundleLoader>& loader = mLoaderCache[name];
  if (!loader) loader = Make<AssetBundleLoader>(name);
  return loader;
}

static void AddOnce(std::vector<Ref<AssetBundleLoader>>& loaders, const Ref<AssetBundleLoader>& loader) {
  if (std::ranges::find(loaders, loader) == loaders.end()) loaders.push_back(loader);
}

Ref<AssetBundleLoader> ABManager::LoadAbAsync(const std::string& name, Callback complete, int prority) {
  const Ref<AssetBundleLoader> loader = CreateLoader(name);
  loader->SetPrority(prority);
  if (complete) loader->onComplete.push_back(std::move(complete));
  AddOnce(_nonCompleteLoaderSet, loader);
  AddOnce(_thisTimeLoaderSet, loader);
  return loader;
}

void ABManager::StartNewLoaders() {
  const Loaders newLoaders = std::exchange(_nonCompleteLoaderSet, {});
  if (newLoaders.empty()) return;
  for (const auto& loader : newLoaders) AddOnce(_currentLoadQueue, loader);
  _progress = {.total = int(_currentLoadQueue.size()), .loader = {}};
  for (const auto& loader : newLoaders) loader->Start();
}

// Each frame: completes the bundles whose files are open, starts the new requests, and opens the next files.
void ABManager::Update() {
  for (const auto& loader : Loaders(opening)) {
    if (loader->request && !loader->request->IsDone()) continue;
    std::erase(opening, loader);
    if (loader->request) loader->Complete();  // null: the loader was reset
  }
  StartNewLoaders();
  std::ranges::sort(_requestQueue, AssetBundleLoader::ComesBefore);
  while (int(opening.size()) < MAX_REQUEST && !_requestQueue.empty()) {
    const Ref<AssetBundleLoader> next = _requestQueue.front();
    _requestQueue.erase(_requestQueue.begin());
    if (next->isComplete()) continue;
    if (_loadedAssetBundle.contains(next->bundleName)) {
      next->Complete();
      continue;
    }
    next->LoadBundle();
    opening.push_back(next);
  }
}

void ABManager::LoadComplete(const Ref<AssetBundleLoader>& loader) {
  std::erase(_currentLoadQueue, loader);
  if (onProgress) {
    _progress.loader = loader;
    _progress.complete = _progress.total - int(_currentLoadQueue.size());
    onProgress(_progress);
  }
  // _nonCompleteLoaderSet has the loaders that were requested since the last frame, and haven't started yet.
  if (!_currentLoadQueue.empty() || !_nonCompleteLoaderSet.empty()) return;
  // All requests are complete. From now on, the bundles stay open for at least 5 s.
  for (const auto& finished : std::exchange(_thisTimeLoaderSet, {})) {
    if (finished->bundleInfo) finished->bundleInfo->ResetLifeTime();
  }
}

// --- closing

Ref<AssetBundleInfo> ABManager::GetBundleInfo(const std::string& name) const {
  const auto found = _loadedAssetBundle.find(LowerCase(name));
  return found == _loadedAssetBundle.end() ? nullptr : found->second;
}

void ABManager::RemoveBundleInfo(const Ref<AssetBundleInfo>& bundle) {
  _loadedAssetBundle.erase(bundle->bundleName);
  bundle->Dispose();
}

void ABManager::RemoveBundle(const std::string& name) {
  if (const auto bundle = GetBundleInfo(name)) RemoveBundleInfo(bundle);
}

void ABManager::UnloadUnusedBundle() {
  auto all = ListPool<Ref<AssetBundleInfo>>::Get();
  for (const auto& [name, bundle] : _loadedAssetBundle) all.push_back(bundle);
  for (const auto& bundle : all) {
    if (bundle->isUnused()) RemoveBundleInfo(bundle);
  }
  ListPool<Ref<AssetBundleInfo>>::Release(std::move(all));
}

void ABManager::RemoveAll() {
  opening.clear();
  _requestQueue.clear();
  _currentLoadQueue.clear();
  for (const auto& [name, bundle] : std::exchange(_loadedAssetBundle, {})) bundle->Dispose();
  for (const auto& [name, loader] : mLoaderCache) {
    if (loader->state != AssetBundleLoader::LoadState::State_Loading) continue;
    const int prority = loader->prority();
    loader->Reset();
    if (loader->onComplete.empty()) continue;
    loader->SetPrority(prority);
    AddOnce(_nonCompleteLoaderSet, loader);  // a callback waits for the bundle
  }
}

Ref<BundleRequest> ABManager::LoadManifestExternal(const std::string& manifestBundle) {
  QVAssetPool::Instance().LoadExternal();
  bool external = false;
  const std::string path = GetAssetBundleUrl(manifestBundle, external);
  if (!external) return nullptr;
  constexpr bool withAssets = true, withoutAssets = false;  // without: assets in use stay
  if (const auto found = _loadedAssetBundle.find(path); found != _loadedAssetBundle.end() && found->second->bundle)
    found->second->bundle->Unload(withAssets);
  Bundle::UnloadAll(withoutAssets);
  return BundleRequest::Start(path, manifestOffset);
}
