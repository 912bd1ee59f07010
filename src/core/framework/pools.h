// Single instances, pools and reference counts. Except for Singleton, an object belongs to one thread.
#pragma once

#include <algorithm>
#include <concepts>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "core/log/diagnostic.h"
#include "platform/atomic_ref.h"

// Gives a class a single instance: class Draw : public Singleton<Draw>. Any thread may call GetInstance(). The instance
// lives until DestroyInstance(), or longer if somebody still has a Ref to it.
template <class T>
class Singleton : public Object {
 public:
  static Ref<T> GetInstance() {  // creates it if there is none
    CreateInstance();
    return s_instance.Get();
  }
  static void CreateInstance() {
    const std::lock_guard hold(creationLock);
    if (HasInstance()) return;
    const Ref<T> made = Make<T>();
    s_instance.Set(made);  // before Init, which may call GetInstance()
    made->Init();
  }
  static void DestroyInstance() {
    const std::lock_guard hold(creationLock);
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
  static inline std::recursive_mutex creationLock;
  static inline AtomicRef<T> s_instance;
};

// A pool of reusable objects. Get() returns the one that was released last, or a new one. T is a Ref, or another type
// that is cheap to copy.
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
  void Alloc(int count) {  // adds new objects to the pool
    for (; count > 0; --count, ++all) Stack().push_back(AllocObject());
  }
  virtual void Clear() {
    Stack().clear();
    all = 0;
  }
  virtual void Dispose() {  // Get, Release, Alloc and Clear throw from then on
    if (!disposed) Clear();
    disposed = true;
  }

  bool IsDisposed() const { return disposed; }
  int countAll() const { return all; }                       // that the pool has created
  int countInactive() const { return int(m_Stack.size()); }  // that can be taken

  // --- nothing here calls these
  int countActive() const { return countAll() - countInactive(); }  // in use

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

// Counts its users: each calls Retain() once, and Release() when it no longer needs the object. The last Release()
// calls Dispose(). This is apart from the references of Ref, which decide when the memory is freed.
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

// Objects whose Release() the owner has to call when it ends. An object that was retained twice is in it twice.
class ReleaseList {
 public:
  void Add(Ref<IRefCounter> counted) { list.push_back(std::move(counted)); }
  void Remove(const Ref<IRefCounter>& counted) {
    const auto first = std::ranges::find(list, counted);
    if (first != list.end()) list.erase(first);
  }
  void Dispose() {  // releases all, the last one first
    for (; !list.empty(); list.pop_back()) {
      if (list.back()) list.back()->Release();
    }
  }

 private:
  std::vector<Ref<IRefCounter>> list;
};

// --- nothing here uses these

// A single instance that is never destroyed.
template <class T>
struct CInstance {
  static T& Instance() {
    static T& instance = *new T;
    return instance;
  }
};

// The rows of a list window. Rows are used again; T has a constructor that takes a Template.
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
  void Despawn(T& object) {  // does nothing if it is free already
    if (std::ranges::find(m_objectQueue, &object) != m_objectQueue.end()) return;
    m_objectQueue.push_back(&object);
    if (despawnCallback) despawnCallback(object);
  }
  T& Add() {  // Spawn(), and Clear() despawns it
    T& object = Spawn();
    m_objectList.push_back(&object);
    if (addCallback) addCallback(object);
    return object;
  }
  void Clear() {
    for (T* const object : std::vector(m_objectList)) Despawn(*object);
    m_objectList.clear();
  }
  const std::vector<T*>& GetObjectList() const { return m_objectList; }  // from Add(), since the last Clear()

 private:
  Template m_prefObj;
  Callback addCallback, despawnCallback;
  std::vector<std::unique_ptr<T>> all;
  std::deque<T*> m_objectQueue;  // free
  std::vector<T*> m_objectList;
};

template <class TA, class TB>
struct Pair {
  TA A{};
  TB B{};
  static inline int HashWidth = 64536;  // a factor of the hash code

  bool operator==(const Pair&) const = default;
  int GetHashCode() const {
    return int(uint32_t(HashWidth) * uint32_t(std::hash<TB>()(B)) + uint32_t(std::hash<TA>()(A)));
  }
  std::string ToString() const { return Format("({0}, {1})", A, B); }
};

template <class T>
using WeakReference = Weak<T>;
