/*
 * Lists the items of a packet, and works out which chapter boxes a player may open. The box
 * functions rely on mMaxID, the number of boxes in an unbroken row from id 1.
 */
#include "config/tables/items.h"

#include <utility>

#include "config/cells.h"

std::vector<Row<TPktItem>> CDT_PktItem::GetAllItemsByID(int id) const {
  if (GetAllItems().IsMissing()) LogLookupError(error, id);
  return All([&](const auto& row) { return row.iPktId == id; });
}

void CDT_Box_ChapterBox::Reset() {
  // Counts again only if the boxes had been counted before; otherwise the first GetOpenCount()
  // does it.
  if (std::exchange(mMaxID, 0) > 0) InitMaxID();
}
void CDT_Box_ChapterBox::InitMaxID() {
  if (mMaxID > 0) return;
  while (GetItemByID(mMaxID + 1)) ++mMaxID;
}
// How many more boxes the player may open. A box can be opened from the layer `iChapter` on.
int CDT_Box_ChapterBox::GetOpenCount(int currentlayer, int openedcount) {
  InitMaxID();
  // The test for 0 must come first, since without boxes there is no row 1 to read.
  if (mMaxID == 0 || currentlayer < GetItemByID(1)->iChapter) return 0;
  if (currentlayer >= GetItemByID(mMaxID)->iChapter) return mMaxID - openedcount;
  for (int k = 1; k < mMaxID; ++k) {
    // Needs iChapter to ascend with the id. With boxes at 5, 10 and 20, layer 12 lies between the
    // second and the third, so one opened box leaves 2 - 1 = 1.
    if (GetItemByID(k)->iChapter <= currentlayer && currentlayer < GetItemByID(k + 1)->iChapter) return k - openedcount;
  }
  return 0;
}
std::vector<CDT_Box_ChapterBox::ChapterReward> CDT_Box_ChapterBox::GetRewards(int id) const {
  std::vector<ChapterReward> rewards;
  const auto row = GetItemByID(id);
  if (!row) return rewards;
  for (const auto& [kind, id, count] : CellItems(row->sReward)) rewards.push_back({kind, id, count});
  return rewards;
}
std::vector<Row<TBox_ChapterBox>> CDT_Box_ChapterBox::GetCurrentList() const {
  std::vector<Row<TBox_ChapterBox>> boxes;
  // Goes by mMaxID without counting, so InitMaxID() or GetOpenCount() has to run first.
  for (int id = 0; id <= mMaxID; ++id) {
    if (const auto row = GetItemByID(id)) boxes.push_back(row);
  }
  return boxes;
}
