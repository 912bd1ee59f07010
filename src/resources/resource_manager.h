// Loads pictures, materials and sounds by their paths: Load<Sprite>("Images/ItemIcon/sword_01"). Most are in bundles,
// and the path tells in which. The others are built in, and so are all as long as there is no ABManager. Main thread.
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
  static Ref<T> Load(const std::string& path) {  // the same object while it is in use; null: there is no such asset
    std::string name;
    const Ref<AssetBundleInfo> bundle = LoadBundleOf(path, name);
    return bundle ? Take<T>(*bundle, name, path) : LoadInternal<T>(path);
  }
  // Loads in a later frame, and then calls back. Only for assets in bundles: for other paths there is no callback.
  template <class T>
  static void LoadAnsyc(const std::string& path, std::function<void(Ref<T>)> callback) {
    std::string name;
    const std::string bundleName = GetAbName(path, name);
    if (!ShouldLoadByAb(path) || name.empty()) return;
    if (ABManager* const manager = ABManager::Instance()) {
      manager->LoadAbAsync(bundleName,
                           [=](const Ref<AssetBundleInfo>& bundle) { callback(Take<T>(*bundle, name, path)); });
    } else {
      Engine::CallInNextFrame([=] { callback(LoadInternal<T>(path)); });
    }
  }
  template <class T>
  static Ref<T> LoadInternal(const std::string& path) {
    return Assets::Load<T>(path);
  }

  static bool ShouldLoadByAb(std::string_view path);
  // Returns the name of the bundle, and sets `assetName`: "Images/ItemIcon/sword_01" is sword_01 in images_itemicon.
  // Each asset below Atlas has its own bundle: "Atlas/Common/btn_ok" is btn_ok in atlas_common_btn_ok. So has each
  // asset whose name ends with "UIPanel" or "UIPanel2".
  static std::string GetAbName(std::string_view path, std::string& assetName);
  static void UnloadUnused();  // closes unused bundles. An asset needs no unloading: it ends with its last Ref

  // --- nothing here calls these
  template <class T>
  static bool TryLoad(const std::string& path) {  // true: it is built in
    return bool(LoadInternal<T>(path));
  }
  template <class T>
  static bool TryLoad(const std::string& path, Ref<T>& asset) {
    asset = Load<T>(path);
    return bool(asset);
  }
  static Ref<Bundle> GetAssetBundle(const std::string& file);  // opens a bundle by its file, and keeps it open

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
  static Ref<AssetBundleInfo> LoadBundleOf(std::string_view path,
                                           std::string& assetName);  // null: the asset is built in
};
