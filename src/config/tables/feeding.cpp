/*
 * Turns the food cells of tameable animals into lists, stored by creature in two static maps.
 * ReadCreatures() goes through the soldier table, GetMonsterParams() parses each cell, and the
 * lookups search the resulting list.
 */
#include "config/tables/feeding.h"

#include <algorithm>

#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/characters.h"

const Neutral_FeedParam* Neutral_FeedParams::GetParambyFeedID(int feedID) const {
  const auto found = std::ranges::find(parameters, feedID, &Neutral_FeedParam::feedID);
  return found == parameters.end() ? nullptr : &*found;
}

int Neutral_FeedParams::GetCatchPRbyFeedID(int feedID) const {
  const auto* const param = GetParambyFeedID(feedID);
  return param ? param->catchPR : 0;
}

Neutral_FeedParams CreatureFeeding::GetMonsterParams(std::string_view cell) {
  Neutral_FeedParams params;
  for (const auto& numbers : CellEntries(cell, 4)) {
    if (numbers.size() > 4) continue;  // without an error in the log, unlike the limit of CellEntries()
    // The cell has the type before the item: "2;30101;1;50" becomes feedType 2, feedID 30101,
    // feedCount 1 and catchPR 50.
    params.parameters.push_back(
        {.feedID = numbers[1], .feedType = numbers[0], .feedCount = numbers[2], .catchPR = numbers[3]});
  }
  return params;
}

void CreatureFeeding::ReadCreatures() {
  // Cleared first, so that an animal whose row is gone keeps no old entry.
  CatchCondis.clear();
  FeedDropList.clear();
  for (const int creature : {210001, 210002, 210003}) {  // the animals that food can tame
    const auto row = CDTMgr::Instance().DT_Soldier_Soldier.GetItemByID(creature);
    if (!row) continue;
    const auto add = [&](Creatures& creatures, std::string_view cell) {
      Neutral_FeedParams params = GetMonsterParams(cell);
      // A creature with an entry therefore has at least one food.
      if (!params.parameters.empty()) creatures[creature] = std::move(params);
    };
    add(CatchCondis, row->sCatchCond);
    add(FeedDropList, row->sFeedDropList);
  }
}
