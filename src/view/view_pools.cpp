#include "view/view_pools.h"

#include <algorithm>

#include "core/framework/resource_mgr.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

// --- all pools

Weak<PoolLease> ViewPool::Acquire(const std::string& key, Bucket& bucket, Method method) {
  while (!bucket.freeObjects.empty() && !bucket.freeObjects.front()) bucket.freeObjects.pop_front();  // destroyed ones
  Weak<Node> node;
  if (bucket.freeObjects.empty()) {
    node = &bucket.original->Clone(Root());
    node->name = key;
  } else {
    node = bucket.freeObjects.front();
    bucket.freeObjects.pop_front();
  }
  PoolLease& lease = node->Add<PoolLease>();
  lease.key = key;
  lease.pool = this;
  OnAcquire(*node, bucket, method);
  node->SetActive(true);
  return &lease;
}

Weak<PoolLease> ViewPool::Get(const std::string& key) {
  Bucket& bucket = buckets[key];
  if (!bucket.original) bucket.original = ResourceMgr::LoadGameObj(key);
  return bucket.original ? Acquire(key, bucket, Method::Get) : Weak<PoolLease>();
}

void ViewPool::GetAsync(const std::string& key, Callback receive) {
  Bucket& bucket = buckets[key];
  if (bucket.original) return receive(Acquire(key, bucket, Method::GetAsync));
  bucket.requests.push_back(std::move(receive));
  const bool isBeingLoaded = bucket.requests.size() > 1;
  if (isBeingLoaded) return;
  ResourceMgr::LoadGameObjAsync(key, [pool = Weak<ViewPool>(this), key](Node* original) {
    if (pool) pool->OnLoaded(key, original);
  });
}

void ViewPool::OnLoaded(const std::string& key, Node* original) {
  Bucket& bucket = buckets[key];
  bucket.original = original;
  for (const Callback& receive : std::exchange(bucket.requests, {})) {
    try {
      receive(original ? Acquire(key, bucket, Method::GetAsync) : Weak<PoolLease>());
    } catch (...) { ReportFailure(key.c_str()); }
  }
}

void ViewPool::Cache(Weak<PoolLease> object) {
  if (!object) return;
  Node& node = object->GetNode();
  Bucket& bucket = buckets[object->key];
  std::erase(bucket.inUse, object);
  object->Destroy();  // removes the PoolLease from the node: the object is free from here on

  // Objects below this one, such as an effect on a monster, return to their pools, too.
  constexpr bool inactiveToo = true;
  const auto below = node.GetAllBelow<PoolLease>(inactiveToo);
  for (const Weak<PoolLease>& other : std::vector<Weak<PoolLease>>(below.begin(), below.end())) {
    if (other) ReturnToPool(other->GetNode());
  }

  for (BaseEntityView* const view : node.GetAll<BaseEntityView>()) view->OnCache();
  node.SetParent(Root());
  node.SetActive(false);
  if (bucket.freeObjects.size() < perCount)
    bucket.freeObjects.push_back(&node);
  else
    node.Destroy();
  OnReturn(bucket);
}

bool ViewPool::ReturnToPool(const Node& node) {
  PoolLease* const lease = node.Get<PoolLease>();
  if (!lease || !lease->pool) return false;
  lease->pool->Cache(lease);
  return true;
}

void ViewPool::Clear(Bucket& bucket) {
  for (const auto& node : std::exchange(bucket.freeObjects, {})) {
    if (node) node->Destroy();
  }
}

void ViewPool::Release() {
  for (auto& [key, bucket] : std::exchange(buckets, {})) Clear(bucket);
  if (const Node* const root = Root()) {
    for (const auto& child : std::vector(root->Children())) child->Destroy();
  }
  End();
}

// --- EffectHandle

ViewPool::Callback EffectHandle::NewCallback() {
  Release();
  lease = std::make_shared<Weak<PoolLease>>();
  return [requested = std::weak_ptr(lease)](Weak<PoolLease> effect) {
    if (const auto wanted = requested.lock())
      *wanted = effect;
    else if (effect)
      ViewPool::ReturnToPool(effect->GetNode());  // Release() was called meanwhile
  };
}

void EffectHandle::Release() {
  const auto released = std::exchange(lease, nullptr);
  if (released && *released) ViewPool::ReturnToPool((*released)->GetNode());
}

// --- bullets and effects

Node* MapEffectCache::Root() const { return MarlGameViewMgr::Get().EffectPoolRoot(); }

void MapEffectCache::OnAcquire(Node& node, Bucket& bucket, Method) {
  bucket.inUse.push_back(node.Get<PoolLease>());
  node.local.scale = bucket.original->local.scale;  // the last user may have changed it
}

void MapEffectCache::OnReturn(Bucket& bucket) {
  if (NextCheckUnuseTime < 0) UpdateCheckUnUseTime();  // the first object starts the checks
  bucket.lastUse = Time::Now();
}

void MapEffectCache::UpdateCheckUnUseTime() {
  constexpr double interval = 30;  // s
  NextCheckUnuseTime = Time::Now() + interval;
}

void MapEffectCache::OnUpdate() {
  if (NextCheckUnuseTime < 0 || Time::Now() <= NextCheckUnuseTime) return;
  UpdateCheckUnUseTime();
  constexpr double longestIdle = 20;  // s
  for (auto& [key, bucket] : buckets) {
    std::erase_if(bucket.inUse, [](const auto& lease) { return !lease; });
    const bool isIdle = Time::Now() - bucket.lastUse > longestIdle;
    if (isIdle && !bucket.isPreloaded) ViewPool::Clear(bucket);
  }
}

void MapEffectCache::AddNotCache(const std::string& key) {
  if (std::ranges::find(PassMapNotCacheList, key) == PassMapNotCacheList.end()) PassMapNotCacheList.push_back(key);
}

static std::string BulletPath(int id) { return "Prefab/Bullet/" + std::to_string(id); }

// Makes one bullet of each kind, so that the first shot doesn't wait for its template. This bullet is hidden, but
// counts as in use. From the next map on, it is free.
void MapEffectCache::PreloadBullets(const std::vector<int>& ids) {
  for (const int id : ids) {
    GetAsync(BulletPath(id), [](Weak<PoolLease> bullet) {
      if (bullet) bullet->GetNode().SetActive(false);
    });
    buckets[BulletPath(id)].isPreloaded = true;
  }
}

void MapEffectCache::UnUseBullets(const std::vector<int>& ids) {
  for (const int id : ids) {
    Bucket& bucket = buckets[BulletPath(id)];
    bucket.isPreloaded = false;
    bucket.lastUse = Time::Now();
  }
}

void MapEffectCache::Clear() {
  for (auto& [key, bucket] : buckets) {
    bucket.isPreloaded = false;
    // The effects of this list stay when the next map begins.
    if (std::ranges::find(PassMapNotCacheList, key) != PassMapNotCacheList.end()) continue;
    for (const auto& lease : std::exchange(bucket.inUse, {})) Cache(lease);
  }
}

// --- monsters, pickups and texts

void MapObjCache::OnCreated() {
  constexpr double interval = 5;  // s
  constexpr int endless = -1;
  Tween::Start(this).Wait(interval).Call([this] { Trim(); }).Loops(endless);
}

Node* MapObjCache::Root() const { return MarlGameViewMgr::Get().ObjPoolRoot(); }

// The views of entities come by GetAsync(), and move to their entity later. Models and labels come by Get(), and their
// user places them.
void MapObjCache::OnAcquire(Node& node, Bucket& bucket, Method method) {
  bucket.lastUse = Time::Now();
  if (method != Method::GetAsync) return;
  constexpr Vector3 outOfSight{10000, 0, 0};
  node.SetWorldTransform({outOfSight, node.WorldTransform().rotation});
  node.local.scale = {1, 1, 1};
}

void MapObjCache::Trim() {
  constexpr double interval = 60, longestIdle = 190;  // s
  if (Time::Now() - checkTime <= interval) return;
  checkTime = Time::Now();
  for (auto& [key, bucket] : buckets) {
    if (Time::Now() - bucket.lastUse > longestIdle) Clear(bucket);
  }
}
