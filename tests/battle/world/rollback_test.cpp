#include "battle/world/rollback.h"

#include <gtest/gtest.h>

namespace {

struct Participant : Object, IRollbackAble {
  void TakeSnapShot(int frame) override { savedFrame = frame; }
  int savedFrame = 0;
};

TEST(Rollback, OnlyReachesObjectsThatWereRegisteredBeforeItsFirstCall) {
  const auto early = Make<Participant>(), late = Make<Participant>();
  const auto rollback = Make<RollbackMgr>();
  rollback->Register(early);
  rollback->Register(rollback);  // has no effect: it would call itself forever
  rollback->Register(nullptr);   // has no effect, either
  rollback->TakeSnapShot(5);
  rollback->Register(late);
  rollback->TakeSnapShot(6);
  EXPECT_EQ(rollback->CurFrame, 6);
  EXPECT_EQ(early->savedFrame, 6);
  EXPECT_EQ(late->savedFrame, 0);
}

}  // namespace
