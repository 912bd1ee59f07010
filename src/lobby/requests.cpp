/*
 * Collects up to 1000 texts; further ones are dropped until Take() empties the list.
 */
#include "lobby/requests.h"

#include <utility>

static std::vector<std::string> made;

void Requests::Make(std::string what) {
  if (made.size() < 1000) made.push_back(std::move(what));
}
std::vector<std::string> Requests::Take() { return std::exchange(made, {}); }
