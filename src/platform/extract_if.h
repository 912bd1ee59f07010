// Removes the matching elements from a list, and returns them. Both parts keep their order.
//
// A caller that has no use for the elements calls this, too, instead of std::erase_if. They are then destroyed after
// the list is in order again, so that their destructors may add something to it.
#pragma once

#include <algorithm>
#include <functional>
#include <iterator>
#include <vector>

template <class T, class Matches>
std::vector<T> ExtractIf(std::vector<T>& list, Matches matches) {
  const auto first = std::stable_partition(list.begin(), list.end(), std::not_fn(matches));
  std::vector<T> taken(std::make_move_iterator(first), std::make_move_iterator(list.end()));
  list.erase(first, list.end());
  return taken;
}
