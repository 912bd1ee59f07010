// The ranch of an account, where animals grow in stages. Each stage begins with a meal.
#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/farm.h"

struct Ranch {
  struct Animal {
    int slot;                   // the animal's number on this ranch
    int kind;                   // a row of TPastureItem
    int stage = 0;              // an EN_ANIMAL_STATUS
    bool hasEaten = false;      // false: it is hungry, and doesn't grow
    int64_t nextStageTime = 0;  // when it reaches the next stage, in Unix seconds
  };
  int level = 1;
  int droppings = 0;  // heaps of dung that lie about
  int fodder = 0;     // in the store that hungry animals eat from
  int lastSlot = 0;   // the number of the newest animal
  std::vector<Animal> animals;
};

Ref<TMsgResQueryPastureInfo> RanchOf(LobbyAccount& account);  // also lets the animals grow until now
