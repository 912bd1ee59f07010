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
  virtual int64_t UtcTicks() const;  // since year 1. For dates only: the player can set the device's clock
  virtual int64_t UtcOffsetTicks(int64_t utcTicks) const;  // local time minus UTC, at that UTC time

  static const Clock& Get();
  static void Set(const Clock* clock);  // null: the machine's own clock. The caller keeps the object alive
};

// Stands still until AdvanceNs() is called. Its time zone is UTC.
class ManualClock : public Clock {
 public:
  explicit ManualClock(int64_t utcTicks) : utcAtStart(utcTicks) {}
  void AdvanceNs(int64_t nanoseconds) { elapsed += nanoseconds; }
  int64_t MonotonicNs() const override { return elapsed; }
  int64_t UtcTicks() const override { return utcAtStart + elapsed / 100; }  // 100 ns are a tick
  int64_t UtcOffsetTicks(int64_t) const override { return 0; }

  // --- nothing here calls these

  // For tests, in which a player sets the clock of his device. MonotonicNs() doesn't change.
  void SetWallClock(int64_t utcTicks) { utcAtStart = utcTicks - elapsed / 100; }

 private:
  std::atomic<int64_t> elapsed = 0;  // ns
  std::atomic<int64_t> utcAtStart;   // ticks, when `elapsed` was 0
};
