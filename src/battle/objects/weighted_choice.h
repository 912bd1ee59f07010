#pragma once

#include <vector>

// Chooses one of several entries by their weights, which are out of 10,000. roll: a random number from 0 to 9999. Null:
// none was chosen, since the weights are less than 10,000 in all.
template <class Entry>
const Entry* ChooseByWeight(const std::vector<Entry>& entries, int Entry::*weight, int roll) {
  int sum = 0;
  for (const Entry& entry : entries) {
    sum += entry.*weight;
    if (roll < sum) return &entry;
  }
  return nullptr;
}
