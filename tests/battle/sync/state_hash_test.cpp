#include "battle/sync/state_hash.h"
#include "battle/world/world_mgr.h"

#include <gtest/gtest.h>

namespace {

// In a sum with equal steps between the weights, these places would cancel out: x + z is 2 for both.
TEST(StateHash, ChangesWhenTwoEntitiesSwapPlaces) {
  const TSVector here{1, 0, 1}, there{4, 0, -2};
  StateHasher before, after;
  before(here), before(there);
  after(there), after(here);
  EXPECT_NE(before.value, after.value);
}

// An older hash, which the game no longer computes. Each value chooses a prime, or is multiplied by one.

TEST(OldStateHash, HasAPrimeForEachIndex) {
  // There are 1229 primes in the list. Behind the last one and before the first one, the list begins anew.
  const std::pair<int, int> primes[] = {{0, 2}, {1, 3}, {1228, 9973}, {1229, 2}, {-1, 9973}, {-1229, 2}};
  for (const auto& [index, prime] : primes) EXPECT_EQ(PrimerLUT::GetPrimer(index), prime) << index;
}

TEST(OldStateHash, OfANumberIsThePrimeAtThisIndex) {
  EXPECT_EQ(HashCodeExtension::GetHash(FP(1)), 3);
  EXPECT_EQ(HashCodeExtension::GetHash(-0.5_fp), 9973);  // rounded down to -1
  EXPECT_EQ(HashCodeExtension::GetHash(TSVector{0, 1, 2}), 2 + 31 * 3 + 37 * 5);
  EXPECT_EQ(HashCodeExtension::GetHash(int64_t(0x1'0000'0007)), 7);  // of whole numbers, the lower 32 bits
}

TEST(OldStateHash, OfTheWorldUsesTheNextTwoPrimes) {
  int primeIndex = 0;
  EXPECT_EQ((WorldState{.CurFrame = 5, .EntityCnt = 3}.GetHash(primeIndex)), 5 * 2 + 3 * 3 + 1);
  EXPECT_EQ(primeIndex, 2);
}

}  // namespace
