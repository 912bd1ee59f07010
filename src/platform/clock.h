// The game's source of time. The headless game and tests replace the machine's clock by a ManualClock. Only sockets and
// downloads (platform/net) always wait in real time.
#pragma once

#include <atomic>
#include <cstdint>

// A tick is 100 ns.
class Clock {
 public:
  virtual ~Clock() = default;
  // ns since an arbitrary moment. It is never set back, and goes on while the device sleeps.
  virtual int64_t MonotonicNs() const;
  virtual int64_t UtcTicks() const;                        // since year 1. For dates only: the player can change it
  virtual int64_t UtcOffsetTicks(int64_t utcTicks) const;  // ticks to add to that UTC time to get the local time

  static const Clock& Get();
  static void Set(const Clock* clock);  // null: the machine's own clock. Doesn't own it
};

// Stands still until AdvanceNs() is called. Its time zone is UTC.
class ManualClock : public Clock {
 public:
  explicit ManualClock(int64_t utcStart) : wallStart(utcStart) {}  // ticks
  void AdvanceNs(int64_t nanoseconds) { elapsed += nanoseconds; }
  int64_t MonotonicNs() const override { return elapsed; }
  int64_t UtcTicks() const override { return wallStart + elapsed / 100; }
  int64_t UtcOffsetTicks(int64_t) const override { return 0; }

  // --- nothing here calls these

  void SetWallClock(int64_t utcTicks) { wallStart = utcTicks - elapsed / 100; }  // tests do, as a player might

 private:
  std::atomic<int64_t> elapsed = 0;  // ns
  std::atomic<int64_t> wallStart;    // UtcTicks() when `elapsed` was 0
};
