// The time since the start of the battle, which decides when the next logic frame is due. It doesn't jump when somebody
// sets the device's clock. The rules of the battle never read it; they count frames.
#pragma once

#include "platform/clock.h"
#include "platform/date_time.h"

struct LTime {
  static void DoStart(int64_t fileTime = 0) {  // when the battle began, in 100 ns since 1601 (UTC); 0: now
    start = Clock::Get().MonotonicNs();
    if (fileTime != 0) start -= 100 * (DateTime::UtcNow().ticks - DateTime::FromFileTime(fileTime).ticks);
  }
  static int64_t realtimeSinceStartupMS() { return (Clock::Get().MonotonicNs() - start) / 1'000'000; }
  static double realtimeSinceStartup() { return (Clock::Get().MonotonicNs() - start) / 1e9; }

  // Called once in each pass of the logic core. The values below only change here.
  static void DoUpdate() {
    const int64_t now = Clock::Get().MonotonicNs();
    const int64_t passed = frameCount++ > 0 ? now - lastUpdate : 0;
    deltaTime = passed / 1e9;
    deltaTimeMS = passed / 1'000'000;
    timeSinceLevelLoad = (now - start) / 1e9;
    lastUpdate = now;
  }
  static inline int frameCount = 0;
  static inline double deltaTime = 0;           // s since the last pass; 0 in the first
  static inline int64_t deltaTimeMS = 0;        // the same in ms
  static inline double timeSinceLevelLoad = 0;  // s since the start

 private:
  static inline int64_t start = 0, lastUpdate = 0;  // ns
};
