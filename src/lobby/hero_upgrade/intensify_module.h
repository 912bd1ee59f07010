// Raises the class of heroes for items of the bag. Only the client keeps these classes. They start at 0 again when the
// player's hero gets a new figure, for example in the next run. Nothing here opens the window for it.
#pragma once

#include <map>

#include "core/framework/module.h"
#include "lobby/bag/backpack_module.h"

class BaseEntityView;
struct TCharacter_Char;
struct UpgradeData;

struct StrengthenData : Object {
  int lv = 0;                             // the hero's class; 0: not raised yet
  bool isLock = true;                     // despite its name, true: the class can be raised
  int AwkaeSkill = 0, AwkaeSkillTwo = 0;  // skills that have awoken; 0: none
};

class IntensifyPower_Module : public Module<IntensifyPower_Module> {
 public:
  struct ModuleData {
    Weak<BaseEntityView> heroView;              // the figure of the player's hero to which `heroes` belongs
    std::map<int, Ref<StrengthenData>> heroes;  // by hero id
    Ref<BackPack_Module::Change> payment;       // the payment that the server hasn't confirmed yet; null: none
    int paidHero = 0;                           // the hero whose class rises with this payment
  };
  StrengthenData& GetStrengthenData(int hero);
  bool CanRaise(const TCharacter_Char& hero);
  const UpgradeData* GetNextStep(int hero);  // what the next class brings and costs; null: there is none
  bool HasHighestClass(int hero);

  // Requested: the server is asked to take the price. Impossible: nothing happens, and the player sees nothing. With
  // the other three, the window shows a hint.
  enum class RaiseResult { Requested, Locked, TooHigh, CannotPay, Impossible };
  RaiseResult RequestRaise(int hero);
  // Raises the class if the server has taken the price since the last call. Call it before the classes are shown.
  bool RaiseIfPaid();
};
