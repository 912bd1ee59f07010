// Loads assets that are packed with the client, by their path. If an asset is missing, all functions but the two Async
// ones log an error. Main thread; any thread may load texts and bytes.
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
  static std::string LoadText(std::string_view path);  // "": missing
  static std::optional<std::string> LoadTextBytes(std::string_view path);
  static Node* LoadGameObj(const std::string& path);  // a template: clone it. Null: missing

  template <class T>
  static Ref<T> LoadRes(const std::string& path) {
    const Ref<T> asset = Assets::Load<T>(path);
    if (!asset) Diagnostic::Error("LoadRes error path: {0}", path);
    return asset;
  }

  // Loads the asset in a later frame, and calls back with it; null: missing. Without `root`, there is no callback.
  static inline Weak<Component> root;  // the boot component, which waits for the frame
  static inline int framesToLoad = 1;  // a test makes it longer, as on a slow device
  template <class T>
  static void LoadResAsync(const std::string& path, std::function<void(Ref<T>)> callback) {
    LoadLater([path, callback = std::move(callback)] { callback(Assets::Load<T>(path)); });
  }
  static void LoadGameObjAsync(const std::string& path, std::function<void(Node*)> callback) {
    LoadLater([path, callback = std::move(callback)] { callback(Assets::FindTemplate(path)); });
  }

 private:
  static void LoadLater(std::function<void()> load);
};

// Loads an asset at once, and calls back with it in the next frame. Until then, this component exists on a node of its
// own. Dispose() destroys that node, and there is no callback.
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
