// The time that paces the battle: seconds since its start. It runs evenly, whatever the user does to the device's
// clock. The rules of the battle never read it; they count frames.
#pragma once

#include "platform/clock.h"

struct LTime {
  static void DoStart() { start = Clock::Get().Monotonic(); }
  static int64_t realtimeSinceStartupMS() { return (Clock::Get().Monotonic() - start) / 1'000'000; }

 private:
  static inline int64_t start = 0;  // ns
};
