// The weapons of the town: those that an account's hero carries there, and those that wait for him on the rack.
#pragma once

#include <array>

#include "app/lobby/lobby_server.h"

struct TownWeapons {          // of one account
  std::vector<int> bar;       // slot by slot, without the free ones
  std::array<int, 6> rack{};  // from 1 on; 0: nothing lies there
  int FreePlace() const;      // on the rack, for what the smithy makes; 0: none
};
