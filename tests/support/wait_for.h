// Waits for what threads, processes and the network do in their own time:
//   EXPECT_TRUE(WaitFor([&] { return post.IsDone(); }));
// However busy the machine is, it takes less than the limit: only what hangs fails.
#pragma once

#include <chrono>
#include <thread>

inline void RestAWhile() { std::this_thread::sleep_for(std::chrono::milliseconds(1)); }

template <class Condition, class Step = void()>
bool WaitFor(const Condition& condition, const Step& meanwhile = RestAWhile) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(3);
  while (!condition()) {
    if (std::chrono::steady_clock::now() > end) return false;
    meanwhile();
  }
  return true;
}
