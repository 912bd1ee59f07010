/*
 * Takes two snapshot passes through one RollbackMgr, then feeds fixed values to the state hashes.
 * The late participant registers between the passes and has to keep its 0, while the first one
 * follows the frame to 6. The hash cases pin exact numbers, so a change to the primes or weights
 * shows up here.
 */
#include "battle/sync/rollback.h"
#include "battle/sync/state_hash.h"

#include <gtest/gtest.h>

namespace {

struct Participant : Object, IRollbackAble {
  void TakeSnapShot(int frame) override { saved = frame; }
  int saved = 0;
};

TEST(Rollback, DrivesThoseWhoWereThereAtTheFirstPass) {
  const auto first = Make<Participant>(), late = Make<Participant>();
  const auto all = Make<RollbackMgr>();
  all->Register(first);
  all->Register(all);  // itself: never
  all->Register(nullptr);
  all->TakeSnapShot(5);
  all->Register(late);
  all->TakeSnapShot(6);
  EXPECT_EQ(std::tuple(all->CurFrame, first->saved, late->saved), std::tuple(6, 6, 0));
}

TEST(StateHash, SeesThatTwoHaveSwappedPlaces) {
  const TSVector here{1, 0, 1}, there{4, 0, -2};
  StateHasher before, after;
  before(here), before(there);
  after(there), after(here);
  EXPECT_NE(before.value, after.value);
}

TEST(StateHash, WeighsEachValueWithAPrime) {
  const std::pair<int, int> primes[] = {{0, 2}, {1, 3}, {1228, 9973}, {1229, 2}, {-1, 9973}, {-1229, 2}};
  for (const auto& [index, prime] : primes) EXPECT_EQ(PrimerLUT::GetPrimer(index), prime) << index;
  EXPECT_EQ(HashCodeExtension::GetHash(-0.5_fp), 9973);
  EXPECT_EQ(HashCodeExtension::GetHash(TSVector{0, 1, 2}), 2 + 31 * 3 + 37 * 5);
  EXPECT_EQ(HashCodeExtension::GetHash(int64_t(0x1'0000'0007)), 7);
  int next = 0;
  // The primes at index 0 and 1 weigh the two fields: 5 * 2 + 3 * 3 + 1 = 20.
  EXPECT_EQ((WorldState{.CurFrame = 5, .EntityCnt = 3}.GetHash(next)), 20);
  EXPECT_EQ(next, 2);
}

}  // namespace
