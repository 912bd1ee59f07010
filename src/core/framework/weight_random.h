// Draws ids by their weights, from the battle's random source.
#pragma once

#include <vector>

class WeightRandomCount {
 public:
  explicit WeightRandomCount(int maxContinue) : maxcontinuecount(maxContinue < 2 ? 1 : maxContinue) {}
  void Add(int id, int weight);
  int GetRandom();  // no id more often in a row than the limit allows, while there is another

 private:
  struct Entry {
    int id, weight;
  };
  std::vector<Entry> list;
  int allweight = 0;
  const int maxcontinuecount;
  int last = -1, inARow = 0;  // place of the last draw
};
