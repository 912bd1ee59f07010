// Pools of the battle's scene objects. Each template has a bucket of free objects, which are used again. A user of an
// object holds a Weak<PoolLease>. This becomes empty when the object returns to the pool or is destroyed. So an old
// user can't hide or return an object that somebody else uses by now. Main thread.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/engine/node.h"
#include "platform/engine/tween.h"

class ViewPool;

// A component that an object has while somebody uses it.
class PoolLease : public Component {
 private:
  friend class ViewPool;
  std::string key;      // the path of the object's template
  Weak<ViewPool> pool;  // to which the object returns
};

class ViewPool : public Object {
 public:
  using Callback = std::function<void(Weak<PoolLease>)>;  // empty: there is no template with this path

  // These two get an active object. key: the path of its template.
  void GetAsync(const std::string& key, Callback receive);  // calls `receive` at once if the template is loaded
  Weak<PoolLease> Get(const std::string& key);
  void Cache(Weak<PoolLease> object);          // takes an object back, and all objects of pools below it
  static bool ReturnToPool(const Node& node);  // the same, whichever pool it is. False: the node is from no pool
  void Release();                              // destroys the objects in the pool, and ends it

 protected:
  enum class Method { Get, GetAsync };
  explicit ViewPool(std::size_t perCount) : perCount(perCount) {}
  struct Bucket {  // the objects of one template
    Weak<Node> original;
    std::vector<Callback> requests;      // wait until the template is loaded
    std::deque<Weak<Node>> freeObjects;  // inactive, the oldest first
    std::vector<Weak<PoolLease>> inUse;  // only in a MapEffectCache
    double lastUse = 0;                  // s
    bool isPreloaded = false;            // bullets of a weapon in use: their free objects are kept
  };
  virtual Node* Root() const = 0;                    // the parent of the free objects
  virtual void OnAcquire(Node&, Bucket&, Method) {}  // called by Get() or GetAsync()
  virtual void OnReturn(Bucket&) {}
  static void Clear(Bucket& bucket);  // destroys its free objects

  std::map<std::string, Bucket> buckets;  // by the template's path

 private:
  Weak<PoolLease> Acquire(const std::string& key, Bucket& bucket, Method method);
  void OnLoaded(const std::string& key, Node* original);
  const std::size_t perCount;  // the most free objects of one template
};

// An effect that is shown until Release(). If its template is still being loaded then, the effect returns to its pool
// as soon as it is there:
//   pool.GetAsync(path, handle.NewCallback());
class EffectHandle {
 public:
  ViewPool::Callback NewCallback();  // for a request for an effect. The last effect ends
  void Release();

 private:
  std::shared_ptr<Weak<PoolLease>> lease;  // null: no effect is wanted. Empty: its template is being loaded
};

// Bullets and effects. Every 30 s, the pool destroys the free objects of templates that were not used for 20 s. But it
// keeps the bullets of weapons in use.
class MapEffectCache : public ViewPool {
 public:
  MapEffectCache() : ViewPool(64) {}
  void AddNotCache(const std::string& key);  // effects of this template stay when the next map begins
  void PreloadBullets(const std::vector<int>& ids);
  void UnUseBullets(const std::vector<int>& ids);
  void Clear();                 // takes back the objects in use, before the next map begins
  void OnUpdate();              // call it in each rendered frame
  void UpdateCheckUnUseTime();  // the next check for unused objects comes in 30 s

 private:
  Node* Root() const override;
  void OnAcquire(Node& node, Bucket& bucket, Method) override;
  void OnReturn(Bucket& bucket) override;
  std::vector<std::string> PassMapNotCacheList;  // the templates of AddNotCache()
  double NextCheckUnuseTime = -1;                // s; -1: no object has returned yet
};

// Monsters, pickups and labels. The pool destroys the free objects of templates that were not used for 190 s.
class MapObjCache : public ViewPool {
 public:
  MapObjCache() : ViewPool(999) {}

 private:
  void OnCreated() override;
  Node* Root() const override;
  void OnAcquire(Node& node, Bucket& bucket, Method method) override;
  void Trim();           // is called every 5 s, and destroys free objects at most once a minute
  double checkTime = 0;  // s, when this was done last
};
