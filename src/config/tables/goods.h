// The objects in rooms, foods, and changes of attributes such as "Attack + 10".
#pragma once

#include <string>
#include <string_view>

#include "config/good_data.h"
#include "config/tables/table.h"

class Entity;

// clang-format off
#include "config/records/begin.inc"
#include "config/records/goods.records"
#include "config/records/end.inc"
// clang-format on

LOOKUP(CDT_Goods_Food_Rows, TGoods_Food, "CDT_Goods_Food GetItemByID Error ")

// The objects in rooms: boxes, traps, portals and so on. The functions for attributes don't need a row.
struct CDT_Goods_Goods : ConfigTable<TGoods_Goods> {
  CDT_Goods_Goods() : ConfigTable("CDT_Goods_Goods GetItemByID Error ") {}
  static int GetSymbol(std::string_view s) { return s == "+" ? 1 : s == "-" ? -1 : 0; }
  static GoodData GetGoodData(std::string_view text);              // of "Attack + 10". Logs a damaged text once
  static void GetAttribute(Entity& entity, const GoodData& data);  // changes the entity's attribute
  static void GetAttribute(Entity& entity, std::string_view text) { GetAttribute(entity, GetGoodData(text)); }
  static GoodShowData GetGoodShowData(const GoodData& data);
  static GoodShowData GetGoodShowData(std::string_view text) { return GetGoodShowData(GetGoodData(text)); }
};

struct CDT_Goods_Food : CDT_Goods_Food_Rows {
  static int GetSymbol(std::string_view s) { return CDT_Goods_Goods::GetSymbol(s); }
  static void GetAttribute(Entity& entity, const GoodData& data) { CDT_Goods_Goods::GetAttribute(entity, data); }
  static void GetAttribute(Entity& entity, std::string_view text) { CDT_Goods_Goods::GetAttribute(entity, text); }

  // --- nothing here calls these
  static void GetGoods(Entity& entity, const TGoods_Food& food);  // all changes of the food
};

struct CDT_Goods_Water : CDataTableBase {
  Row<TGoods_Water> GetItemByID(std::string_view id) const;
  Sheet<TGoods_Water> GetAllItems() const { return DataTableMgr::Instance().GetAllGoods_Water(); }
};
