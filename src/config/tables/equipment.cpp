/*
 * Sorts the ids of equipment into lists when the table loads, so that a quality can be looked up
 * without a search, and finds prefixes by attribute name with a linear search.
 */
#include "config/tables/equipment.h"

#include <algorithm>

void CDT_Equip::Reset() {
  mEquipExps.clear(), mQualities.clear();
  for (const auto& row : GetAllItems()) {
    if (row.iOverlying != 0) {
      mEquipExps.push_back(row.iID);
    } else {
      mQualities[row.iQuality].push_back(row.iID);
    }
  }
}
const std::vector<int>* CDT_Equip::GetQuality(int quality) const {
  const auto found = mQualities.find(quality);
  // Points into mQualities, so the next Reset() makes it invalid.
  return found == mQualities.end() ? nullptr : &found->second;
}
Row<TEquipPrefix> CDT_EquipPrefix::GetItemByID(std::string_view id) const {
  const auto rows = DataTableMgr::Instance().GetAllEquipPrefix();
  if (rows.IsMissing()) LogLookupError("CDT_EquipPrefix GetItemByID Error ", id);
  const auto found = std::ranges::find(rows, id, &TEquipPrefix::sAttributeName);
  return found == rows.end() ? nullptr : found;
}
