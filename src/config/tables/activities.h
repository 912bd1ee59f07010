// Gifts, funds and advertisements.
#pragma once

#include <map>
#include <vector>

#include "config/tables/table.h"

struct TItemInfo;

// clang-format off
#include "config/records/begin.inc"
#include "config/records/activities.records"
#include "config/records/end.inc"
// clang-format on

LOOKUP(CDT_Advertising, TAdvertising_table, "CDT_Advertising GetItemByID Error ")

using FundAwards = std::map<int, std::vector<Ref<TItemInfo>>>;

struct CDT_GrowFund : CDataTableBase {
  void Reset() override;
  FundAwards fundAwardsDic, freeAwardsDic;  // by level; by tab
  std::map<int, int> Tab_MinLevel;
  Sheet<TActivity_GrowFund> GetAllItems() const { return DataTableMgr::Instance().GetAll_GrowFund(); }
  Row<TActivity_GrowFund> GetItemByID(int id) const { return DataTableMgr::Instance().Find<TActivity_GrowFund>(id); }
  std::vector<Row<TActivity_GrowFund>> GetAllItemsByTab(int tab) const;

  // --- nothing here calls these
  Row<TActivity_GrowFund> GetItemByLevel(int level) const;
  Row<TActivity_GrowFund> GetItemByIndex(int index) const;
  Row<TActivity_GrowFund> GetItemByIndex(int tab, int index) const;
  int GetTabByLevel(int level) const;
  std::vector<int> GetAllAawrdList(int level) const;
};

struct CDT_DailyFund : CDataTableBase {
  void Reset() override;
  FundAwards fundAwardsDic;  // by day
  Sheet<TActivity_DailyFund> GetAllItems() const { return DataTableMgr::Instance().GetAllDailyFund(); }
  Row<TActivity_DailyFund> GetItemByID(int id) const { return DataTableMgr::Instance().Find<TActivity_DailyFund>(id); }

  // --- nothing here calls these
  Row<TActivity_DailyFund> GetItemByDay(int day) const;
  Row<TActivity_DailyFund> GetItemByIndex(int index) const;
  std::vector<int> GetAllAawrdList(int day) const;
};

struct CDT_Activity_SignSevenDay {
  static CDT_Activity_SignSevenDay& Instance();
  Row<TActivity_Sign> GetSignDataByDay(int day) const;
};
