#pragma once

#include "lobby/requests.h"
#include "platform/text.h"

struct RL_Lobby_AnimalManager {
  static void FeedAnimal(int item, int slot) {  // the one at the hero
    Requests::Make(Format("RL_Lobby_AnimalManager.FeedAnimal {0} {1}", item, slot));
  }
};
