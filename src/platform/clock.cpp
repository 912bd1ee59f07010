#include "platform/clock.h"

#include <chrono>
#include <ctime>

namespace {

constexpr int64_t ticksPerSecond = 10'000'000;
constexpr int64_t daysTo1970 = 719'162;  // from January 1 of year 1
constexpr int64_t ticksTo1970 = daysTo1970 * 86'400 * ticksPerSecond;

const Clock systemClock;
std::atomic<const Clock*> currentClock = &systemClock;

}  // namespace

// Not std::chrono::steady_clock, which stands still while a phone sleeps: the player's plants go on growing then.
int64_t Clock::MonotonicNs() const {
  std::timespec now{};
  clock_gettime(CLOCK_BOOTTIME, &now);
  return int64_t(now.tv_sec) * 1'000'000'000 + now.tv_nsec;
}

int64_t Clock::UtcTicks() const {
  const auto since1970 = std::chrono::system_clock::now().time_since_epoch();
  return ticksTo1970 + std::chrono::duration_cast<std::chrono::nanoseconds>(since1970).count() / 100;
}

int64_t Clock::UtcOffsetTicks(int64_t utcTicks) const {
  const std::time_t secondsSince1970 = std::time_t((utcTicks - ticksTo1970) / ticksPerSecond);
  std::tm local{};
  return localtime_r(&secondsSince1970, &local) ? local.tm_gmtoff * ticksPerSecond : 0;
}

const Clock& Clock::Get() { return *currentClock; }
void Clock::Set(const Clock* clock) { currentClock = clock ? clock : &systemClock; }
