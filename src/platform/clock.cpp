#include "platform/clock.h"

#include <chrono>
#include <ctime>

namespace {

constexpr int64_t ticksPerSecond = 10'000'000;
constexpr int64_t ticksTo1970 = 719'162LL * 86'400 * ticksPerSecond;

const Clock systemClock;
std::atomic<const Clock*> current = &systemClock;

}  // namespace

// std::chrono::steady_clock stops while a phone sleeps. The player's plants go on growing then.
int64_t Clock::MonotonicNs() const {
  std::timespec now{};
  clock_gettime(CLOCK_BOOTTIME, &now);
  return int64_t(now.tv_sec) * 1'000'000'000 + now.tv_nsec;
}

int64_t Clock::UtcTicks() const {
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  return ticksTo1970 + std::chrono::duration_cast<std::chrono::nanoseconds>(now).count() / 100;
}

int64_t Clock::UtcOffsetTicks(int64_t utcTicks) const {
  const std::time_t seconds = std::time_t((utcTicks - ticksTo1970) / ticksPerSecond);
  std::tm local{};
  return localtime_r(&seconds, &local) ? local.tm_gmtoff * ticksPerSecond : 0;
}

const Clock& Clock::Get() { return *current; }
void Clock::Set(const Clock* clock) { current = clock ? clock : &systemClock; }
