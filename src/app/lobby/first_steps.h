// What a new player does before he stands in the town, and what he finds there.
#pragma once

#include <array>

#include "app/lobby/lobby_server.h"

struct FirstSteps {  // of one account
  std::array<int, 3> done{};
};
void SkipFirstSteps(LobbyAccount& account);  // for players who have played before
