// The weapons that the hero carries, and those that the lobby server grants him, for instance as a gift. A granted
// weapon doesn't come into the bag: the hero gets it as if he had picked it up.
#pragma once

#include <vector>

#include "core/framework/module.h"

struct TMsgChangeNotify;

class HeldWeapons_Module : public Module<HeldWeapons_Module> {
 public:
  struct Grant {
    int weapon, number;  // the number tells two of a kind apart
  };
  struct ModuleData {
    std::vector<int> held;             // slot by slot, as the battle last sent them
    std::vector<Grant> pendingGrants;  // that no hero has got yet
  };

  bool Holds(int item);
  void OnGranted(int weapon);
  void GivePendingGrants();  // to the hero of a town, after he has got his own weapons

 private:
  void OnCreate() override;
  void ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& news);
  void Give(Grant grant);
};
