/*
 * Reads the growth steps of heroes from their cells, and keeps weights and the highest level for
 * tables that need them. Growth steps are parsed again on each call and so follow a reload at
 * once; the weights and the highest level change only in Reset().
 */
#include "config/tables/characters.h"

#include <algorithm>

#include "config/cells.h"
#include "core/log/diagnostic.h"
#include "platform/failure.h"

std::map<int, int> CDT_Character_Char::GetAllStrengthen(int roleID) const {
  std::map<int, int> steps;
  const auto row = DataTableMgr::Instance().Find<TCharacter_Char>(roleID);
  if (!row) return steps;
  for (const auto& entry : CellEntries(row->sStrengthen, 2)) {
    const int level = entry[0], strengthenID = entry[1];
    // emplace keeps the first entry of a level: "2;501|2;503" gives 501 and logs an error.
    const bool isNew = steps.emplace(level, strengthenID).second;
    if (!isNew) LogErrorOnce(row->sStrengthen, Format("character {0} has level {1} twice", roleID, level).c_str());
  }
  return steps;
}
int CDT_Character_Char::GetStrengthenID(int nRoleID, int level) const {
  const auto steps = GetAllStrengthen(nRoleID);
  // Only the exact level matches. With steps at 2 and 5, level 3 gives 0, as does an unknown hero.
  const auto found = steps.find(level);
  if (found != steps.end()) return found->second;
  Diagnostic::Error("GetStrengthenID error :{0},level:{1}", nRoleID, level);
  return 0;
}
Row<TCharacter_Baby> CDT_Character_Baby::GetItemByID(std::string_view id) const {
  const auto rows = DataTableMgr::Instance().GetAllCharacter_Baby();
  if (rows.IsMissing()) LogLookupError("CDT_Character_Baby GetItemByID Error ", id);
  // The id is text, while Find() takes an int key, so this searches row by row.
  const auto found = std::ranges::find(rows, id, &TCharacter_Baby::sBabyID);
  return found == rows.end() ? nullptr : found;
}
void CDT_Character_Fighting::Reset() {
  DicFightingWeight.clear();
  for (const auto& row : GetAllItems()) {
    // A weight that can't be parsed counts as 0.
    const float weight = ParseFloat(row.sWeight).value_or(0);
    const bool isNew = DicFightingWeight.emplace(row.sAttribute, weight).second;
    // The weights read before the duplicate stay in the map.
    if (!isNew) throw Failure("the attribute " + std::string(row.sAttribute) + " has two weights");
  }
}
void CDT_Character_Level::Reset() {
  // The number of rows stands for the highest level, which holds if levels run from 1 without
  // gaps. An absent sheet leaves the old value.
  if (!GetAllItems().IsMissing()) maxLevel = int(GetAllItems().size());
}
int CDT_Character_Level::GetExp(int level) const {
  const auto row = GetItemByID(level);
  return row ? row->iExp : 1;
}
