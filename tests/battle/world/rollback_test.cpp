/*
 * Checks that the rollback manager passes each call and its frame number on to the objects
 * registered in time, and to no latecomer.
 */
#include "battle/world/rollback.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Writes all three kinds of calls into one list, so that a comparison also covers their order.
struct Participant : Object, IRollbackAble {
  void TakeSnapShot(int frame) override { calls.push_back("save " + std::to_string(frame)); }
  void RollbackTo(int frame) override { calls.push_back("back to " + std::to_string(frame)); }
  void CleanCache(int frame) override { calls.push_back("forget " + std::to_string(frame)); }
  std::vector<std::string> calls;
};

// The first call decides which objects take part.
TEST(Rollback, OnlyReachesObjectsThatWereRegisteredBeforeItsFirstCall) {
  const auto early = Make<Participant>(), late = Make<Participant>();
  const auto rollback = Make<RollbackMgr>();
  rollback->Register(early);
  rollback->Register(rollback);  // has no effect: it would call itself forever
  rollback->Register(nullptr);   // has no effect, either
  rollback->TakeSnapShot(5);
  // Follows the call for frame 5, so `late` misses even the save of frame 6.
  rollback->Register(late);
  rollback->TakeSnapShot(6);
  rollback->RollbackTo(5);
  // Is read before CleanCache(6) brings another number.
  EXPECT_EQ(rollback->CurFrame, 5);
  rollback->CleanCache(6);
  EXPECT_THAT(early->calls, ElementsAre("save 5", "save 6", "back to 5", "forget 6"));
  EXPECT_THAT(late->calls, IsEmpty());
}

}  // namespace
