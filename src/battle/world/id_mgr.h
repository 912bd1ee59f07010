// Run-time ids of entities, weapons and bodies: unique in this process, and never used again.
#pragma once

#include <atomic>

#include "battle/world/life_cycle.h"

class IDMgr : public IMgr {
 public:
  static int GenID() { return Id++; }

 private:
  static inline std::atomic<int> Id = 10;  // the numbers below name teams
};
