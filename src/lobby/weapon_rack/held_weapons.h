// The weapons in the hero's hands, and those that the lobby server grants him. They don't lie in the bag: he takes them
// in hand himself.
#pragma once

#include <vector>

#include "core/framework/module.h"

struct TMsgChangeNotify;

class HeldWeapons_Module : public Module<HeldWeapons_Module> {
 public:
  struct Grant {
    int weapon, number;
  };
  struct ModuleData {
    std::vector<int> held;      // slot by slot
    std::vector<Grant> grants;  // for whoever is the hero in the town next
  };

  bool Holds(int item);
  void OnGranted(int weapon);
  void GiveGrants();  // he has his own weapons by now

 private:
  void OnCreate() override;
  void ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& news);
  void Give(Grant grant);
};
