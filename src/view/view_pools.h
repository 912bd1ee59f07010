// Scene objects of the battle that are used again, by the path of their template. A pool lends them: who has one keeps
// a Weak<Lent>, which is empty as soon as the pool has it back, whoever gave it back, or when it was destroyed. So
// nobody can switch off, destroy or return what by then shows somebody else. Main thread.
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

// Stands on an object while it is lent.
class Lent : public Component {
 private:
  friend class ViewPool;
  std::string key;
  Weak<ViewPool> pool;
};

class ViewPool : public Object {
 public:
  using Receive = std::function<void(Weak<Lent>)>;  // none when there is no such template

  // Switched on.
  void GetAsync(const std::string& key, Receive receive);  // at once when its template is there
  Weak<Lent> Get(const std::string& key);
  void Cache(Weak<Lent> object);           // takes it back with all that is lent onto it
  static bool GiveBack(const Node& node);  // to the pool that lent it; false when none did
  void Release();                          // destroys all there is

 protected:
  explicit ViewPool(std::size_t perCount) : perCount(perCount) {}
  struct Shelf {
    Weak<Node> original;
    std::vector<Receive> requests;   // while its template loads
    std::deque<Weak<Node>> waiting;  // inactive, the oldest first
    std::vector<Weak<Lent>> inUse;
    double lastUse = 0;        // s
    bool isPreloaded = false;  // stays, however long nobody needs it
  };
  virtual Node* Root() const = 0;
  virtual void OnLent(Node&, Shelf&, bool /*later*/) {}
  virtual void OnBack(Shelf&) {}
  static void Clear(Shelf& shelf);  // destroys what waits in it

  std::map<std::string, Shelf> shelves;  // by the path

 private:
  Weak<Lent> Lend(const std::string& key, Shelf& shelf, bool later);
  void OnLoaded(const std::string& key, Node* original);
  const std::size_t perCount;  // that wait on a shelf at most
};

// What somebody shows until he lets go of it, though its template may come later than that.
class HeldEffect {
 public:
  ViewPool::Receive Take();  // for the one asked for; lets go of the former
  void LetGo();

 private:
  std::shared_ptr<Weak<Lent>> place;  // none while he wants nothing
};

// Bullets and effects. Those of a path that nobody has needed for 20 s go, unless a weapon in use fires them.
class MapEffectCache : public ViewPool {
 public:
  MapEffectCache() : ViewPool(64) {}
  void AddNotCache(const std::string& key);  // these live on in the next map
  void PreloadBullets(const std::vector<int>& ids);
  void UnUseBullets(const std::vector<int>& ids);
  void Clear();     // the next map: takes back what is in use
  void OnUpdate();  // in each frame
  void UpdateCheckUnUseTime();

 private:
  Node* Root() const override;
  void OnLent(Node& node, Shelf& shelf, bool later) override;
  void OnBack(Shelf& shelf) override;
  std::vector<std::string> PassMapNotCacheList;
  double NextCheckUnuseTime = -1;  // s; below 0: nothing has come back yet
};

// Monsters, pickups, labels and texts. Those of a path from which none was taken for 190 s go.
class MapObjCache : public ViewPool {
 public:
  MapObjCache() : ViewPool(999) {}

 private:
  void OnCreated() override;
  Node* Root() const override;
  void OnLent(Node& node, Shelf& shelf, bool later) override;
  void Trim();
  double checkTime = 0;  // s
};
