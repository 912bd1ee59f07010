// An account's weapons in the town: those that the hero carries, and those on the rack.
#pragma once

#include <array>

#include "app/lobby/lobby_server.h"

struct TownWeapons {          // of one account
  std::vector<int> carried;   // without empty slots
  std::array<int, 6> rack{};  // by place, 1 to 5; 0: the place is empty
  int FreeRackPlace() const;  // for a new weapon of the smithy; 0: none
  int Take(int weapon);       // into the hero's hands. Returns the weapon that he gives up for it; 0: none
};
