/*
 * Sums the weights as entries are added, then draws a number from that range and finds the entry
 * whose share holds it.
 */
#include "core/framework/weight_random.h"

#include <algorithm>

#include "battle/world/random_mgr.h"
#include "platform/failure.h"

void WeightRandomCount::Add(int id, int weight) {
  list.push_back({id, weight});
  allweight += weight;
}

int WeightRandomCount::GetRandom() {
  if (list.size() == 1) return list[0].id;
  const auto choices = std::ranges::count_if(list, [](const Entry& entry) { return entry.weight > 0; });
  for (;;) {
    int ran = RandomMgr::Get().Range(0, allweight), place = 0;
    // With weights 2, 3 and 5, a 4 becomes 2 after the first entry and stops at the second.
    for (; place < int(list.size()) && ran >= list[std::size_t(place)].weight; ++place)
      ran -= list[std::size_t(place)].weight;
    if (place == int(list.size())) throw Failure("WeightRandom.GetRandom Weight Random Error!!!");
    // With a single positive weight, drawing again would never end.
    if (place == last && inARow >= maxcontinuecount && choices > 1) continue;
    inARow = place == last ? inARow + 1 : 1;
    last = place;
    return list[std::size_t(place)].id;
  }
}
