// What a hero brings home from a run: the items of which he has more than at the start, and the loot for the warehouse.
#include <algorithm>

#include "battle/world/battle_data.h"

std::vector<PropData> CBattleData::GainedItems() const {
  std::vector<PropData> gained;
  for (const PropData& item : bag) {
    const auto atStart = std::ranges::find_if(bagAtStart, [&](const PropData& other) {
      // An item with a unique id may have moved to another slot. Others are compared slot by slot.
      const bool mayHaveMoved = item.UID != 0;
      return other.IiD == item.IiD && other.UID == item.UID && (mayHaveMoved || other.Locaposint == item.Locaposint);
    });
    const int gain = item.Numebr - (atStart != bagAtStart.end() ? atStart->Numebr : 0);
    if (gain < 1 || item.IiD < 1) continue;
    const auto sameItem = std::ranges::find(gained, item.IiD, &PropData::IiD);
    if (sameItem != gained.end()) {
      sameItem->Numebr += gain;
    } else {
      gained.push_back({.Numebr = gain,
                        .Locaposint = item.Locaposint,
                        .IiD = item.IiD,
                        .Wear = item.Wear,
                        .Enable = false,
                        .UID = item.UID});
    }
  }
  gained.insert(gained.end(), warehouseLoot.begin(), warehouseLoot.end());
  return gained;
}
