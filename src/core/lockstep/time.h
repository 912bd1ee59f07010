// The time that paces the battle: seconds since its start. It runs evenly, whatever the user does to the device's
// clock. The rules of the battle never read it; they count frames.
#pragma once

#include "platform/clock.h"
#include "platform/date_time.h"

struct LTime {
  static void DoStart(int64_t fileTime = 0) {  // 0: now; else a moment in 100 ns since 1601, UTC
    start = Clock::Get().Monotonic();
    if (fileTime != 0) start -= 100 * (DateTime::UtcNow().ticks - DateTime::FromFileTime(fileTime).ticks);
  }
  static int64_t realtimeSinceStartupMS() { return (Clock::Get().Monotonic() - start) / 1'000'000; }
  static double realtimeSinceStartup() { return (Clock::Get().Monotonic() - start) / 1e9; }

  // Once in each pass of the logic core. What follows stands still in between.
  static void DoUpdate() {
    const int64_t now = Clock::Get().Monotonic();
    const int64_t passed = frameCount++ > 0 ? now - last : 0;
    deltaTime = passed / 1e9;
    deltaTimeMS = passed / 1'000'000;
    timeSinceLevelLoad = (now - start) / 1e9;
    last = now;
  }
  static inline int frameCount = 0;
  static inline double deltaTime = 0, timeSinceLevelLoad = 0;
  static inline int64_t deltaTimeMS = 0;

 private:
  static inline int64_t start = 0, last = 0;  // ns
};
