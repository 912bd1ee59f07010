/*
 * Prepares the pools of events when their tables load, and finds rows by two columns where one id
 * isn't enough. The searches go through the rows in order, so the first match wins.
 */
#include "config/tables/events.h"

#include <algorithm>
#include <set>

#include "core/log/diagnostic.h"

void CDT_Event_Custom_Angel::Reset() {
  // The set drops repeated pool ids and sorts them.
  std::set<int> ids;
  for (const auto& row : GetAllItems()) {
    if (row.iPoolID > 0) ids.insert(row.iPoolID);
  }
  pools.assign(ids.begin(), ids.end());
}
void FilterWeightData(const std::vector<WeightDataWithHeroID>& poolList, std::vector<WeightData>& tmpRandList,
                      int heroID) {
  // Appends to what tmpRandList already holds; the copy keeps EventID and Weight and drops HeroID.
  std::ranges::copy_if(poolList, std::back_inserter(tmpRandList),
                       [&](const WeightDataWithHeroID& entry) { return entry.HeroID == heroID; });
}

void CDT_Event_Custom_Demon::Reset() {
  mPoolDic.clear();
  for (const auto& row : GetAllItems()) mPoolDic[row.iPoolID].push_back({{row.iEventID, row.iRate}, row.iHeroID});
}
Row<TEvent_Custom> CDT_Event_Custom::GetItemByID(int npcID, int lv) const {
  if (GetAllItems().IsMissing()) LogLookupError(error, npcID);
  return First([&](const auto& row) { return row.iNpcId == npcID && row.iNpcLev == lv; });
}
Row<TNpc2002Reward> CDT_Npc2002Reward::GetItemByID(int npcLv, int weaponID) const {
  if (GetAllItems().IsMissing()) LogLookupError(error, npcLv);
  return First([&](const auto& row) { return row.iNpcLev == npcLv && row.iWeaponId == weaponID; });
}
// Returns the row of this level, or else the one with the highest level. Rows with iHeroID 0 are for all heroes.
Row<TEvent_Body> CDT_Event_Body::GetCfgByLevelAndHeroID(int level, int heroID, int chapID) const {
  int chapter = 0;  // the last one up to chapID that has rows
  for (const auto& row : GetAllItems()) {
    // With rows for chapters 1, 3 and 5, chapID 4 gives 3. Rows of all heroes count here, so a
    // chapter that has none for this hero gives null.
    if (row.iChapter <= chapID) chapter = std::max(chapter, row.iChapter);
  }
  Row<TEvent_Body> best;
  for (const auto& row : GetAllItems()) {
    if (chapter < 1 || row.iChapter != chapter || (row.iHeroID != heroID && row.iHeroID != 0)) continue;
    if (row.iLevel == level) return &row;
    // Of rows with the same level the first stays, whether it is for this hero or for all.
    if (!best || row.iLevel > best->iLevel) best = &row;
  }
  return best;
}
