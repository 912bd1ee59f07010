// Built-in resources by their path. A path that leads nowhere is an error record, unless its asset may come later. All
// but texts and bytes belong to the main thread.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "core/log/diagnostic.h"
#include "platform/engine/assets.h"
#include "platform/engine/node.h"

class ResourceMgr {
 public:
  static std::string LoadText(std::string_view path);  // empty when missing
  static std::optional<std::string> LoadTextBytes(std::string_view path);
  static Node* LoadGameObj(const std::string& path);  // a template: clone it

  template <class T>
  static Ref<T> LoadRes(const std::string& path) {
    const Ref<T> asset = Assets::Load<T>(path);
    if (!asset) Diagnostic::Error("LoadRes error path: {0}", path);
    return asset;
  }

  // In a later frame, as long as there is a root behaviour. Without the asset they get none.
  static inline Weak<Component> root;
  static inline int framesToLoad = 1;  // more on a slow device
  template <class T>
  static void LoadResAsync(const std::string& path, std::function<void(Ref<T>)> callback) {
    Later([path, callback = std::move(callback)] { callback(Assets::Load<T>(path)); });
  }
  static void LoadGameObjAsync(const std::string& path, std::function<void(Node*)> callback) {
    Later([path, callback = std::move(callback)] { callback(Assets::Template(path)); });
  }

 private:
  static void Later(std::function<void()> load);
};

// Loads an asset at once and hands it over in the next frame. Until then it has a node of its own, whose end ends it.
class LoadAssetSync_Control : public Component {
 public:
  template <class T>
  static LoadAssetSync_Control* Load(const std::string& path, std::function<void(Ref<T>)> callback) {
    if (!callback) return nullptr;
    return &StartLoad(path,
                      [asset = ResourceMgr::LoadRes<T>(path), callback = std::move(callback)] { callback(asset); });
  }
  static LoadAssetSync_Control* LoadGameObj(const std::string& path, std::function<void(Node*)> callback);
  void Dispose() { GetNode().Destroy(); }
  bool bComplete = false;

 private:
  static LoadAssetSync_Control& StartLoad(const std::string& path, std::function<void()> deliver);
  Routine Deliver(std::function<void()> deliver);
};
