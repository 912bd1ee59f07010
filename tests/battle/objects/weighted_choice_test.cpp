/*
 * Tries ChooseByWeight with each roll from 0 to 9999 once, so the counts are exact and need no
 * tolerance.
 */
#include "battle/objects/weighted_choice.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

TEST(WeightedChoice, GivesEachEntryTheChanceOfItsWeight) {
  struct Entry {
    int id, weight;
  };
  const std::vector<Entry> entries{{1, 0}, {2, 2500}, {3, 4000}, {4, 2500}};
  std::vector<int> counts(5);  // by id; 0: no entry
  for (int roll = 0; roll < 10000; ++roll) {
    const Entry* const chosen = ChooseByWeight(entries, &Entry::weight, roll);
    ++counts[chosen ? std::size_t(chosen->id) : 0];
  }
  // The weights add up to 9000, so 1000 rolls choose nothing. Weight 0 never wins, even at roll 0.
  EXPECT_THAT(counts, testing::ElementsAre(1000, 0, 2500, 4000, 2500));
}

}  // namespace
