// Small containers that many features share: single instances, pools, reference counts. Each belongs to one thread.
#pragma once

#include <algorithm>
#include <concepts>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "core/log/diagnostic.h"
#include "platform/shared_ref.h"

// The single instance of a class that derives from this: class Draw : public Singleton<Draw>. Any thread may ask for
// it; who keeps the answer keeps it alive beyond DestroyInstance.
template <class T>
class Singleton : public Object {
 public:
  static Ref<T> GetInstance() {
    CreateInstance();
    return s_instance.Get();
  }
  static void CreateInstance() {
    const std::lock_guard hold(creation);
    if (HasInstance()) return;
    const Ref<T> made = Make<T>();
    s_instance.Set(made);  // first: what Init calls may ask for it
    made->Init();
  }
  static void DestroyInstance() {
    const std::lock_guard hold(creation);
    if (const Ref<T> old = s_instance.Get()) {
      old->DeInit();
      s_instance.Set(nullptr);
    }
  }
  static bool HasInstance() { return bool(s_instance.Get()); }

 protected:
  virtual void Init() {}
  virtual void DeInit() {}

 private:
  static inline std::recursive_mutex creation;
  static inline SharedRef<T> s_instance;
};

// Hands out what was given back last. T is a Ref, or whatever else is cheap to copy.
template <class T>
class CommonPool {
 public:
  using Action = std::function<void(const T&)>;
  explicit CommonPool(Action onGet = {}, Action onRelease = {})
      : m_ActionOnGet(std::move(onGet)), m_ActionOnRelease(std::move(onRelease)) {}
  virtual ~CommonPool() = default;

  T Get() {
    if (Stack().empty()) Alloc(1);
    const T element = m_Stack.back();
    m_Stack.pop_back();
    if (m_ActionOnGet) m_ActionOnGet(element);
    return element;
  }
  void Release(const T& element) {
    if (std::ranges::find(Stack(), element) != m_Stack.end()) {
      Diagnostic::Error("Internal error. Trying to destroy object that is already released to pool.");
      return;
    }
    if (m_ActionOnRelease) m_ActionOnRelease(element);
    m_Stack.push_back(element);
  }
  void Alloc(int count) {
    for (; count > 0; --count, ++all) Stack().push_back(AllocObject());
  }
  virtual void Clear() {
    Stack().clear();
    all = 0;
  }
  virtual void Dispose() {  // it can no longer be used
    if (!disposed) Clear();
    disposed = true;
  }

  bool IsDisposed() const { return disposed; }
  int countAll() const { return all; }
  int countInactive() const { return int(m_Stack.size()); }

  // --- nothing here calls these
  int countActive() const { return countAll() - countInactive(); }

 protected:
  virtual T AllocObject() = 0;

 private:
  std::vector<T>& Stack() {
    if (disposed) throw Failure("the pool is disposed");
    return m_Stack;
  }
  std::vector<T> m_Stack;
  Action m_ActionOnGet, m_ActionOnRelease;
  int all = 0;
  bool disposed = false;
};

// Disposed of when nobody counts on it any more.
class IRefCounter {
 public:
  virtual void Dispose() = 0;
  void Retain() { ++RefCount; }
  void Release() {
    if (--RefCount == 0) Dispose();
  }
  int RefCount = 0;

 protected:
  ~IRefCounter() = default;
};

// What its owner counts on, and lets go of at its end. One may stand in it several times.
class ReleaseList {
 public:
  void Add(Ref<IRefCounter> counted) { list.push_back(std::move(counted)); }
  void Remove(const Ref<IRefCounter>& counted) {
    const auto first = std::ranges::find(list, counted);
    if (first != list.end()) list.erase(first);
  }
  void Dispose() {  // the last one first
    for (; !list.empty(); list.pop_back()) {
      if (list.back()) list.back()->Release();
    }
  }

 private:
  std::vector<Ref<IRefCounter>> list;
};

// --- nothing here uses these

// A Singleton without an end.
template <class T>
struct CInstance {
  static T& Instance() {
    static T& instance = *new T;
    return instance;
  }
};

// Rows of a list window, made from one template and used again. T is made from a Template.
template <class T, class Template>
class ObjectPoolMgr {
 public:
  using Callback = std::function<void(T&)>;
  explicit ObjectPoolMgr(Template prefObj, Callback add = {}, Callback despawn = {})
      : m_prefObj(std::move(prefObj)), addCallback(std::move(add)), despawnCallback(std::move(despawn)) {}

  T& Spawn() {
    if (m_objectQueue.empty()) return *all.emplace_back(std::make_unique<T>(m_prefObj));
    T& oldest = *m_objectQueue.front();
    m_objectQueue.pop_front();
    return oldest;
  }
  void Despawn(T& object) {  // one that is free already stays so
    if (std::ranges::find(m_objectQueue, &object) != m_objectQueue.end()) return;
    m_objectQueue.push_back(&object);
    if (despawnCallback) despawnCallback(object);
  }
  T& Add() {  // one that Clear takes back
    T& object = Spawn();
    m_objectList.push_back(&object);
    if (addCallback) addCallback(object);
    return object;
  }
  void Clear() {
    for (T* const object : std::vector(m_objectList)) Despawn(*object);
    m_objectList.clear();
  }
  const std::vector<T*>& GetObjectList() const { return m_objectList; }  // of what was added since the last Clear

 private:
  Template m_prefObj;
  Callback addCallback, despawnCallback;
  std::vector<std::unique_ptr<T>> all;
  std::deque<T*> m_objectQueue;
  std::vector<T*> m_objectList;
};

template <class TA, class TB>
struct Pair {
  TA A{};
  TB B{};
  static inline int HashWidth = 64536;

  bool operator==(const Pair&) const = default;
  int GetHashCode() const {
    return int(uint32_t(HashWidth) * uint32_t(std::hash<TB>()(B)) + uint32_t(std::hash<TA>()(A)));
  }
  std::string ToString() const { return Format("({0}, {1})", A, B); }
};

template <class T>
using WeakReference = Weak<T>;
