// Takes out of a list what fits. It ends with the answer, when nobody walks or locks the list any more: its end may ask
// for more.
#pragma once

#include <algorithm>
#include <functional>
#include <iterator>
#include <vector>

template <class T, class Fits>
std::vector<T> TakeOut(std::vector<T>& list, Fits fits) {
  const auto first = std::stable_partition(list.begin(), list.end(), std::not_fn(fits));
  std::vector<T> taken(std::make_move_iterator(first), std::make_move_iterator(list.end()));
  list.erase(first, list.end());
  return taken;
}
