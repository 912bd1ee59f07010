/*
 * Moves nodes between two lists of a named cache: Take() puts a free node among those in use, and
 * GiveBack() returns it. Both lists hold weak references, so a node that is destroyed elsewhere
 * leaves an empty entry, which is skipped later. For an unknown name, DeQueue() throws, EnQueue()
 * logs, and Collect() and ClearCache() do nothing.
 */
#include "core/framework/game_object_pool.h"

#include <algorithm>
#include <utility>

#include "core/log/diagnostic.h"

GameObjectPool& GameObjectPool::Create(Node& parent) {
  Node& holder = Node::Create("LocalPool", &parent);
  GameObjectPool& pool = holder.Add<GameObjectPool>();
  holder.SetActive(false);
  return pool;
}

void GameObjectPool::CreateCache(std::string name, Node& rootParent, Node& copyItem) {
  // try_emplace() leaves an existing cache as it is, with its nodes, so a duplicate name throws
  // without harming the first cache.
  const auto [cache, isNew] = m_Cache.try_emplace(std::move(name), Cache{&copyItem, &rootParent, {}, {}});
  if (!isNew) throw Failure("there is a cache " + cache->first);
}

GameObjectPool::Cache* GameObjectPool::Find(std::string_view name) {
  const auto found = m_Cache.find(name);
  return found == m_Cache.end() ? nullptr : &found->second;
}

Node& GameObjectPool::DeQueue(std::string_view name, const std::string& objectName) {
  Cache* const cache = Find(name);
  if (!cache) throw Failure("there is no cache " + std::string(name));
  return cache->Take(objectName);
}

void GameObjectPool::EnQueue(std::string_view name, Node& item) {
  if (Cache* const cache = Find(name))
    cache->GiveBack(item);
  else
    Diagnostic::Log("enqueue {0} dont have", name);
}

void GameObjectPool::Collect(std::string_view name) {
  if (Cache* const cache = Find(name)) cache->Collect();
}

void GameObjectPool::ClearCache(std::string_view name) {
  if (Cache* const cache = Find(name)) cache->Clear();
}

// Forgets the caches, too, so that their names can be created again; ClearCache() keeps the entry
// and its template.
void GameObjectPool::ClearAllCache() {
  for (auto& [name, cache] : m_Cache) cache.Clear();
  m_Cache.clear();
}

// Skips free nodes that were destroyed elsewhere.
Node& GameObjectPool::Cache::Take(const std::string& name) {
  while (!cache.empty() && !cache.front()) cache.pop_front();
  if (cache.empty()) cache.push_back(&copyItem->Clone());
  Node& item = *cache.front();
  cache.pop_front();
  // Listed before SetActive(true), so that a component which gives the node back during that call
  // also gets it removed from this list.
  collection.push_back(&item);
  if (!name.empty()) item.name = name;
  item.SetActive(true);
  return item;
}

void GameObjectPool::Cache::GiveBack(Node& item) {
  const Weak<Node> returned(&item);
  item.SetActive(false);  // calls the node's components, which may destroy the node, or also give it back
  // Looked up after SetActive(false), which may have given the node back already. A node that is
  // in the queue twice would be handed to two users.
  const bool isFreeAlready = std::ranges::find(cache, returned) != cache.end();
  if (!returned || isFreeAlready) return;
  item.SetParent(&*rootParent, true);  // true: it keeps its place in the scene
  cache.push_back(returned);
  std::erase(collection, returned);
}

void GameObjectPool::Cache::Collect() {
  while (!collection.empty()) {
    const Weak<Node> item = collection.back();
    // Removed before GiveBack(), which may return early; the loop ends even then.
    collection.pop_back();
    if (item) GiveBack(*item);
  }
}

void GameObjectPool::Cache::Clear() {
  // Nodes in use become free ones first, so that the loop below destroys both kinds.
  Collect();
  for (const Weak<Node>& item : std::exchange(cache, {})) {  // a node's end may call the pool
    if (item) item->Destroy();
  }
}
