#include "lobby/services/service_log.h"

#include <mutex>
#include <utility>

static std::mutex lock;
static std::vector<std::string> calls;

void ServiceLog::Add(std::string what) {
  const std::lock_guard hold(lock);
  // The log stops growing if nothing takes the calls.
  if (calls.size() < 1000) calls.push_back(std::move(what));
}
std::vector<std::string> ServiceLog::Take() {
  const std::lock_guard hold(lock);
  return std::exchange(calls, {});
}
