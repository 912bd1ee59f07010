// The merchant, who sells new offers for his shelves: the first press shows what that costs, the second one pays. As
// long as there are ads for it, he offers one first.
#pragma once

#include "battle/town/people.h"

class NPCEntity2005 : public NPCEntity {
 public:
  void TriggerOprate(Player& player) override;

 protected:
  void OnButton(Player& player, bool gets) override;

 private:
  int operateCount = 2;  // presses that are left
};
