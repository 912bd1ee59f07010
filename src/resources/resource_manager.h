// Pictures, materials and sounds by their paths. Most lie in bundles, whose names come from the path; the others, and
// all before there is a manager of bundles, are built in. Main thread.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "core/log/diagnostic.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"
#include "resources/bundles/ab_manager.h"

class ResourceManager {
 public:
  template <class T>
  static Ref<T> Load(const std::string& path) {  // the same object each time; none when it is missing
    std::string name;
    const Ref<AssetBundleInfo> bundle = BundleOf(path, name);
    return bundle ? Take<T>(*bundle, name, path) : LoadInternal<T>(path);
  }
  // In a later frame. Only for what lies in a bundle: for other paths the callback never comes.
  template <class T>
  static void LoadAnsyc(const std::string& path, std::function<void(Ref<T>)> callback) {
    std::string name;
    const std::string bundleName = GetAbName(path, name);
    if (!ShouldLoadByAb(path) || name.empty()) return;
    if (ABManager* const manager = ABManager::Instance()) {
      manager->LoadAbAsync(bundleName,
                           [=](const Ref<AssetBundleInfo>& bundle) { callback(Take<T>(*bundle, name, path)); });
    } else {
      Engine::NextFrame([=] { callback(LoadInternal<T>(path)); });
    }
  }
  template <class T>
  static Ref<T> LoadInternal(const std::string& path) {
    return Assets::Load<T>(path);
  }

  static bool ShouldLoadByAb(std::string_view path);
  // "Images/ItemIcon/sword_01" is sword_01 in the bundle images_itemicon; atlases and panels have bundles of their own.
  static std::string GetAbName(std::string_view path, std::string& assetName);
  static void UnloadUnused();  // bundles: an asset goes with its last user

  // --- nothing here calls these
  template <class T>
  static bool TryLoad(const std::string& path) {  // whether it is built in
    return bool(LoadInternal<T>(path));
  }
  template <class T>
  static bool TryLoad(const std::string& path, Ref<T>& asset) {
    asset = Load<T>(path);
    return bool(asset);
  }
  static Ref<Bundle> GetAssetBundle(const std::string& file);  // stays open

 private:
  template <class T>
  static Ref<T> Take(AssetBundleInfo& bundle, const std::string& name, const std::string& path) {
    const Ref<T> asset = bundle.Load<T>(name, path);
    if (!asset) {
      Diagnostic::Warn(
          "[ResourceManager.Load] asset null name = {0}, type = {1} => 请确定是否已经设置AB名并打了AB资源 ", name,
          ClassName(typeid(T)));
    }
    return asset;
  }
  static Ref<AssetBundleInfo> BundleOf(std::string_view path, std::string& assetName);  // none for what is built in
};
