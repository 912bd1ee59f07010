#include "battle/world/rollback.h"

#include <gtest/gtest.h>

namespace {

struct Participant : Object, IRollbackAble {
  void TakeSnapShot(int frame) override { saved = frame; }
  int saved = 0;
};

TEST(Rollback, CallsWhatWasRegisteredBeforeTheFirstCall) {
  const auto first = Make<Participant>(), late = Make<Participant>();
  const auto all = Make<RollbackMgr>();
  all->Register(first);
  all->Register(all);  // has no effect, nor has the next one
  all->Register(nullptr);
  all->TakeSnapShot(5);
  all->Register(late);
  all->TakeSnapShot(6);
  EXPECT_EQ(std::tuple(all->CurFrame, first->saved, late->saved), std::tuple(6, 6, 0));
}

}  // namespace
