/*
 * Runs one hook on a copy of the registered list, which is taken on first use and kept once it
 * isn't empty.
 */
#include "battle/world/rollback.h"

void RollbackMgr::Register(const Ref<IRollbackAble>& rollback) {
  // Its own hooks would otherwise call themselves without end.
  if (rollback && rollback.Get() != this) RollbackList.push_back(rollback);
}

const std::vector<Ref<IRollbackAble>>& RollbackMgr::GetAll() {
  if (RollbackArr.empty()) RollbackArr = RollbackList;
  return RollbackArr;
}

void RollbackMgr::ForAll(int frame, void (IRollbackAble::*hook)(int)) {
  CurFrame = frame;
  for (const auto& rollback : GetAll()) (*rollback.*hook)(frame);
}
