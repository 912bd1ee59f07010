// Attributes with bonuses that hold for a whole run, and with the cards of a hero's levels. Nothing here makes one:
// what a hero brings into a run stands in entity/hero_strength.cpp.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/combat/attributes.h"

struct CHeroAttribute {
  Ref<CAttributeBase> attribute;  // none before Init
  std::vector<std::string> levelups;
  ValueFPBase InGameGold, InGameExp, Up_Weapon, Up_Hero, Up_Armor, Up_Pet, Up_Ornament;

  void Init(int CharID);
  void ClearBattle();
  void ClearCards() { levelups.clear(); }
  void ExcuteHero(std::string_view text);                // "Global_InGameGold% + 10", an attribute's change, or a card
  bool ExcuteHero(std::string_view key, int64_t value);  // false: it is no bonus of the run
};
