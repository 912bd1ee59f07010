// The people of the town, whom a player's task may put into a battle.
#pragma once

#include "battle/entity/entity.h"

class NPCEntity : public Entity {
 public:
  NPCEntity() { StandsStill = true; }
  int64_t OwnerPlayerID = -1;  // whose task it is, -1 for nobody's
  bool IsFromCage = false;
};
