#include "view/view_pools.h"

#include <algorithm>

#include "core/framework/resource_mgr.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

static constexpr Vector3 farAway{10000, 0, 0};  // out of sight, for new objects that were not placed yet

// --- lending

Weak<PoolLease> ViewPool::Acquire(const std::string& key, Bucket& shelf, bool later) {
  while (!shelf.freeObjects.empty() && !shelf.freeObjects.front()) shelf.freeObjects.pop_front();
  Weak<Node> node;
  if (shelf.freeObjects.empty()) {
    node = &shelf.original->Clone(Root());
    node->name = key;
  } else {
    node = shelf.freeObjects.front();
    shelf.freeObjects.pop_front();
  }
  PoolLease& lent = node->Add<PoolLease>();
  lent.key = key;
  lent.pool = this;
  OnAcquire(*node, shelf, later);
  node->SetActive(true);
  return &lent;
}

Weak<PoolLease> ViewPool::Get(const std::string& key) {
  Bucket& shelf = buckets[key];
  if (!shelf.original) shelf.original = ResourceMgr::LoadGameObj(key);
  return shelf.original ? Acquire(key, shelf, false) : Weak<PoolLease>();
}

void ViewPool::GetAsync(const std::string& key, Callback receive) {
  Bucket& shelf = buckets[key];
  if (shelf.original) return receive(Acquire(key, shelf, true));
  shelf.requests.push_back(std::move(receive));
  if (shelf.requests.size() > 1) return;  // the template is being loaded
  ResourceMgr::LoadGameObjAsync(key, [pool = Weak<ViewPool>(this), key](Node* original) {
    if (pool) pool->OnLoaded(key, original);
  });
}

void ViewPool::OnLoaded(const std::string& key, Node* original) {
  Bucket& shelf = buckets[key];
  shelf.original = original;
  for (const Callback& receive : std::exchange(shelf.requests, {})) {
    try {
      receive(original ? Acquire(key, shelf, true) : Weak<PoolLease>());
    } catch (...) { ReportFailure(key.c_str()); }
  }
}

void ViewPool::Cache(Weak<PoolLease> object) {
  if (!object) return;
  Node& node = object->GetNode();
  Bucket& shelf = buckets[object->key];
  std::erase(shelf.inUse, object);
  object->Destroy();  // removes the Lent: the object is free from here on
  const auto onIt = node.GetAllBelow<PoolLease>(true);
  for (const Weak<PoolLease>& other : std::vector<Weak<PoolLease>>(onIt.begin(), onIt.end())) {
    if (other) ReturnToPool(other->GetNode());
  }
  for (BaseEntityView* const view : node.GetAll<BaseEntityView>()) view->OnCache();
  node.SetParent(Root());
  node.SetActive(false);
  if (shelf.freeObjects.size() < perCount)
    shelf.freeObjects.push_back(&node);
  else
    node.Destroy();
  OnReturn(shelf);
}

bool ViewPool::ReturnToPool(const Node& node) {
  PoolLease* const lent = node.Get<PoolLease>();
  if (!lent || !lent->pool) return false;
  lent->pool->Cache(lent);
  return true;
}

ViewPool::Callback EffectHandle::NewCallback() {
  Release();
  lease = std::make_shared<Weak<PoolLease>>();
  return [asked = std::weak_ptr(lease)](Weak<PoolLease> effect) {
    if (const auto wanted = asked.lock())
      *wanted = effect;
    else if (effect)
      ViewPool::ReturnToPool(effect->GetNode());
  };
}

void EffectHandle::Release() {
  const auto held = std::exchange(lease, nullptr);
  if (held && *held) ViewPool::ReturnToPool((*held)->GetNode());
}

void ViewPool::Clear(Bucket& shelf) {
  for (const auto& node : std::exchange(shelf.freeObjects, {})) {
    if (node) node->Destroy();
  }
}

void ViewPool::Release() {
  for (auto& [key, shelf] : std::exchange(buckets, {})) Clear(shelf);
  if (const Node* const root = Root()) {
    for (const auto& child : std::vector(root->Children())) child->Destroy();
  }
  End();
}

// --- bullets and effects

Node* MapEffectCache::Root() const { return MarlGameViewMgr::Get().EffectPoolRoot(); }

void MapEffectCache::OnAcquire(Node& node, Bucket& shelf, bool) {
  shelf.inUse.push_back(node.Get<PoolLease>());
  node.local.scale = shelf.original->local.scale;  // the last user may have changed it
}

void MapEffectCache::OnReturn(Bucket& shelf) {
  if (NextCheckUnuseTime < 0) UpdateCheckUnUseTime();
  shelf.lastUse = Time::Now();
}

void MapEffectCache::UpdateCheckUnUseTime() { NextCheckUnuseTime = Time::Now() + 30; }

void MapEffectCache::OnUpdate() {
  if (NextCheckUnuseTime < 0 || Time::Now() <= NextCheckUnuseTime) return;
  UpdateCheckUnUseTime();
  for (auto& [key, shelf] : buckets) {
    std::erase_if(shelf.inUse, [](const auto& lent) { return !lent; });
    if (!shelf.isPreloaded && Time::Now() - shelf.lastUse > 20) ViewPool::Clear(shelf);
  }
}

void MapEffectCache::AddNotCache(const std::string& key) {
  if (std::ranges::find(PassMapNotCacheList, key) == PassMapNotCacheList.end()) PassMapNotCacheList.push_back(key);
}

static std::string BulletPath(int id) { return "Prefab/Bullet/" + std::to_string(id); }

// Makes one bullet of each kind, so that the first shot doesn't wait for its template. The bullet counts as in use, and
// is free from the next map on.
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
    Bucket& shelf = buckets[BulletPath(id)];
    shelf.isPreloaded = false;
    shelf.lastUse = Time::Now();
  }
}

void MapEffectCache::Clear() {
  for (auto& [key, shelf] : buckets) {
    shelf.isPreloaded = false;
    if (std::ranges::find(PassMapNotCacheList, key) != PassMapNotCacheList.end()) continue;
    for (const auto& lent : std::exchange(shelf.inUse, {})) Cache(lent);
  }
}

// --- monsters, pickups and texts

void MapObjCache::OnCreated() {
  Tween::Start(this).Wait(5).Call([this] { Trim(); }).Loops(-1);
}

Node* MapObjCache::Root() const { return MarlGameViewMgr::Get().ObjPoolRoot(); }

void MapObjCache::OnAcquire(Node& node, Bucket& shelf, bool later) {
  shelf.lastUse = Time::Now();
  if (!later) return;
  node.SetWorldTransform({farAway, node.WorldTransform().rotation});
  node.local.scale = {1, 1, 1};
}

void MapObjCache::Trim() {
  if (Time::Now() - checkTime <= 60) return;
  checkTime = Time::Now();
  for (auto& [key, shelf] : buckets) {
    if (Time::Now() - shelf.lastUse > 190) Clear(shelf);
  }
}
