// What managers and the world's per-kind systems have in common.
#pragma once

#include <memory>
#include <vector>

#include "battle/world/rollback.h"

class BaseLifeCycle : public Object {
 public:
  virtual void CallAwake() {}   // create what is owned, look up other managers
  virtual void CallStart() {}   // work that needs the other managers awake
  virtual void CallUpdate() {}  // once for each update of the game manager
  virtual void CallDestroy() {}
};

class IMgr : public BaseLifeCycle, public IRollbackAble {};

class BaseEntity;

class ISystem : public IMgr {
 public:
  virtual void FrameTick() {}  // once for each logic frame
  // The first system that takes an entity ticks it for as long as it is in the world.
  virtual bool Take(BaseEntity&) { return false; }
  virtual void Leave(BaseEntity&) {}
};

// Managers by their class, in the order in which the classes came.
class BaseMgrContainer {
 public:
  virtual ~BaseMgrContainer() = default;

  void RegisterMgr(Ref<IMgr> mgr) { mMgrs.push_back(std::move(mgr)); }  // of a class that is new here
  const std::vector<Ref<IMgr>>& GetAllMgrs() const { return mMgrs; }

  template <class T>
  T* GetMgr() const {  // of exactly this class, else the first of a derived one, else none
    for (const auto& mgr : mMgrs) {
      if (&typeid(*mgr.Get()) == &typeid(T)) return static_cast<T*>(mgr.Get());  // by address: == compares names
    }
    for (const auto& mgr : mMgrs) {
      if (auto* found = dynamic_cast<T*>(mgr.Get())) return found;
    }
    return nullptr;
  }

 private:
  std::vector<Ref<IMgr>> mMgrs;
};
