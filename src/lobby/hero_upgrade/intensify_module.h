// How far the classes of the heroes have come with whoever is played now. They begin anew with the next one.
#pragma once

#include <map>

#include "core/framework/module.h"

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
  };
  StrengthenData& Of(int hero);
  bool MayRise(const TCharacter_Char& hero);
  const UpgradeData* Next(int hero);  // that he can reach; or none
  bool IsHighest(int hero);

  enum class Rise { Done, Locked, TooHigh, TooPoor, Impossible };
  Rise Raise(int hero);  // by one class, for what lies in the bag
};
