#include "platform/classes.h"

#include <algorithm>

#include "platform/failure.h"

void ClassTable::Add(int firstId, int lastId, Constructor construct) {
  const auto next = std::ranges::upper_bound(ranges, firstId, {}, &Range::first);  // begins after firstId
  const bool overlapsNext = next != ranges.end() && next->first <= lastId;
  const bool overlapsPrevious = next != ranges.begin() && next[-1].last >= firstId;
  if (lastId < firstId || overlapsNext || overlapsPrevious) {
    throw Failure("two classes for one id from " + std::to_string(firstId) + " to " + std::to_string(lastId));
  }
  ranges.insert(next, {firstId, lastId, construct});
}

ClassTable::Constructor ClassTable::Find(int id) const {
  const auto next = std::ranges::upper_bound(ranges, id, {}, &Range::first);  // so only next[-1] may have the id
  return next != ranges.begin() && next[-1].last >= id ? next[-1].construct : nullptr;
}

std::vector<int> ClassTable::Ids() const {
  std::vector<int> ids;
  for (const Range& range : ranges) {
    for (int id = range.first; id <= range.last; ++id) ids.push_back(id);
  }
  return ids;
}
