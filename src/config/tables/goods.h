// Goods that lie about in rooms, foods, and the changes of attributes as cells write them.
#pragma once

#include <string>
#include <string_view>

#include "config/tables/table.h"
#include "platform/text.h"

class Entity;

// clang-format off
#include "config/records/begin.inc"
#include "config/records/goods.records"
#include "config/records/end.inc"
// clang-format on

LOOKUP(CDT_Goods_Food_Rows, TGoods_Food, "CDT_Goods_Food GetItemByID Error ")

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
