// A hero's attributes, and his bonuses for a whole run. Nothing here uses this class.
#include "battle/combat/hero_attribute.h"

#include "config/tables/goods.h"

// Sorts texts of bonuses by who knows them: first the table of bonuses for the run, then the
// attributes, and last the list of cards. Init() creates the attributes and empties the cards,
// while ClearBattle() resets only the bonuses.
void CHeroAttribute::Init(int CharID) {
  attribute = Make<CAttributeBase>(CharID);
  ClearCards();
}

void CHeroAttribute::ClearBattle() {
  InGameGold = InGameExp = Up_Weapon = Up_Hero = Up_Armor = Up_Pet = Up_Ornament = {};
}

void CHeroAttribute::ExcuteHero(std::string_view text) {
  const GoodData good = CDT_Goods_Goods::GetGoodData(text);
  // Before Init(), attribute is null, and only bonuses and cards are accepted.
  if (ExcuteHero(good.goodType, good.value) || (attribute && attribute->Excute(good))) return;
  // Other unknown texts are dropped without a report.
  if (text.find("LevelUp:") != text.npos) levelups.emplace_back(text);
}

bool CHeroAttribute::ExcuteHero(std::string_view key, int64_t value) {
  static const struct {
    std::string_view key;
    std::vector<ValueFPBase CHeroAttribute::*> values;
  } bonuses[] = {
      {"Global_UP_EquipAll%",
       {&CHeroAttribute::Up_Weapon, &CHeroAttribute::Up_Armor, &CHeroAttribute::Up_Ornament, &CHeroAttribute::Up_Pet}},
      {"Global_UP_Weapon%", {&CHeroAttribute::Up_Weapon}},
      {"Global_UP_Armor%", {&CHeroAttribute::Up_Armor}},
      {"Global_UP_Ornament%", {&CHeroAttribute::Up_Ornament}},
      {"Global_UP_Pet%", {&CHeroAttribute::Up_Pet}},
      {"Global_UP_Hero%", {&CHeroAttribute::Up_Hero}},
      {"Global_InGameGold%", {&CHeroAttribute::InGameGold}},
      {"Global_InGameExp%", {&CHeroAttribute::InGameExp}},
      {"Global_HarvestLevel", {}}};  // a known key without an effect
  for (const auto& bonus : bonuses) {
    if (bonus.key != key) continue;
    // "Global_UP_EquipAll%" with 10 adds 10 percent to each of its four values.
    for (const auto changed : bonus.values) (this->*changed).AddValuePercent(value);
    // Also for a key with an empty list, so that the attributes aren't asked about it.
    return true;
  }
  return false;
}
