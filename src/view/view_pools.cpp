#include "view/view_pools.h"

#include <algorithm>

#include "core/framework/resource_mgr.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

static constexpr Vector3 farAway{10000, 0, 0};  // out of sight, for new objects that were not placed yet

// --- lending

Weak<Lent> ViewPool::Lend(const std::string& key, Shelf& shelf, bool later) {
  while (!shelf.waiting.empty() && !shelf.waiting.front()) shelf.waiting.pop_front();
  Weak<Node> node;
  if (shelf.waiting.empty()) {
    node = &shelf.original->Clone(Root());
    node->name = key;
  } else {
    node = shelf.waiting.front();
    shelf.waiting.pop_front();
  }
  Lent& lent = node->Add<Lent>();
  lent.key = key;
  lent.pool = this;
  OnLent(*node, shelf, later);
  node->SetActive(true);
  return &lent;
}

Weak<Lent> ViewPool::Get(const std::string& key) {
  Shelf& shelf = shelves[key];
  if (!shelf.original) shelf.original = ResourceMgr::LoadGameObj(key);
  return shelf.original ? Lend(key, shelf, false) : Weak<Lent>();
}

void ViewPool::GetAsync(const std::string& key, Receive receive) {
  Shelf& shelf = shelves[key];
  if (shelf.original) return receive(Lend(key, shelf, true));
  shelf.requests.push_back(std::move(receive));
  if (shelf.requests.size() > 1) return;  // the template is being loaded
  ResourceMgr::LoadGameObjAsync(key, [pool = Weak<ViewPool>(this), key](Node* original) {
    if (pool) pool->OnLoaded(key, original);
  });
}

void ViewPool::OnLoaded(const std::string& key, Node* original) {
  Shelf& shelf = shelves[key];
  shelf.original = original;
  for (const Receive& receive : std::exchange(shelf.requests, {})) {
    try {
      receive(original ? Lend(key, shelf, true) : Weak<Lent>());
    } catch (...) { ReportFailure(key.c_str()); }
  }
}

void ViewPool::Cache(Weak<Lent> object) {
  if (!object) return;
  Node& node = object->GetNode();
  Shelf& shelf = shelves[object->key];
  std::erase(shelf.inUse, object);
  object->Destroy();  // removes the Lent: the object is free from here on
  const auto onIt = node.GetAllBelow<Lent>(true);
  for (const Weak<Lent>& other : std::vector<Weak<Lent>>(onIt.begin(), onIt.end())) {
    if (other) GiveBack(other->GetNode());
  }
  for (BaseEntityView* const view : node.GetAll<BaseEntityView>()) view->OnCache();
  node.SetParent(Root());
  node.SetActive(false);
  if (shelf.waiting.size() < perCount)
    shelf.waiting.push_back(&node);
  else
    node.Destroy();
  OnBack(shelf);
}

bool ViewPool::GiveBack(const Node& node) {
  Lent* const lent = node.Get<Lent>();
  if (!lent || !lent->pool) return false;
  lent->pool->Cache(lent);
  return true;
}

ViewPool::Receive HeldEffect::Take() {
  LetGo();
  place = std::make_shared<Weak<Lent>>();
  return [asked = std::weak_ptr(place)](Weak<Lent> effect) {
    if (const auto wanted = asked.lock())
      *wanted = effect;
    else if (effect)
      ViewPool::GiveBack(effect->GetNode());
  };
}

void HeldEffect::LetGo() {
  const auto held = std::exchange(place, nullptr);
  if (held && *held) ViewPool::GiveBack((*held)->GetNode());
}

void ViewPool::Clear(Shelf& shelf) {
  for (const auto& node : std::exchange(shelf.waiting, {})) {
    if (node) node->Destroy();
  }
}

void ViewPool::Release() {
  for (auto& [key, shelf] : std::exchange(shelves, {})) Clear(shelf);
  if (const Node* const root = Root()) {
    for (const auto& child : std::vector(root->Children())) child->Destroy();
  }
  End();
}

// --- bullets and effects

Node* MapEffectCache::Root() const { return MarlGameViewMgr::Get().EffectPoolRoot(); }

void MapEffectCache::OnLent(Node& node, Shelf& shelf, bool) {
  shelf.inUse.push_back(node.Get<Lent>());
  node.local.scale = shelf.original->local.scale;  // the last user may have changed it
}

void MapEffectCache::OnBack(Shelf& shelf) {
  if (NextCheckUnuseTime < 0) UpdateCheckUnUseTime();
  shelf.lastUse = Time::Now();
}

void MapEffectCache::UpdateCheckUnUseTime() { NextCheckUnuseTime = Time::Now() + 30; }

void MapEffectCache::OnUpdate() {
  if (NextCheckUnuseTime < 0 || Time::Now() <= NextCheckUnuseTime) return;
  UpdateCheckUnUseTime();
  for (auto& [key, shelf] : shelves) {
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
    GetAsync(BulletPath(id), [](Weak<Lent> bullet) {
      if (bullet) bullet->GetNode().SetActive(false);
    });
    shelves[BulletPath(id)].isPreloaded = true;
  }
}

void MapEffectCache::UnUseBullets(const std::vector<int>& ids) {
  for (const int id : ids) {
    Shelf& shelf = shelves[BulletPath(id)];
    shelf.isPreloaded = false;
    shelf.lastUse = Time::Now();
  }
}

void MapEffectCache::Clear() {
  for (auto& [key, shelf] : shelves) {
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

void MapObjCache::OnLent(Node& node, Shelf& shelf, bool later) {
  shelf.lastUse = Time::Now();
  if (!later) return;
  node.SetWorldTransform({farAway, node.WorldTransform().rotation});
  node.local.scale = {1, 1, 1};
}

void MapObjCache::Trim() {
  if (Time::Now() - checkTime <= 60) return;
  checkTime = Time::Now();
  for (auto& [key, shelf] : shelves) {
    if (Time::Now() - shelf.lastUse > 190) Clear(shelf);
  }
}
