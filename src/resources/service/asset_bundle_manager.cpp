/*
 * Keeps an entry with a count for each bundle name, and holds on to ABManager's record of the
 * bundle until that count reaches zero. Loading at once or through a callback both end in Retain()
 * for the bundle and for the bundles that GetAllDepPaths() lists, and unloading calls Release()
 * for the same names. A counted load therefore needs its own unload, or the bundles stay open.
 */
#include "resources/service/asset_bundle_manager.h"

// Returns the open bundle. Code outside of this class may have closed it since its last load: then it is opened again.
Ref<AssetBundleInfo> AssetBundleManager::Open(const std::string& bundleName) {
  const auto bundle = ABManager::Instance()->LoadSync(bundleName);
  // A name without an entry gets one with a null bundle here, so its first open counts as new.
  auto& knownBundle = m_LoadedAssetBundles[bundleName].m_AssetBundle;
  const bool isNew = knownBundle != bundle;
  knownBundle = bundle;
  if (isNew) bundle->Retain();  // all loads together count as one user. Release() ends that
  return bundle;
}

void AssetBundleManager::Retain(const std::string& bundleName) {
  Open(bundleName);
  ++m_LoadedAssetBundles[bundleName].m_ReferencedCount;
}

void AssetBundleManager::Release(const std::string& bundleName) {
  const auto found = m_LoadedAssetBundles.find(bundleName);
  // After two loads the count is 2: the first call lowers it to 1 and returns, the second reaches
  // 0 and goes on to close the bundle. A name without an entry is ignored.
  if (found == m_LoadedAssetBundles.end() || --found->second.m_ReferencedCount > 0) return;
  const Ref<AssetBundleInfo> bundle = found->second.m_AssetBundle;
  m_LoadedAssetBundles.erase(found);
  bundle->Release();
  ABManager* const manager = ABManager::Instance();
  const bool isUsed = bundle->refCount > 0 || bundle->UpdateReference() > 0;
  // If other code has closed the bundle since, there may be a newer record of it, which stays.
  if (manager && !isUsed && manager->GetBundleInfo(bundleName) == bundle) manager->RemoveBundleInfo(bundle);
}

Ref<AssetBundleLoadAssetOperation> AssetBundleManager::LoadAssetAsync(const std::string& bundleName,
                                                                      const std::string& assetName,
                                                                      LoadFunction loadAsset) {
  ABManager* const manager = ABManager::Instance();
  if (!manager) return nullptr;
  const auto operation = Make<AssetBundleLoadAssetOperation>();
  manager->LoadAbAsync(bundleName, [=](const Ref<AssetBundleInfo>& loaded) {
    // Counted even if the asset turns out to be missing, so the caller's unload still has a load
    // to end.
    Retain(bundleName);
    for (const std::string& needed : ABManager::GetAllDepPaths(bundleName)) Retain(needed);
    if (loaded->bundle && !assetName.empty()) operation->Asset = loadAsset(*loaded->bundle, assetName);
    // Set last: whoever polls it finds Asset already filled in.
    operation->IsDone = true;
  });
  return operation;
}

Ref<Asset> AssetBundleManager::LoadAssetSync(const std::string& bundleName, const std::string& assetName,
                                             LoadFunction loadAsset) {
  const Ref<Bundle> bundle = LoadAndGetAbSync(bundleName);
  return bundle ? loadAsset(*bundle, assetName) : nullptr;
}

Ref<Bundle> AssetBundleManager::LoadAndGetAbSync(const std::string& bundleName) {
  if (!ABManager::Instance()) return nullptr;
  if (!m_LoadedAssetBundles.contains(bundleName)) {
    for (const std::string& needed : ABManager::GetAllDepPaths(bundleName)) Retain(needed);
    Retain(bundleName);
  }
  return Open(bundleName)->bundle;
}

void AssetBundleManager::UnloadAssetBundle(const std::string& bundleName) {
  UnloadAssetBundleSelfOnly(bundleName);
  UnloadAssetbundleDependencies(bundleName);
}
void AssetBundleManager::UnloadAssetBundleSelfOnly(const std::string& bundleName) { Release(bundleName); }
void AssetBundleManager::UnloadAssetbundleDependencies(const std::string& bundleName) {
  for (const std::string& needed : ABManager::GetAllDepPaths(bundleName)) Release(needed);
}

// A bundle with a count of 3 takes three rounds. The name is copied because Release() still reads
// it after erasing the entry that holds the key.
void AssetBundleManager::UnloadAllAssetBundle() {
  while (!m_LoadedAssetBundles.empty()) Release(std::string(m_LoadedAssetBundles.begin()->first));
}
