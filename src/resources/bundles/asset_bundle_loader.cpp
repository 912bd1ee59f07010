#include "resources/bundles/asset_bundle_loader.h"

#include <algorithm>

#include "platform/failure.h"
#include "resources/bundles/ab_manager.h"
#include "resources/bundles/qv_enc_util.h"

bool AssetBundleLoader::ComesBefore(const Ref<AssetBundleLoader>& one, const Ref<AssetBundleLoader>& other) {
  return one->_prority != other->_prority ? one->_prority > other->_prority : one->id < other->id;
}

void AssetBundleLoader::SetPrority(int value) {
  if (std::exchange(_prority, value) != value) RefreshPrority();
}

void AssetBundleLoader::RefreshPrority() {
  for (const auto& needed : depLoaders) {
    if (needed && needed->_prority < _prority) needed->SetPrority(_prority);
  }
}

void AssetBundleLoader::Start() {
  if (state == LoadState::State_Complete) return Complete();  // calls the callbacks of the new requests
  if (state == LoadState::State_Loading) return;
  state = LoadState::State_Loading;
  ABManager& manager = *ABManager::Instance();
  depLoaders.clear();
  for (const std::string& name : ABManager::GetAllDepPaths(bundleName))
    depLoaders.push_back(manager.CreateLoader(name));
  RefreshPrority();
  _currentLoadingDepCount = 1;  // for this loop: otherwise the first needed bundle could bring it to 0 too early
  for (const auto& needed : std::vector(depLoaders)) {
    // Of two bundles that need each other, only the one that was started first waits for the other.
    const auto& others = needed->depLoaders;
    const bool needsThis = std::ranges::find(others, Weak<AssetBundleLoader>(this)) != others.end();
    if (needed->isComplete() || (needed->state == LoadState::State_Loading && needsThis)) continue;
    ++_currentLoadingDepCount;
    needed->dependents.push_back(this);
    needed->Start();
  }
  OnDepComplete();
}

void AssetBundleLoader::OnDepComplete() {
  if (--_currentLoadingDepCount == 0) ABManager::Instance()->Enqueue(Ref(this));
}

void AssetBundleLoader::LoadBundle() {
  bool external = false;
  request = BundleRequest::Start(ABManager::GetAbPath(bundleName, external), QVEncUtil::ENC_OFFSET);
}

void AssetBundleLoader::Complete() {
  const Ref<AssetBundleLoader> self(this);
  ABManager& manager = *ABManager::Instance();
  // The needed bundles and the file are open by now. If they were closed meanwhile, this opens them again.
  const Ref<AssetBundleInfo> record = bundleInfo = manager.LoadSync(bundleName);
  record->MarkAbUsed();  // or it could be closed while a bundle that needs it still waits for others
  record->onUnloaded = [loader = Weak<AssetBundleLoader>(this)] {
    if (loader) loader->Reset();
  };
  request = nullptr;
  state = LoadState::State_Complete;
  for (const auto& waiting : std::exchange(dependents, {})) {
    if (waiting) waiting->OnDepComplete();
  }
  for (const Callback& callback : std::exchange(onComplete, {})) {
    if (bundleInfo != record) {  // the callback before has closed the bundle
      manager.LoadAbAsync(bundleName, callback);
      continue;
    }
    try {
      callback(record);
    } catch (...) { ReportFailure("bundle callback"); }
  }
  manager.LoadComplete(self);
}

// The bundle was closed. The next request opens it again.
void AssetBundleLoader::Reset() {
  state = LoadState::State_None;
  request = nullptr;
  bundleInfo = nullptr;
  dependents.clear();
  _prority = 0;
}
