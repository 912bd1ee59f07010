// Functions of the data tables that draw a row by chance. They are here, and not beside the tables, since they need the
// random source of the battle.
#include <algorithm>

#include "battle/objects/weighted_choice.h"
#include "battle/world/random_mgr.h"
#include "config/cells.h"
#include "config/tables/events.h"
#include "config/tables/levels.h"
#include "core/log/diagnostic.h"

template <class T>
static Row<T> DrawByRate(const std::vector<Row<T>>& rows) {  // null: no row has a rate
  const int roll = RandomMgr::Get().Range(0, SumOfWeights(rows, &T::iRate));
  const Row<T>* const row = ChooseByWeight(rows, &T::iRate, roll);
  return row ? *row : nullptr;
}

// Draws things for sale. For each booth, this draws a pool that has no thing in the list yet, if there is one, and then
// a thing of this pool. If the rates of the pool are less than 10,000 in all, there may be none. Then the list gets
// shorter than the number of booths.
const std::vector<Row<TEvent_Custom_Angel>>& CDT_Event_Custom_Angel::RandOneBeanFromPool(int boothNum, int teamNum) {
  RandomMgr& random = RandomMgr::Get();
  _RandomList.clear();
  if (pools.empty()) return _RandomList;
  const auto drawPool = [&] { return pools[std::size_t(random.Range(0, int(pools.size())))]; };
  const auto isUsed = [&](int pool) {
    return std::ranges::any_of(_RandomList, [&](const auto& row) { return row->iPoolID == pool; });
  };
  const auto drawFrom = [&](int pool) -> Row<TEvent_Custom_Angel> {
    const int roll = random.Range(0, 10000);
    int sum = 0;
    for (const auto& row : GetAllItems()) {
      if (row.iPoolID != pool) continue;
      for (const auto& fields : CellEntries(row.sRate, 2)) {  // such as "1;10000|2;5000": players, weight of 10,000
        const int heroes = fields[0], weight = fields[1];
        if (heroes != teamNum) continue;
        sum += weight;
        if (roll < sum) return &row;
      }
    }
    return nullptr;
  };
  for (int booth = 0; booth < boothNum; ++booth) {
    int pool = drawPool();
    while (_RandomList.size() < pools.size() && isUsed(pool)) pool = drawPool();
    if (const auto row = drawFrom(pool)) _RandomList.push_back(row);
  }
  return _RandomList;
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

int CDT_Stage_Monster::GetMonsterIdByPitId(int PitId, int themeID, int heroes) const {
  const int neededHeroes = PitId % 10000 / 1000;  // the thousands digit of the id
  if (heroes < neededHeroes) return 0;
  const auto row = First([&](const auto& row) { return row.iMonsterSetID == PitId && row.iTheme == themeID; });
  const std::string_view monsters = row ? row->sMonsterlist : "";
  if (monsters.empty()) Diagnostic::Error("找不到对应怪物 PitId:{0},themeID:{1}", PitId, themeID);  // "no monster for"
  // Also for an empty list: all devices have to draw the same number of times.
  const int roll = RandomMgr::Get().Range(0, 100);
  int sum = 0;
  for (const auto& fields : CellEntriesOfSize(monsters, 2)) {  // such as "101101;60|101102;40": monster, weight of 100
    const int monster = fields[0], weight = fields[1];
    sum += weight;
    if (sum >= roll) return monster;  // not >: three monsters with 33 % must never leave a boss's lair empty
  }
  return 0;
}
