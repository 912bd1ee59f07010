#pragma once

#include <functional>
#include <vector>

// Chooses one of several entries by their weights. roll: a random number from 0 on, and below
// - 10,000, if the weights are out of 10,000. Null: none was chosen, since they are less than 10,000 in all
// - SumOfWeights(), if one of the entries has to be chosen
template <class Entry, class Weight>
const Entry* ChooseByWeight(const std::vector<Entry>& entries, Weight weight, int roll) {
  int sum = 0;
  for (const Entry& entry : entries) {
    sum += std::invoke(weight, entry);
    if (roll < sum) return &entry;
  }
  return nullptr;
}

template <class Entry, class Weight>
int SumOfWeights(const std::vector<Entry>& entries, Weight weight) {
  int sum = 0;
  for (const Entry& entry : entries) sum += std::invoke(weight, entry);
  return sum;
}
