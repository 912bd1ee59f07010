#include "battle/world/weight_random.h"

#include <algorithm>

#include "battle/world/random_mgr.h"
#include "platform/failure.h"

// entry: the class of the things that are drawn. Only the text of the Failure names it.
int DrawByWeight(const std::vector<int>& weights, int totalWeight, const std::type_info& entry) {
  int drawn = RandomMgr::Get().Range(0, totalWeight);
  int index = 0;
  for (const int weight : weights) {
    if (drawn < weight) return index;
    drawn -= weight;
    ++index;
  }
  const std::string kind = entry == typeid(WeightRandomDataBase) ? "" : "<" + ClassName(entry) + ">";
  throw Failure("WeightRandom" + kind + ".GetRandom Weight Random Error!!!");
}

WeightRandomCount::WeightRandomCount(int maxContinue, int count) : WeightRandomCount(maxContinue) {
  for (int id = 0; id < count; ++id) Add(id, 1);
}

void WeightRandomCount::Add(int id, int weight) {
  ids.push_back(id);
  weights.push_back(weight);
  totalWeight += weight;
}

int WeightRandomCount::GetRandom() {
  if (ids.size() == 1) return ids[0];  // without a random draw
  const bool canChoose = std::ranges::count_if(weights, [](int weight) { return weight > 0; }) > 1;
  for (;;) {
    const int index = DrawByWeight(weights, totalWeight);
    if (index == last && repeatCount >= maxInARow && canChoose) continue;  // too often in a row: draws again
    repeatCount = index == last ? repeatCount + 1 : 1;
    last = index;
    return ids[std::size_t(index)];
  }
}
