// Raises the class of heroes for items of the bag. The classes are only kept here, not by the server, and start at 0
// again with each new figure of the player's hero, for example in the next run. Nothing here opens the window for it.
#pragma once

#include <map>

#include "core/framework/module.h"
#include "lobby/bag/backpack_module.h"

class BaseEntityView;
struct TCharacter_Char;
struct UpgradeData;

struct StrengthenData : Object {
  int lv = 0;                             // the class
  bool isLock = true;                     // despite its name, true: the class can be raised
  int AwkaeSkill = 0, AwkaeSkillTwo = 0;  // skills that have awoken; 0: none
};

class IntensifyPower_Module : public Module<IntensifyPower_Module> {
 public:
  struct ModuleData {
    Weak<BaseEntityView> heroView;              // the figure of the player's hero to which `heroes` belongs
    std::map<int, Ref<StrengthenData>> heroes;  // by hero
    Ref<BagLedger::Change> payment;             // the payment that the server hasn't confirmed yet; null: none
    int raisedHero = 0;                         // the hero whose class it raises
  };
  StrengthenData& GetStrengthenData(int hero);
  bool CanRaise(const TCharacter_Char& hero);
  const UpgradeData* Next(int hero);  // the step to the next class; null: none
  bool IsHighest(int hero);

  // Asked: the server has the request. Impossible: nothing happens. The player only sees a hint for the other three.
  enum class RaiseResult { Requested, Locked, TooHigh, CannotPay, Impossible };
  RaiseResult RequestRaise(int hero);  // asks the server to take the price of the next class
  // Raises the class if the server has taken the price since the last call. Call it before the classes are shown.
  bool RaiseIfPaid();
};
