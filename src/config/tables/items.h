// Items, shops and boxes.
#pragma once

#include <climits>
#include <vector>

#include "config/tables/table.h"

// clang-format off
#include "config/records/begin.inc"
#include "config/records/items.records"
#include "config/records/end.inc"
// clang-format on

LOOKUP(CDT_Box_Bag, TBox_Bag, "CDT_Box_Bag GetItemByID Error ")
LOOKUP(CDT_BoxItem, TBoxItem, "CDT_BoxItem GetItemByID Error ")
LOOKUP(CDT_Item, TItem, "CDT_Item GetItemByID Error ")

// Nothing here uses these tables.
LOOKUP(CDT_Box_SilverBox, TBox_SilverBox, "TBox_SilverBox GetItemByID Error ")
LOOKUP(CDT_Box_SilverNormalBox, TBox_SilverNormalBox, "CDT_Box_SilverNormalBox GetItemByID Error ")
LOOKUP(CDT_Drop_Drop, TDrop_Drop, "CDT_Drop_Drop GetItemByID Error ")
LOOKUP(CDT_Drop_Gold, TDrop_Gold, "CDT_Drop_Gold GetItemByID Error ")

struct CDT_SaleItem : CDataTableBase {  // the offers of the shops
  Row<TSaleItem> GetDataById(int id) const { return DataTableMgr::Instance().Find<TSaleItem>(id); }
  Sheet<TSaleItem> GetAllData() const { return DataTableMgr::Instance().GetAllSaleItem(); }
};

// The items of packets. The key is the packet, so several rows have the same. Nothing here uses it.
struct CDT_PktItem : ConfigTable<TPktItem> {
  CDT_PktItem() : ConfigTable("CDT_PktItem GetItemByID Error ") {}
  std::vector<Row<TPktItem>> GetAllItemsByID(int id) const;
};

// Boxes that a player may open when he has passed a layer (iChapter) of the runs. They are numbered from 1 on, and a
// gap ends the list. Nothing here uses it.
struct CDT_Box_ChapterBox : ConfigTable<TBox_ChapterBox> {
  struct ChapterReward {
    int type, itemID, count;
  };
  CDT_Box_ChapterBox() : ConfigTable("CDT_Box_ChapterBox GetItemByID Error ") {}
  void Reset() override;
  void InitMaxID();  // counts the boxes, unless that was done
  Row<TBox_ChapterBox> GetNext(int id) const { return GetItemByID(id + 1); }
  int GetOpenCount(int currentlayer, int openedcount);  // how many more he may open
  std::vector<ChapterReward> GetRewards(int id) const;
  std::vector<Row<TBox_ChapterBox>> GetCurrentList() const;
  int GetNextLevel(int id) const {
    const auto row = GetItemByID(id);
    return row ? row->iChapter : INT_MAX;
  }
  int GetNextStage(int id) const {
    const auto row = GetNext(id);
    return row ? row->iChapter % 100 : 0;
  }
  int GetNextLayer(int id) const {
    const auto row = GetNext(id);
    return row ? row->iLayer : 0;
  }

 private:
  int mMaxID = 0;  // of the last box; 0: not counted
};
