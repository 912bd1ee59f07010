#include "platform/classes.h"

#include <algorithm>

#include "platform/failure.h"

void ClassTable::Add(int first, int last, Maker make) {
  const auto next = std::ranges::upper_bound(rows, first, {}, &Row::first);
  const bool overlapsNext = next != rows.end() && next->first <= last;
  const bool overlapsPrevious = next != rows.begin() && next[-1].last >= first;
  if (last < first || overlapsNext || overlapsPrevious) {
    throw Failure("two classes for one id from " + std::to_string(first) + " to " + std::to_string(last));
  }
  rows.insert(next, {first, last, make});
}

ClassTable::Maker ClassTable::Find(int id) const {
  const auto next = std::ranges::upper_bound(rows, id, {}, &Row::first);
  return next != rows.begin() && next[-1].last >= id ? next[-1].make : nullptr;
}

std::vector<int> ClassTable::Ids() const {
  std::vector<int> ids;
  for (const Row& row : rows) {
    for (int id = row.first; id <= row.last; ++id) ids.push_back(id);
  }
  return ids;
}
