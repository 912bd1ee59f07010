#include "resources/service/loaded_asset.h"

#include <algorithm>
#include <limits>
#include <numeric>

#include "platform/engine/engine.h"
#include "resources/bundles/qv_asset_pool.h"
#include "resources/service/asset_load_request.h"

LoadedAsset::LoadedAsset(std::string bundlePath, std::string assetName, bool cacheable)
    : BundlePath(std::move(bundlePath)), AssetName(std::move(assetName)), cacheable(cacheable) {}
LoadedAsset::~LoadedAsset() = default;

bool LoadedAsset::IsLoading() const { return LoadRequest && LoadRequest->isPending; }

const QVDescAsset* LoadedAsset::AssetDesc() const {
  return QVAssetPool::Instance().GetAssetDesc(BundlePath, AssetName, false);  // false: in the package
}

void LoadedAsset::Dispose() {
  if (LoadRequest) LoadRequest->Dispose();
  if (IsLoaded()) assetWeakRef = _Asset;  // AssetCache finds the asset by this as long as others use it
  _Asset = nullptr;
  isAlive = false;
}

// --- the cache

// If the asset has left the cache, but others still use it, the record gets it back. So it isn't loaded a second time.
void AssetCache::AddAssetToCache(const Ref<LoadedAsset>& record) {
  std::erase_if(recyceList, [&](const Ref<LoadedAsset>& old) {
    const bool isSame = old->AssetName == record->AssetName && old->BundlePath == record->BundlePath;
    if (isSame && old->assetWeakRef) record->SetAsset(Ref(old->assetWeakRef.Get()));
    return isSame || (!old->isAlive && !old->assetWeakRef);  // an asset in use may be requested again
  });
  record->visitTime = Time::RealNow();
  if (!record->cacheable || std::ranges::find(cachePool, record) != cachePool.end()) return;
  record->Retain();
  cachePool.push_back(record);
  CheckCapacity();
}

bool AssetCache::isCacheFull() const {
  const auto add = [](int64_t sum, const Ref<LoadedAsset>& record) {
    const QVDescAsset* const described = record->AssetDesc();
    return sum + (described ? described->MemorySize : 0);
  };
  return int(cachePool.size()) > Capacity ||
         std::accumulate(cachePool.begin(), cachePool.end(), int64_t(0), add) > MemCapacity;
}

// Removes the oldest records until the cache isn't full. The last one stays, as it was just added. Records that are
// loading stay, too: otherwise their callbacks would never be called.
void AssetCache::CheckCapacity() {
  const auto lastUse = [](const Ref<LoadedAsset>& record) {
    return record->IsLoading() ? std::numeric_limits<double>::infinity() : record->visitTime;
  };
  while (cachePool.size() > 1 && isCacheFull()) {
    const auto oldest = std::ranges::min_element(cachePool.begin(), cachePool.end() - 1, {}, lastUse);
    const Ref<LoadedAsset> record = *oldest;
    if (record->IsLoading()) return;
    cachePool.erase(oldest);
    recyceList.push_back(record);
    record->Release();
  }
}

void AssetCache::ClearCache() {
  for (const auto& record : std::exchange(cachePool, {})) {
    if (record->IsLoading())
      cachePool.push_back(record);
    else
      record->Release();
  }
}

// --- the records of a bundle

Ref<LoadedAsset> LoadedAssetContainer::GetLoaedAsset(std::string_view assetName) {
  auto found = std::ranges::find(_loadedAssetList, assetName, &LoadedAsset::AssetName);
  if (found == _loadedAssetList.end()) {
    found = std::ranges::find_if(_loadedAssetList, [&](const Ref<LoadedAsset>& record) {
      return record->AssetName.size() == assetName.size() && EndsWithIgnoreCase(record->AssetName, assetName);
    });
    if (found == _loadedAssetList.end()) return nullptr;
    Diagnostic::Error("[Not match case at GetLoaedAsset] assetName:{0} --- {1}", assetName, (*found)->AssetName);
  }
  const Ref<LoadedAsset> record = *found;
  assetCache.AddAssetToCache(record);
  return record;
}

Ref<LoadedAsset> LoadedAssetContainer::NewLoaedAsset(const std::string& bundlePath, const std::string& assetName,
                                                     bool cacheable) {
  const auto record = Make<LoadedAsset>(bundlePath, assetName, cacheable);
  _loadedAssetList.push_back(record);
  assetCache.AddAssetToCache(record);
  return record;
}

void LoadedAssetContainer::RemoveLoadedAsset(std::string_view assetName) {
  const auto found = std::ranges::find(_loadedAssetList, assetName, &LoadedAsset::AssetName);
  if (found != _loadedAssetList.end()) _loadedAssetList.erase(found);
}

void LoadedAssetContainer::UnloadUnusedAsset() {
  for (const auto& record : _loadedAssetList) {
    if (record->isAlive && record->RefCount == 0 && !record->IsLoading()) record->Dispose();
  }
}

void LoadedAssetContainer::Dispose() {
  for (const auto& record : std::exchange(_loadedAssetList, {})) record->Dispose();
}
