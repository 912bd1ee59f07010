// Opens a bundle over several frames, after the bundles that it needs. Each bundle has one loader, which is used again
// if the bundle was closed.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "resources/bundles/asset_bundle_info.h"

class AssetBundleLoader;

struct AssetBundleLoadProgress {
  int total = 0, complete = 0;    // bundles
  Ref<AssetBundleLoader> loader;  // the one that was completed last
};

class AssetBundleLoader : public Object {
 public:
  using Callback = std::function<void(const Ref<AssetBundleInfo>&)>;
  explicit AssetBundleLoader(std::string name) : bundleName(std::move(name)) {}

  bool isComplete() const { return state == LoadState::State_Complete; }
  int prority() const { return _prority; }
  void SetPrority(int value);  // the bundles that it needs get at least the same priority
  static bool ComesBefore(const Ref<AssetBundleLoader>& one, const Ref<AssetBundleLoader>& other);

  const std::string bundleName;

 private:
  friend class ABManager;
  enum class LoadState { State_None, State_Loading, State_Complete };
  void Start();
  void LoadBundle();
  void Complete();
  void OnDepComplete();
  void RefreshPrority();
  void Reset();

  static inline int idCounter = 0;
  const int id = idCounter++;
  LoadState state = LoadState::State_None;
  int _prority = 0;                 // higher ones come first
  int _currentLoadingDepCount = 0;  // needed bundles that aren't open yet
  std::vector<Callback> onComplete;
  std::vector<Weak<AssetBundleLoader>> depLoaders;  // of the bundles that this one needs
  std::vector<Weak<AssetBundleLoader>> dependents;  // of bundles that wait for this one
  Ref<BundleRequest> request;
  Ref<AssetBundleInfo> bundleInfo;
};
