// The one source of time. The host may put a clock of its own in its place, which then moves only when the host says
// so.
#pragma once

#include <cstdint>

class Clock {
 public:
  virtual ~Clock() = default;
  virtual int64_t Monotonic() const;                    // nanoseconds since some moment, the device's sleep included
  virtual int64_t UtcTicks() const;                     // 100 ns since year 1: for dates only
  virtual int64_t LocalOffset(int64_t utcTicks) const;  // what the local time is ahead of UTC, in ticks

  static const Clock& Get();
  static void Set(const Clock* clock);  // none: the machine's own again
};

// Moves by hand. Its wall clock follows.
class ManualClock : public Clock {
 public:
  explicit ManualClock(int64_t utcStart);
  ~ManualClock() override;
  void Advance(int64_t nanoseconds);
  void SetWallClock(int64_t utcTicks);  // as a user may
  int64_t Monotonic() const override;
  int64_t UtcTicks() const override;
  int64_t LocalOffset(int64_t) const override { return 0; }

 private:
  struct State;
  State* const state;
};
