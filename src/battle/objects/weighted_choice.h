#pragma once

#include <vector>

// Chooses one of several entries by their weights, which are out of 10,000. Null: none was chosen.
//
// An old rule, kept on purpose: each entry has a random draw of its own, against the sum of the weights so far. So the
// chances aren't those that the weights say: four entries of 2500 get 25, 37.5, 28 and 9 %.
template <class Entry, class Draw>
const Entry* ChooseByWeight(const std::vector<Entry>& entries, int Entry::*weight, Draw drawBelow10000) {
  int sum = 0;
  for (const Entry& entry : entries) {
    sum += entry.*weight;
    if (drawBelow10000() < sum) return &entry;
  }
  return nullptr;
}
