// Opens a bundle over several frames, after all that it needs. One for each bundle, kept for its next turn.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "resources/bundles/asset_bundle_info.h"

class AssetBundleLoader;

struct AssetBundleLoadProgress {
  int total = 0, complete = 0;
  Ref<AssetBundleLoader> loader;  // the last one that was done
};

class AssetBundleLoader : public Object {
 public:
  using Callback = std::function<void(const Ref<AssetBundleInfo>&)>;
  explicit AssetBundleLoader(std::string name) : bundleName(std::move(name)) {}

  bool isComplete() const { return state == LoadState::State_Complete; }
  int prority() const { return _prority; }
  void SetPrority(int value);  // what it needs comes at least as early
  static bool ComesFirst(const Ref<AssetBundleLoader>& one, const Ref<AssetBundleLoader>& other);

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
  int _prority = 0, _currentLoadingDepCount = 0;
  std::vector<Callback> onComplete;
  std::vector<Weak<AssetBundleLoader>> depLoaders, dependents;  // the second ones wait for this one
  Ref<BundleRequest> request;
  Ref<AssetBundleInfo> bundleInfo;
};
