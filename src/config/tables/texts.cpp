/*
 * Groups the dialog rows by room. The lists hold pointers to rows, so Reset() has to follow each
 * load.
 */
#include "config/tables/texts.h"

void CDT_BossDialog::Reset() {
  mPoolDic.clear();
  for (const auto& row : GetAllItems()) mPoolDic[row.iRoomID].push_back(&row);
}
const std::vector<Row<TBossDialog>>* CDT_BossDialog::GetDialogListByRoomID(int roomID) const {
  const auto found = mPoolDic.find(roomID);
  return found == mPoolDic.end() ? nullptr : &found->second;
}
