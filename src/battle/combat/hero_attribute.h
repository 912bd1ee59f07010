// A hero's attributes, his bonuses for a whole run (gold, experience, upgrades) and the cards of his levels. Nothing
// here uses this class: heroes get their strength in entity/hero_strength.cpp.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/combat/attributes.h"

struct CHeroAttribute {
  Ref<CAttributeBase> attribute;      // null before Init()
  std::vector<std::string> levelups;  // cards, as their texts: "LevelUp:Luck + 1"
  ValueFPBase InGameGold, InGameExp, Up_Weapon, Up_Hero, Up_Armor, Up_Pet, Up_Ornament;

  void Init(int CharID);
  void ClearBattle();
  void ClearCards() { levelups.clear(); }
  void ExcuteHero(std::string_view text);                // "Global_InGameGold% + 10", "Attack + 30", or a card
  bool ExcuteHero(std::string_view key, int64_t value);  // false: not a bonus for the run
};
