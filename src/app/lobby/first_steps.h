// A new player's way into the town: his name, his first hero, the tutorial, and presents that wait in the town.
#pragma once

#include <array>

#include "app/lobby/lobby_server.h"

struct FirstSteps {           // of one account
  std::array<int, 3> done{};  // by NewbieType: 1 if the player has done this step, otherwise 0
};
void SkipFirstSteps(LobbyAccount& account);  // makes it the account of an experienced player
