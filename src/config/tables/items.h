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

LOOKUP(CDT_Box_SilverBox, TBox_SilverBox, "TBox_SilverBox GetItemByID Error ")
LOOKUP(CDT_Box_SilverNormalBox, TBox_SilverNormalBox, "CDT_Box_SilverNormalBox GetItemByID Error ")
LOOKUP(CDT_Box_Bag, TBox_Bag, "CDT_Box_Bag GetItemByID Error ")
LOOKUP(CDT_BoxItem, TBoxItem, "CDT_BoxItem GetItemByID Error ")
LOOKUP(CDT_Drop_Drop, TDrop_Drop, "CDT_Drop_Drop GetItemByID Error ")
LOOKUP(CDT_Drop_Gold, TDrop_Gold, "CDT_Drop_Gold GetItemByID Error ")
LOOKUP(CDT_Item, TItem, "CDT_Item GetItemByID Error ")

struct CDT_SaleItem : CDataTableBase {
  Row<TSaleItem> GetDataById(int id) const { return DataTableMgr::Instance().Find<TSaleItem>(id); }
  Sheet<TSaleItem> GetAllData() const { return DataTableMgr::Instance().GetAllSaleItem(); }
};

struct CDT_PktItem : ConfigTable<TPktItem> {  // the key is the packet, which has several rows
  CDT_PktItem() : ConfigTable("CDT_PktItem GetItemByID Error ") {}

  // --- nothing here calls these
  std::vector<Row<TPktItem>> GetAllItemsByID(int id) const;
};

struct CDT_Box_ChapterBox : ConfigTable<TBox_ChapterBox> {
  struct ChapterReward {
    int type, itemID, count;
  };
  CDT_Box_ChapterBox() : ConfigTable("CDT_Box_ChapterBox GetItemByID Error ") {}
  void Reset() override;
  void InitMaxID();
  Row<TBox_ChapterBox> GetNext(int id) const { return GetItemByID(id + 1); }

  // --- nothing here calls these
  int GetOpenCount(int currentlayer, int openedcount);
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
  int mMaxID = 0;  // boxes are numbered from 1 without gaps
};
