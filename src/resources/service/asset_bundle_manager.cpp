#include "resources/service/asset_bundle_manager.h"

void AssetBundleManager::Hold(const std::string& bundleName) {
  const auto bundle = ABManager::Instance()->LoadSync(bundleName);
  bundle->Retain();
  m_LoadedAssetBundles[bundleName].push_back(bundle);
}

// The bundle may have been closed, and opened again by others.
void AssetBundleManager::LetGo(const std::string& bundleName) {
  const auto found = m_LoadedAssetBundles.find(bundleName);
  if (found == m_LoadedAssetBundles.end()) return;
  const Ref<AssetBundleInfo> bundle = found->second.back();
  found->second.pop_back();
  if (found->second.empty()) m_LoadedAssetBundles.erase(found);
  bundle->Release();
  ABManager* const manager = ABManager::Instance();
  const bool isUsed = bundle->refCount > 0 || bundle->UpdateReference() > 0;
  if (manager && !isUsed && manager->GetBundleInfo(bundleName) == bundle) manager->RemoveBundleInfo(bundle);
}

Ref<AssetBundleLoadAssetOperation> AssetBundleManager::LoadAssetAsync(const std::string& bundleName,
                                                                      const std::string& assetName, Take take) {
  ABManager* const manager = ABManager::Instance();
  if (!manager) return nullptr;
  const auto operation = Make<AssetBundleLoadAssetOperation>();
  manager->LoadAbAsync(bundleName, 0, [=](const Ref<AssetBundleInfo>& loaded) {
    Hold(bundleName);
    for (const std::string& needed : ABManager::GetAllDepPaths(bundleName)) Hold(needed);
    operation->bundle = loaded->bundle;
    if (loaded->bundle && !assetName.empty()) operation->Asset = take(*loaded->bundle, assetName);
    operation->IsDone = true;
  });
  return operation;
}

Ref<Asset> AssetBundleManager::LoadAssetSync(const std::string& bundleName, const std::string& assetName, Take take) {
  if (!ABManager::Instance()) return nullptr;
  if (!m_LoadedAssetBundles.contains(bundleName)) {
    for (const std::string& needed : ABManager::GetAllDepPaths(bundleName)) Hold(needed);
    Hold(bundleName);
  }
  const Ref<Bundle> bundle = m_LoadedAssetBundles[bundleName].back()->bundle;
  return bundle ? take(*bundle, assetName) : nullptr;
}

void AssetBundleManager::UnloadAssetBundle(const std::string& bundleName) {
  UnloadAssetBundleSelfOnly(bundleName);
  UnloadAssetbundleDependencies(bundleName);
}
void AssetBundleManager::UnloadAssetBundleSelfOnly(const std::string& bundleName) { LetGo(bundleName); }
void AssetBundleManager::UnloadAssetbundleDependencies(const std::string& bundleName) {
  for (const std::string& needed : ABManager::GetAllDepPaths(bundleName)) LetGo(needed);
}

void AssetBundleManager::UnloadAllAssetBundle() {
  while (!m_LoadedAssetBundles.empty()) LetGo(std::string(m_LoadedAssetBundles.begin()->first));
}
