/*
 * Direct loads ask Assets and log a miss. Work for a later frame goes to a coroutine, either
 * through `root` or on a node made for one load, where StartLoad() runs Deliver().
 */
#include "core/framework/resource_mgr.h"

#include "core/framework/coroutine.h"

std::string ResourceMgr::LoadText(std::string_view path) {
  auto text = Assets::ReadBytes(path);
  if (!text) Diagnostic::Error("LoadText error path: {0}", path);
  // An empty text gives the same result as a missing one; LoadTextBytes() keeps them apart.
  return text ? *std::move(text) : "";
}

std::optional<std::string> ResourceMgr::LoadTextBytes(std::string_view path) {
  auto bytes = Assets::ReadBytes(path);
  if (!bytes) Diagnostic::Error("LoadTextBytes error path: {0}", path);
  return bytes;
}

Node* ResourceMgr::LoadGameObj(const std::string& path) {
  Node* const found = Assets::FindTemplate(path);
  if (!found) Diagnostic::Error("LoadGameObj error path: {0}", path);
  return found;
}

void ResourceMgr::LoadLater(std::function<void()> load) {
  MarlCoroutine::ProcessNextFrame(root, std::move(load), framesToLoad);
}

LoadAssetSync_Control& LoadAssetSync_Control::StartLoad(const std::string& path, std::function<void()> deliver) {
  auto& control = Node::Create("LoadSyncCtrl.Load[" + path + "]").Add<LoadAssetSync_Control>();
  control.Run(control.Deliver(std::move(deliver)));
  return control;
}

LoadAssetSync_Control* LoadAssetSync_Control::LoadGameObj(const std::string& path,
                                                          std::function<void(Node*)> callback) {
  // Weak, so a template that is destroyed before the next frame reaches the callback as null.
  const Weak<Node> original = ResourceMgr::LoadGameObj(path);
  return &StartLoad(path, [original, callback = std::move(callback)] { callback(original.Get()); });
}

Routine LoadAssetSync_Control::Deliver(std::function<void()> deliver) {
  co_await NextFrame();
  bComplete = true;
  Dispose();  // before the callback, which may throw. This routine still runs to its end
  // `deliver` is a parameter, so it lives in the coroutine's frame and outlasts the component.
  deliver();
}
