// Requests to the asset service, with the callbacks that wait for them. Each callback is called once, in the order in
// which they were added, and only if its owner still exists. Main thread.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/engine/node.h"
#include "platform/handler.h"
#include "resources/bundles/collection_pools.h"
#include "resources/service/loaded_asset.h"

template <class T>
using AssetLoadCallback = Handler<const Ref<T>&, const std::string&>;  // the asset (null: failed), and its bundle

class AssetLoadRequest : public Object {
 public:
  using ObjectCallback = std::function<void(const Ref<Object>&, const std::string&)>;

  virtual void RequestLoad() = 0;  // starts to load; if mLoadOperation is null afterwards, that has failed
  virtual void OnLoadSuccessful() = 0;
  virtual void OnLoadFailed() = 0;
  virtual void DoDoneAction() {}  // calls the waiting callbacks
  virtual void Dispose() = 0;
  // For callbacks that take any type of asset. The result is for RemoveObjectCallback().
  virtual Weak<Object> AddObjectCallback(ObjectCallback /*callback*/) { throw Failure(noObjectCallbacks); }
  virtual void RemoveObjectCallback(Weak<Object> /*callback*/) { throw Failure(noObjectCallbacks); }
  template <class T>
  Weak<Object> AddCallback(AssetLoadCallback<T> callback) {
    return AddObjectCallback(
        [callback](const Ref<Object>& loaded, const std::string& path) { callback(Convert<T>(loaded.Get()), path); });
  }
  // The loaded object as a T. If it is a node or a component, T may also be that node, or another component of it
  // (null: the node has none).
  template <class T>
  static Ref<T> Convert(Object* loaded) {
    if (T* const fits = dynamic_cast<T*>(loaded)) return Ref<T>(fits);
    const auto* const component = dynamic_cast<Component*>(loaded);
    Node* const node = component ? &component->GetNode() : dynamic_cast<Node*>(loaded);
    if (!node) throw Failure("AssetLoad Callback type mismatch");
    if constexpr (std::is_same_v<T, Node>)
      return Ref<T>(node);
    else
      return Ref<T>(node->Get<T>());
  }
  bool Done() const { return _isDone; }
  bool isPending = false;  // queued, being loaded, or its callbacks still have to be called: it must not be unloaded

  std::string AssetBundlePath, AssetName;
  Ref<AssetBundleLoadAssetOperation> mLoadOperation;  // null: nothing is being loaded

 protected:
  static constexpr const char* noObjectCallbacks = "current asset load not support object callback";
  bool _isDone = false;
};

template <class T>
class TSAssetLoadRequestTyped : public AssetLoadRequest {
 public:
  explicit TSAssetLoadRequestTyped(const Ref<LoadedAsset>& record) : record(record) {
    AssetBundlePath = record->BundlePath;
    AssetName = record->AssetName;
  }
  HandlerList<const Ref<T>&, const std::string&> CB;

  void RequestLoad() override {
    _isDone = false;
    mLoadOperation = AssetBundleManager::LoadAssetAsync(AssetBundlePath, AssetName, &AssetBundleManager::LoadAs<T>);
  }
  // The asset is loaded, so its own bundle may close. The bundles that it needs stay open until Dispose().
  void OnLoadSuccessful() override {
    const Ref<Asset> asset = std::exchange(mLoadOperation, nullptr)->Asset;
    AssetBundleManager::UnloadAssetBundleSelfOnly(AssetBundlePath);
    ReleaseDependencies();  // those of an earlier load
    holdsDependencies = true;
    End(asset);
  }
  void OnLoadFailed() override { End(nullptr); }
  void DoDoneAction() override {
    const auto waiting = std::exchange(CB, {});
    const auto subscriptions = std::exchange(objectCallbacks, {});  // until the calls below have ended
    waiting(record ? record->template GetAsset<T>() : nullptr, AssetBundlePath);
  }
  void Dispose() override {
    _isDone = isPending = false;
    CB.Clear();
    ReleaseDependencies();
  }
  Weak<Object> AddObjectCallback(ObjectCallback callback) override {
    if constexpr (std::is_same_v<T, Asset>)
      return objectCallbacks.emplace_back(CB.Subscribe(std::move(callback)));
    else
      return AssetLoadRequest::AddObjectCallback(std::move(callback));
  }
  void RemoveObjectCallback(Weak<Object> callback) override {
    if constexpr (std::is_same_v<T, Asset>)
      std::erase_if(objectCallbacks, [&](const Subscription& one) { return one.Get() == callback.Get(); });
    else
      AssetLoadRequest::RemoveObjectCallback(callback);
  }

 private:
  void End(const Ref<Asset>& asset) {
    _isDone = true;
    isPending = false;
    if (!record || !record->isAlive) return ReleaseDependencies();  // it was unloaded meanwhile
    record->SetAsset(asset);
    DoDoneAction();
  }
  void ReleaseDependencies() {
    if (std::exchange(holdsDependencies, false)) AssetBundleManager::UnloadAssetbundleDependencies(AssetBundlePath);
  }
  const Weak<LoadedAsset> record;
  std::vector<Subscription> objectCallbacks;
  bool holdsDependencies = false;
};

template <class T>
void LoadedAsset::CancelCallback(const Handler<const Ref<T>&, const std::string&>& callback) {
  if (auto* const typed = dynamic_cast<TSAssetLoadRequestTyped<T>*>(LoadRequest.Get())) typed->CB.Remove(callback);
}

// Opens a bundle without loading an asset. It stays open until UnloadAssetBundle().
class AssetBundleLoadRequest : public AssetLoadRequest {
 public:
  using AssetBundleLoadCallback = std::function<void(const std::string&)>;  // its name, or "Error"
  static Ref<AssetBundleLoadRequest> Get(std::string bundlePath, AssetBundleLoadCallback callback) {
    const auto request = pool.Get();
    request->AssetBundlePath = std::move(bundlePath);
    request->callback = std::move(callback);
    return request;
  }
  Ref<Bundle> AB;

  void RequestLoad() override { mLoadOperation = AssetBundleManager::LoadAssetAsync(AssetBundlePath, "", nullptr); }
  void OnLoadSuccessful() override {
    mLoadOperation = nullptr;
    AB = AssetBundleManager::LoadAndGetAbSync(AssetBundlePath);
    End(AB ? AssetBundlePath : "Error");
  }
  void OnLoadFailed() override { End("Error"); }
  void Dispose() override {  // returns the request to the pool: nobody may use it afterwards
    callback = nullptr;
    mLoadOperation = nullptr;
    AB = nullptr;
    _isDone = isPending = false;
    pool.Release(Ref(this));
  }

 private:
  void End(const std::string& result) {
    _isDone = true;
    isPending = false;
    if (const auto waiting = std::exchange(callback, nullptr)) waiting(result);
  }
  AssetBundleLoadCallback callback;
  static inline ObjectPool<AssetBundleLoadRequest> pool;
};
