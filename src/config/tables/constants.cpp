/*
 * Reads single values from rows that hold them as text, and turns the names of attributes into ids
 * and back. Number() and GetValue() find the row by its id and parse its cell anew on each call,
 * keeping no result. The static getters go through the shared table in CDTMgr, so they need no
 * instance of their own.
 */
#include "config/tables/constants.h"

#include "config/cells.h"
#include "platform/failure.h"

std::optional<int> CDT_Global::Number(int id) const {
  const auto row = GetItemByID(id);
  // A missing row becomes an empty list, so one test below covers both it and a cell without
  // numbers.
  const auto numbers = row ? CellNumbers(row->sParam1, '|') : std::vector<int>();
  return numbers.empty() ? std::nullopt : std::optional(numbers[0]);
}

template <>
int CDT_Config_Config::GetValue<int>(int id) const {
  const auto row = GetItemByID(id);
  // Callers can't tell this 0 from a stored 0; only a cell that doesn't parse throws.
  if (!row) return 0;
  if (const auto value = ParseInt(row->sValue)) return *value;
  throw Failure(Format("the constant {0} is no whole number: {1}", id, row->sValue));
}
template <>
float CDT_Config_Config::GetValue<float>(int id) const {
  const auto row = GetItemByID(id);
  if (!row) return 0;
  if (const auto value = ParseFloat(row->sValue)) return *value;
  throw Failure(Format("the constant {0} is no number: {1}", id, row->sValue));
}
// The numbers in these functions are the ids of rows.
int CDT_Config_Config::GetDemonMin() { return CDTMgr::Instance().DT_Config_Config.GetValue<int>(60); }
int CDT_Config_Config::GetDemonPerHit() { return CDTMgr::Instance().DT_Config_Config.GetValue<int>(61); }
float CDT_Config_Config::GetEquipDropMaxRate() { return CDTMgr::Instance().DT_Config_Config.GetValue<float>(130); }
int CDT_Config_Config::GetModeLevelKey() { return CDTMgr::Instance().DT_Config_Config.GetValue<int>(1003); }
int CDT_Config_Config::GetTrapHitBase() { return CDTMgr::Instance().DT_Config_Config.GetValue<int>(2001); }

int CDT_Attibute::GetAttrIDByName(std::string_view name) const {
  // The comparison is exact, so upper and lower case differ.
  const auto row = First([&](const auto& row) { return row.sAttributeValue == name; });
  return row ? row->iID : 0;
}
std::string CDT_Attibute::GetAttrNameByID(int id) const {
  const auto row = DataTableMgr::Instance().Find<TAttribute>(id);
  return row ? std::string(row->sAttributeValue) : "";
}
