// Hooks to save a battle's state frame by frame, and to go back to a saved frame. All managers, systems, entities and
// components have them. Nothing calls them: the battles of this client only move forward.
#pragma once

#include <vector>

#include "platform/object.h"

class IRollbackAble {
 public:
  virtual void TakeSnapShot(int /*frame*/) {}
  virtual void RollbackTo(int /*frame*/) {}
  virtual void CleanCache(int /*frame*/) {}

 protected:
  ~IRollbackAble() = default;
};

// --- nothing here calls these

// Calls the hooks of all registered objects, in their order.
class RollbackMgr : public Object, public IRollbackAble {
 public:
  int CurFrame = 0;  // the frame of the last call
  void Register(const Ref<IRollbackAble>& rollback);
  const std::vector<Ref<IRollbackAble>>& GetAll();  // those that were registered before the first call of GetAll()
  void TakeSnapShot(int frame) override { ForAll(frame, &IRollbackAble::TakeSnapShot); }
  void RollbackTo(int frame) override { ForAll(frame, &IRollbackAble::RollbackTo); }
  void CleanCache(int frame) override { ForAll(frame, &IRollbackAble::CleanCache); }

 private:
  void ForAll(int frame, void (IRollbackAble::*hook)(int));
  std::vector<Ref<IRollbackAble>> RollbackList;  // all that are registered
  std::vector<Ref<IRollbackAble>> RollbackArr;   // what GetAll() returns
};
