// Pools of collections and other objects that are used again. A collection is empty when it comes from the pool, but
// keeps its memory. Main thread.
#pragma once

#include <unordered_map>
#include <unordered_set>

#include "core/framework/pools.h"

// Collections are moved out of the pool and back, so that none can be returned twice.
template <class Collection>
class CollectionPool {
 public:
  static Collection Get() {
    if (idle.empty()) return {};
    Collection last = std::move(idle.back());
    idle.pop_back();
    return last;
  }
  static void Release(Collection collection) {
    collection.clear();
    idle.push_back(std::move(collection));
  }

 private:
  static inline std::vector<Collection> idle;
};
template <class T>
using ListPool = CollectionPool<std::vector<T>>;
template <class T>
using HashSetPool = CollectionPool<std::unordered_set<T>>;
template <class K, class V>
using DictionaryPool = CollectionPool<std::unordered_map<K, V>>;

template <class T>
class ObjectPool : public CommonPool<Ref<T>> {
 public:
  using CommonPool<Ref<T>>::CommonPool;

 private:
  Ref<T> AllocObject() override { return Make<T>(); }
};
