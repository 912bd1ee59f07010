// How far the classes of the heroes have come with whoever is played now. They begin anew with the next one.
#pragma once

#include <map>

#include "core/framework/module.h"
#include "lobby/bag/backpack_module.h"

class BaseEntityView;
struct TCharacter_Char;
struct UpgradeData;

struct StrengthenData : Object {
  int lv = 0;
  bool isLock = true;                     // he may be raised
  int AwkaeSkill = 0, AwkaeSkillTwo = 0;  // that have awoken
};

class IntensifyPower_Module : public Module<IntensifyPower_Module> {
 public:
  struct ModuleData {
    Weak<BaseEntityView> host;
    std::map<int, Ref<StrengthenData>> heroes;
    Ref<BagLedger::Change> price;  // that the server has been asked to take
    int payer = 0;                 // the hero who rises for it
  };
  StrengthenData& Of(int hero);
  bool MayRise(const TCharacter_Char& hero);
  const UpgradeData* Next(int hero);  // that he can reach; or none
  bool IsHighest(int hero);

  enum class Rise { Asked, Locked, TooHigh, TooPoor, Impossible };
  Rise Raise(int hero);  // by one class, for what lies in the bag
  bool RiseIfPaid();  // for whoever shows it: whether a price has been taken, and its hero raised, since the last call
};
