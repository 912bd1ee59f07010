/*
 * Collects texts under one lock until Take() empties the list; beyond 1000 waiting entries, new
 * ones are dropped.
 */
#include "lobby/services/requests.h"

#include <mutex>
#include <utility>

static std::mutex lock;
static std::vector<std::string> made;

void Requests::Make(std::string what) {
  const std::lock_guard hold(lock);
  if (made.size() < 1000) made.push_back(std::move(what));
}
std::vector<std::string> Requests::Take() {
  const std::lock_guard hold(lock);
  return std::exchange(made, {});
}
