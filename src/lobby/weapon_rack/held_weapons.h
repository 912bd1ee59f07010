// The weapons that the hero carries, and those that the lobby server grants him, for instance as a gift. A granted
// weapon doesn't come into the bag: the hero gets it as if he had picked it up.
#pragma once

#include <vector>

#include "core/framework/module.h"

struct TMsgChangeNotify;

class HeldWeapons_Module : public Module<HeldWeapons_Module> {
 public:
  struct Grant {
    int weapon;  // the item's id
    int number;  // each grant has its own, because the player may get the same weapon twice
  };
  struct ModuleData {
    std::vector<int> held;             // the hero's weapons, slot by slot, as the logic core has last sent them
    std::vector<Grant> pendingGrants;  // granted, but not yet in a hero's hands
  };

  bool Holds(int item);
  void OnGranted(int weapon);
  void GivePendingGrants();  // to the hero of a town, after he has got his own weapons

 private:
  void OnCreate() override;
  void ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& notification);
  void Give(Grant grant);
};
