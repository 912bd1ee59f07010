/*
 * Keeps reported failures in a list under a mutex until a test takes them.
 */
#include "support/failures.h"

#include <mutex>
#include <utility>

#include "platform/failure.h"

static std::mutex mutex;
static std::vector<std::string> failures;

void RecordFailures() {
  // Failures collected before a repeated call stay in the list.
  onFailure = [](const char* boundary, const char* text) {
    const std::lock_guard lock(mutex);
    failures.push_back(std::string(boundary) + ": " + text);
  };
}

std::vector<std::string> TakeFailures() {
  const std::lock_guard lock(mutex);
  // Reads and empties under one lock, so none gets lost between.
  return std::exchange(failures, {});
}
