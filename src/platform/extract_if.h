// Removes the matching elements from a list, and returns them. Both parts keep their order.
//
// It is also useful for callers that don't need the removed elements. std::erase_if would destroy them while it changes
// the list. Here, the list is in order again by then, so that their destructors may add something to it.
#pragma once

#include <algorithm>
#include <functional>
#include <iterator>
#include <vector>

template <class T, class Matches>
std::vector<T> ExtractIf(std::vector<T>& list, Matches matches) {
  const auto firstRemoved = std::stable_partition(list.begin(), list.end(), std::not_fn(matches));
  std::vector<T> removed(std::make_move_iterator(firstRemoved), std::make_move_iterator(list.end()));
  list.erase(firstRemoved, list.end());
  return removed;
}
