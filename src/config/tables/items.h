// Items, goods that lie about, shops and boxes.
#pragma once

#include <climits>
#include <string>
#include <string_view>
#include <vector>

#include "config/tables/table.h"
#include "platform/text.h"

class Entity;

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
LOOKUP(CDT_Goods_Food_Rows, TGoods_Food, "CDT_Goods_Food GetItemByID Error ")
LOOKUP(CDT_Item, TItem, "CDT_Item GetItemByID Error ")

struct CDT_SaleItem : CDataTableBase {
  Row<TSaleItem> GetDataById(int id) const { return DataTableMgr::Instance().Find<TSaleItem>(id); }
  Sheet<TSaleItem> GetAllData() const { return DataTableMgr::Instance().GetAllSaleItem(); }
};

struct CDT_PktItem : ConfigTable<TPktItem> {  // the key is the packet, which has several rows
  CDT_PktItem() : ConfigTable("CDT_PktItem GetItemByID Error ") {}
  std::vector<Row<TPktItem>> GetAllItemsByID(int id) const;
};

struct CDT_Box_ChapterBox : ConfigTable<TBox_ChapterBox> {
  struct ChapterReward {
    int type, itemID, count;
  };
  CDT_Box_ChapterBox() : ConfigTable("CDT_Box_ChapterBox GetItemByID Error ") {}
  void Reset() override;
  void InitMaxID();
  int GetOpenCount(int currentlayer, int openedcount);
  std::vector<ChapterReward> GetRewards(int id) const;
  std::vector<Row<TBox_ChapterBox>> GetCurrentList() const;
  Row<TBox_ChapterBox> GetNext(int id) const { return GetItemByID(id + 1); }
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

// One change of an attribute, written as "Attack + 10" or "CritRate% - 12.5".
struct GoodData {
  std::string goodType;  // with its percent sign
  int64_t value = 0;     // of a percentage in hundredths of a percent
  bool percent = false;
  std::string GetSymbolString() const { return value < 0 ? "-" : "+"; }
  std::string ToString() const { return Format("GoodData:{0} {1}", goodType, value); }
};

struct GoodShowData {
  std::string goodType, iconname, symbol, value;
  std::string ToString() const { return Format("{0} {1} {2}", goodType, symbol, value); }
};

struct CDT_Goods_Goods : ConfigTable<TGoods_Goods> {
  CDT_Goods_Goods() : ConfigTable("CDT_Goods_Goods GetItemByID Error ") {}
  static int GetSymbol(std::string_view s) { return s == "+" ? 1 : s == "-" ? -1 : 0; }
  static GoodData GetGoodData(std::string_view text);
  static void GetAttribute(Entity& entity, const GoodData& data);
  static void GetAttribute(Entity& entity, std::string_view text) { GetAttribute(entity, GetGoodData(text)); }
  static GoodShowData GetGoodShowData(const GoodData& data);
  static GoodShowData GetGoodShowData(std::string_view text) { return GetGoodShowData(GetGoodData(text)); }
};

struct CDT_Goods_Food : CDT_Goods_Food_Rows {
  static int GetSymbol(std::string_view s) { return CDT_Goods_Goods::GetSymbol(s); }
  static void GetAttribute(Entity& entity, const GoodData& data) { CDT_Goods_Goods::GetAttribute(entity, data); }
  static void GetAttribute(Entity& entity, std::string_view text) { CDT_Goods_Goods::GetAttribute(entity, text); }
  static void GetGoods(Entity& entity, const TGoods_Food& food);
};

struct CDT_Goods_Water : CDataTableBase {
  Row<TGoods_Water> GetItemByID(std::string_view id) const;
  Sheet<TGoods_Water> GetAllItems() const { return DataTableMgr::Instance().GetAllGoods_Water(); }
};
