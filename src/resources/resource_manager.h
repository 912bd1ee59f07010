// Pictures, materials and sounds by their paths. Most lie in bundles, whose names come from the path; there is no art
// yet, so that these, too, are the built-in placeholders of platform/engine/assets.h. Main thread.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "core/log/diagnostic.h"
#include "platform/engine/assets.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"

class ResourceManager {
 public:
  template <class T>
  static Ref<T> Load(const std::string& path) {  // the same object each time; none when it is missing
    const Ref<T> asset = LoadInternal<T>(path);
    if (!asset && IsInBundle(path)) {
      Diagnostic::Warn(
          "[ResourceManager.Load] asset null name = {0}, type = {1} => 请确定是否已经设置AB名并打了AB资源 ",
          AssetName(path), ClassName(typeid(T)));
    }
    return asset;
  }
  // In a later frame. Only for what lies in a bundle: for other paths the callback never comes.
  template <class T>
  static void LoadAnsyc(const std::string& path, std::function<void(Ref<T>)> callback) {
    if (!IsInBundle(path)) return;
    Engine::NextFrame([path, callback = std::move(callback)] { callback(Load<T>(path)); });
  }
  template <class T>
  static bool TryLoad(const std::string& path, Ref<T>& asset) {
    asset = Load<T>(path);
    return bool(asset);
  }
  template <class T>
  static Ref<T> LoadInternal(const std::string& path) {
    return Assets::Load<T>(path);
  }

  static bool ShouldLoadByAb(std::string_view path);
  // "Images/ItemIcon/sword_01" is sword_01 in the bundle images_itemicon; atlases and panels have bundles of their own.
  static std::string GetAbName(std::string_view path, std::string& assetName);

 private:
  static std::string AssetName(std::string_view path);
  static bool IsInBundle(std::string_view path) { return ShouldLoadByAb(path) && !AssetName(path).empty(); }
};
