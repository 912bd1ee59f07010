// Saving a battle frame by frame, and going back to a saved frame. Every manager, system, entity and component has the
// hooks, but the battles of this client only move forward: nobody drives them.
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

// Drives those who registered, in their order.
class RollbackMgr : public Object, public IRollbackAble {
 public:
  int CurFrame = 0;  // of the last pass
  void Register(const Ref<IRollbackAble>& rollback);
  const std::vector<Ref<IRollbackAble>>& GetAll();  // as they were when it was first asked
  void TakeSnapShot(int frame) override { ForAll(frame, &IRollbackAble::TakeSnapShot); }
  void RollbackTo(int frame) override { ForAll(frame, &IRollbackAble::RollbackTo); }
  void CleanCache(int frame) override { ForAll(frame, &IRollbackAble::CleanCache); }

 private:
  void ForAll(int frame, void (IRollbackAble::*hook)(int));
  std::vector<Ref<IRollbackAble>> RollbackList, RollbackArr;
};
