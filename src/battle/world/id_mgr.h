// Run-time ids of entities and weapons. An id is unique in this process, and is never used again. A body has the id of
// its entity.
#pragma once

#include <atomic>

#include "battle/world/life_cycle.h"

class IDMgr : public IMgr {
 public:
  static int GenID() { return Id++; }

 private:
  // Starts at 10, since WorldHits::GetTeam() returns the id of a trap as its team, and 0 to 3 are other teams.
  static inline std::atomic<int> Id = 10;
};
