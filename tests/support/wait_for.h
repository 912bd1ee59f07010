// Waits until something has happened in another thread, another process or the network:
//   EXPECT_TRUE(WaitFor([&] { return request->IsDone(); }));
// Returns false after 3 minutes. That is long enough for a busy machine, so it only happens if something hangs.
#pragma once

#include <chrono>
#include <thread>

inline void SleepBriefly() { std::this_thread::sleep_for(std::chrono::milliseconds(1)); }

// meanwhile: called again and again until the condition is true.
template <class Condition, class Step = void()>
bool WaitFor(const Condition& condition, const Step& meanwhile = SleepBriefly) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(3);
  while (!condition()) {
    if (std::chrono::steady_clock::now() > end) return false;
    meanwhile();
  }
  return true;
}
