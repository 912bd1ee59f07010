/*
 * Finds rows of the sign-in and fund sheets, and turns award cells into items. Reset() of the two
 * funds parses the awards into maps, which stay as they are until the next Reset(). The other
 * lookups scan the current rows on each call, so they follow a reload at once.
 */
#include "config/tables/activities.h"

#include <algorithm>

#include "config/cells.h"
#include "core/log/diagnostic.h"
#include "proto/bag.h"

// Each entry has three numbers: type, id and count. So 1, 30101 and 5 become five of item 30101
// with type 1.
static std::vector<Ref<TItemInfo>> ParseAwards(std::string_view cell) {
  std::vector<Ref<TItemInfo>> items;
  for (const auto& award : CellEntriesOfSize(cell, 3)) {
    const auto& item = items.emplace_back(Make<TItemInfo>());
    item->iItemType = award[0], item->iItemId = award[1], item->iItemCount = award[2];
  }
  return items;
}
// Null for an index outside the sheet, and so for every index if the sheet is absent, since its
// size is then 0.
template <class T>
static Row<T> RowAt(Sheet<T> rows, int index) {
  return index >= 0 && std::size_t(index) < rows.size() ? &rows[std::size_t(index)] : nullptr;
}

void CDT_GrowFund::Reset() {
  // try_emplace below doesn't replace entries, so without this the awards of the previous load
  // would remain.
  fundAwardsDic.clear(), freeAwardsDic.clear(), Tab_MinLevel.clear();
  for (const auto& row : GetAllItems()) {
    if (row.iLevel != 0) {
      // If several rows have the same level, in whatever tabs, the first one's awards are kept.
      fundAwardsDic.try_emplace(row.iLevel, ParseAwards(row.sAward));
    } else {
      freeAwardsDic.try_emplace(row.iTab, ParseAwards(row.sAward));
    }
    // Inserts the level if the tab is new, and otherwise yields the stored one. Levels 0, 10 and 5
    // of a tab leave 0, then 10, then 10.
    int& highestLevel = Tab_MinLevel.try_emplace(row.iTab, row.iLevel).first->second;  // despite its name
    highestLevel = std::max(highestLevel, row.iLevel);
  }
}
Row<TActivity_GrowFund> CDT_GrowFund::GetItemByLevel(int level) const {
  for (const auto& row : GetAllItems()) {
    if (row.iLevel == level) return &row;
  }
  return nullptr;
}
std::vector<Row<TActivity_GrowFund>> CDT_GrowFund::GetAllItemsByTab(int tab) const {
  std::vector<Row<TActivity_GrowFund>> rows;
  for (const auto& row : GetAllItems()) {
    if (row.iTab == tab) rows.push_back(&row);
  }
  return rows;
}
Row<TActivity_GrowFund> CDT_GrowFund::GetItemByIndex(int index) const { return RowAt(GetAllItems(), index); }
// The index counts only the rows of this tab, in the order of the sheet.
Row<TActivity_GrowFund> CDT_GrowFund::GetItemByIndex(int tab, int index) const {
  const auto rows = GetAllItemsByTab(tab);
  return index >= 0 && std::size_t(index) < rows.size() ? rows[std::size_t(index)] : nullptr;
}
int CDT_GrowFund::GetTabByLevel(int level) const {
  // Stays 1 if no paid row is reached. The last match in sheet order wins, not the highest level:
  // with level 10 in tab 1 and level 30 in tab 2, level 25 gives 1 and level 30 gives 2.
  int tab = 1;
  for (const auto& row : GetAllItems()) {
    if (row.iLevel > 0 && row.iLevel <= level) tab = row.iTab;
  }
  return tab;
}
std::vector<int> CDT_GrowFund::GetAllAawrdList(int level) const {
  std::vector<int> levels;
  for (const auto& row : GetAllItems()) {
    // Free rows count as well, so from level 0 on the list has a 0 for each of them.
    if (row.iLevel <= level) levels.push_back(row.iLevel);
  }
  return levels;
}

void CDT_DailyFund::Reset() {
  fundAwardsDic.clear();
  for (const auto& row : GetAllItems()) fundAwardsDic.try_emplace(row.iDay, ParseAwards(row.sAward));
}
Row<TActivity_DailyFund> CDT_DailyFund::GetItemByDay(int day) const {
  for (const auto& row : GetAllItems()) {
    if (row.iDay == day) return &row;
  }
  return nullptr;
}
Row<TActivity_DailyFund> CDT_DailyFund::GetItemByIndex(int index) const { return RowAt(GetAllItems(), index); }
std::vector<int> CDT_DailyFund::GetAllAawrdList(int day) const {
  std::vector<int> days;
  for (const auto& row : GetAllItems()) {
    if (row.iDay <= day) days.push_back(row.iDay);
  }
  return days;
}

CDT_Activity_SignSevenDay& CDT_Activity_SignSevenDay::Instance() {
  static CDT_Activity_SignSevenDay instance;
  return instance;
}
// The day is the key of the sheet. The result is null for an unknown day, after the error is
// logged, so test it before using ->.
Row<TActivity_Sign> CDT_Activity_SignSevenDay::GetSignDataByDay(int day) const {
  const auto row = DataTableMgr::Instance().Find<TActivity_Sign>(day);
  if (!row) Diagnostic::Error("[七天签到]配置不存在 day:{0}", day);
  return row;
}
