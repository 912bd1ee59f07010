// The base classes of managers, and of the systems that tick a world's entities.
#pragma once

#include <memory>
#include <vector>

#include "battle/world/rollback.h"

class BaseLifeCycle : public Object {
 public:
  virtual void CallAwake() {}   // creates what this object owns
  virtual void CallStart() {}   // from here on all other managers are awake and can be used
  virtual void CallUpdate() {}  // once for each update of the game manager, which may run several logic frames or none
  virtual void CallDestroy() {}
};

class IMgr : public BaseLifeCycle, public IRollbackAble {};

class BaseEntity;

class ISystem : public IMgr {
 public:
  virtual void FrameTick() {}  // once for each logic frame
  // A new entity is offered to the systems in their order. The first that returns true ticks it until RemoveEntity().
  virtual bool TryAddEntity(BaseEntity&) { return false; }
  virtual void RemoveEntity(BaseEntity&) {}  // the entity leaves the world; also called if another system ticks it
};

// The managers of a game, in the order in which they were registered.
class BaseMgrContainer {
 public:
  virtual ~BaseMgrContainer() = default;

  void RegisterMgr(Ref<IMgr> mgr) { mMgrs.push_back(std::move(mgr)); }  // one of each class
  const std::vector<Ref<IMgr>>& GetAllMgrs() const { return mMgrs; }

  // The manager of exactly this class, otherwise the first of a derived class, otherwise null.
  template <class T>
  T* GetMgr() const {
    for (const auto& mgr : mMgrs) {
      const bool isExactly = &typeid(*mgr.Get()) == &typeid(T);  // without &, the names would be compared, slowly
      if (isExactly) return static_cast<T*>(mgr.Get());
    }
    for (const auto& mgr : mMgrs) {
      if (auto* found = dynamic_cast<T*>(mgr.Get())) return found;
    }
    return nullptr;
  }

 private:
  std::vector<Ref<IMgr>> mMgrs;
};
