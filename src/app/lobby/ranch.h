// The ranch that the lobby server keeps for an account.
#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/farm.h"

struct Ranch {
  struct Animal {
    int slot, kind;  // a row of the pasture's animals
    int stage = 0;
    bool hasEaten = false;
    int64_t grows = 0;  // to its next stage, in Unix seconds; who is hungry does not
  };
  int level = 1, droppings = 0, fodder = 0, lastSlot = 0;
  std::vector<Animal> animals;
};

Ref<TMsgResQueryPastureInfo> RanchOf(LobbyAccount& account);  // as it is now
