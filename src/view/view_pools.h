// Pools of the battle's scene objects, by the path of their template. A pool lends an object by a Weak<Lent>. This
// becomes empty when the object returns to the pool or is destroyed. So an old user can't hide or return an object that
// somebody else uses by now. Main thread.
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

// A component that an object has as long as it is lent.
class PoolLease : public Component {
 private:
  friend class ViewPool;
  std::string key;
  Weak<ViewPool> pool;
};

class ViewPool : public Object {
 public:
  using Callback = std::function<void(Weak<PoolLease>)>;  // empty: there is no template with this path

  // Both lend an object that is active. key: the template's path.
  void GetAsync(const std::string& key, Callback receive);  // calls `receive` at once if the template is loaded
  Weak<PoolLease> Get(const std::string& key);
  void Cache(Weak<PoolLease> object);          // takes an object back, and all lent objects below it
  static bool ReturnToPool(const Node& node);  // to the pool that has lent it. False: no pool has
  void Release();                              // destroys the objects in the pool, and ends it

 protected:
  explicit ViewPool(std::size_t perCount) : perCount(perCount) {}
  struct Bucket {  // the objects of one template
    Weak<Node> original;
    std::vector<Callback> requests;      // wait until the template is loaded
    std::deque<Weak<Node>> freeObjects;  // free objects, inactive, the oldest first
    std::vector<Weak<PoolLease>> inUse;  // only in a MapEffectCache
    double lastUse = 0;                  // s
    bool isPreloaded = false;  // a weapon in use fires these bullets: keep them, also if they are not used for long
  };
  virtual Node* Root() const = 0;
  virtual void OnAcquire(Node&, Bucket&, bool /*later*/) {}  // later: lent by GetAsync(), and not by Get()
  virtual void OnReturn(Bucket&) {}
  static void Clear(Bucket& shelf);  // destroys its free objects

  std::map<std::string, Bucket> buckets;  // by the path

 private:
  Weak<PoolLease> Acquire(const std::string& key, Bucket& shelf, bool later);
  void OnLoaded(const std::string& key, Node* original);
  const std::size_t perCount;  // the most free objects of one template
};

// An effect that its user shows until he calls Release(). Its template may still be loading then: the effect returns to
// the pool as soon as it comes.
class EffectHandle {
 public:
  ViewPool::Callback NewCallback();  // pass it to the request for the effect. Ends the last effect
  void Release();

 private:
  std::shared_ptr<Weak<PoolLease>> lease;  // null: no effect is wanted
};

// Bullets and effects. Every 30 s, it destroys the free objects of templates that were not used for 20 s. But it keeps
// the bullets of weapons in use.
class MapEffectCache : public ViewPool {
 public:
  MapEffectCache() : ViewPool(64) {}
  void AddNotCache(const std::string& key);  // Clear() doesn't take back the effects of this template
  void PreloadBullets(const std::vector<int>& ids);
  void UnUseBullets(const std::vector<int>& ids);
  void Clear();     // before the next map: takes back the objects in use
  void OnUpdate();  // call it in each rendered frame
  void UpdateCheckUnUseTime();

 private:
  Node* Root() const override;
  void OnAcquire(Node& node, Bucket& shelf, bool later) override;
  void OnReturn(Bucket& shelf) override;
  std::vector<std::string> PassMapNotCacheList;
  double NextCheckUnuseTime = -1;  // s; -1: no object has returned yet
};

// Monsters, pickups and labels. It destroys the free objects of templates that were not used for 190 s.
class MapObjCache : public ViewPool {
 public:
  MapObjCache() : ViewPool(999) {}

 private:
  void OnCreated() override;
  Node* Root() const override;
  void OnAcquire(Node& node, Bucket& shelf, bool later) override;
  void Trim();
  double checkTime = 0;  // s, of the last Trim()
};
