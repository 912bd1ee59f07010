#include "config/tables/events.h"

#include <algorithm>

#include "battle/combat/cells.h"
#include "battle/world/random_mgr.h"
#include "core/log/diagnostic.h"

// A fresh number for each row until the sum of the weights passes it.
template <class T>
static Row<T> DrawByRate(const std::vector<Row<T>>& rows) {
  int sum = 0;
  for (const Row<T>& row : rows) {
    const int roll = RandomMgr::Get().Range(0, 100);
    sum += row->iRate;
    if (roll < sum) return row;
  }
  return nullptr;
}

void CDT_Event_Custom_Angel::Reset() {
  MaxTypeID = 0;
  for (const auto& row : GetAllItems()) MaxTypeID = std::max(MaxTypeID, row.iPoolID);
}
const std::vector<Row<TEvent_Custom_Angel>>& CDT_Event_Custom_Angel::RandOneBeanFromPool(int boothNum, int teamNum) {
  RandomMgr& random = RandomMgr::Get();
  _RandomList.clear();
  const auto taken = [&](int pool) {
    return std::ranges::any_of(_RandomList, [&](const auto& row) { return row->iPoolID == pool; });
  };
  const auto drawFrom = [&](int pool) -> Row<TEvent_Custom_Angel> {
    int sum = 0;
    for (const auto& row : GetAllItems()) {
      if (row.iPoolID != pool) continue;
      for (const std::string& text : CDTMgr::SpliteStrToString(row.sRate, '|')) {
        const auto entry = CellNumbers(text, ';');
        if (entry.size() < 2 || entry[0] != teamNum) continue;
        sum += entry[1];
        if (random.Range(0, 10000) < sum) return &row;
      }
    }
    return nullptr;
  };
  for (int booth = 0; booth < boothNum; ++booth) {
    int pool = random.Range(1, MaxTypeID + 1);
    while (int(_RandomList.size()) < MaxTypeID && taken(pool)) pool = random.Range(1, MaxTypeID + 1);
    if (const auto row = drawFrom(pool)) _RandomList.push_back(row);
  }
  return _RandomList;
}

void FilterWeightData(const std::vector<WeightDataWithHeroID>& poolList, std::vector<WeightData>& tmpRandList,
                      int heroID) {
  std::ranges::copy_if(poolList, std::back_inserter(tmpRandList),
                       [&](const WeightDataWithHeroID& entry) { return entry.HeroID == heroID; });
}

void CDT_Event_Custom_Demon::Reset() {
  mPoolDic.clear();
  for (const auto& row : GetAllItems()) mPoolDic[row.iPoolID].push_back({{row.iEventID, row.iRate}, row.iHeroID});
}
Row<TEvent_Custom_Task> CDT_Event_Custom_Task::RandomItem() const {
  const auto row = DrawByRate(All([](const auto&) { return true; }));
  if (!row) Diagnostic::Error("CDT_Event_Custom_Task RandomItem Error");
  return row;
}
Row<TEvent_Custom_Turn> CDT_Event_Custom_Turn::FindItemByMapEntityID(int mapEntityID) const {
  const auto row = DrawByRate(All([&](const auto& row) { return row.iMapEntityID == mapEntityID; }));
  if (!row) Diagnostic::Error("CDT_Event_Custom_Turn FindItemByMapEntityID Error {0}", mapEntityID);
  return row;
}
Row<TEvent_Custom> CDT_Event_Custom::GetItemByID(int npcID, int lv) const {
  if (GetAllItems().Absent()) LogMissingSheet(error, npcID);
  return First([&](const auto& row) { return row.iNpcId == npcID && row.iNpcLev == lv; });
}
Row<TNpc2002Reward> CDT_Npc2002Reward::GetItemByID(int npcLv, int weaponID) const {
  if (GetAllItems().Absent()) LogMissingSheet(error, npcLv);
  return First([&](const auto& row) { return row.iNpcLev == npcLv && row.iWeaponId == weaponID; });
}
Row<TEvent_Body> CDT_Event_Body::GetCfgByLevelAndHeroID(int level, int heroID, int chapID) const {
  int chapter = 0;  // the nearest one that has rows
  for (const auto& row : GetAllItems()) {
    if (row.iChapter <= chapID) chapter = std::max(chapter, row.iChapter);
  }
  Row<TEvent_Body> best;
  for (const auto& row : GetAllItems()) {
    if (chapter < 1 || row.iChapter != chapter || (row.iHeroID != heroID && row.iHeroID != 0)) continue;
    if (row.iLevel == level) return &row;
    if (!best || row.iLevel > best->iLevel) best = &row;
  }
  return best;
}
