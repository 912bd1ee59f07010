// The time that paces the battle: seconds since its start. It runs evenly, whatever the user does to the device's
// clock. The rules of the battle never read it; they count frames.
#pragma once

#include "platform/clock.h"

struct LTime {
  static void DoStart() { start = Clock::Get().Monotonic(); }
  static int64_t realtimeSinceStartupMS() { return (Clock::Get().Monotonic() - start) / 1'000'000; }
  static double realtimeSinceStartup() { return (Clock::Get().Monotonic() - start) / 1e9; }

  // Once in each pass of the logic core. What follows stands still in between.
  static void DoUpdate() {
    const int64_t now = Clock::Get().Monotonic();
    deltaTime = frameCount++ > 0 ? (now - last) / 1e9 : 0;
    timeSinceLevelLoad = (now - start) / 1e9;
    last = now;
  }
  static inline int frameCount = 0;
  static inline double deltaTime = 0, timeSinceLevelLoad = 0;

 private:
  static inline int64_t start = 0, last = 0;  // ns
};
