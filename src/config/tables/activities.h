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

// Rewards for signing in, by day.
struct CDT_Activity_SignSevenDay {
  static CDT_Activity_SignSevenDay& Instance();
  Row<TActivity_Sign> GetSignDataByDay(int day) const;
};

// --- nothing here uses these

LOOKUP(CDT_Advertising, TAdvertising_table, "CDT_Advertising GetItemByID Error ")

using FundAwards = std::map<int, std::vector<Ref<TItemInfo>>>;  // the items of each level, day or tab

// Rewards for reaching a level. Rows with level 0 are the free rewards of a tab.
struct CDT_GrowFund : CDataTableBase {
  void Reset() override;
  FundAwards fundAwardsDic;         // by level
  FundAwards freeAwardsDic;         // by tab
  std::map<int, int> Tab_MinLevel;  // by tab: its highest level, despite the name
  Sheet<TActivity_GrowFund> GetAllItems() const { return DataTableMgr::Instance().GetAll_GrowFund(); }
  Row<TActivity_GrowFund> GetItemByID(int id) const { return DataTableMgr::Instance().Find<TActivity_GrowFund>(id); }
  std::vector<Row<TActivity_GrowFund>> GetAllItemsByTab(int tab) const;
  Row<TActivity_GrowFund> GetItemByLevel(int level) const;
  Row<TActivity_GrowFund> GetItemByIndex(int index) const;
  Row<TActivity_GrowFund> GetItemByIndex(int tab, int index) const;
  int GetTabByLevel(int level) const;                 // the tab of the last row up to this level
  std::vector<int> GetAllAawrdList(int level) const;  // the levels of all rows up to this one
};

struct CDT_DailyFund : CDataTableBase {  // rewards of each day
  void Reset() override;
  FundAwards fundAwardsDic;  // by day
  Sheet<TActivity_DailyFund> GetAllItems() const { return DataTableMgr::Instance().GetAllDailyFund(); }
  Row<TActivity_DailyFund> GetItemByID(int id) const { return DataTableMgr::Instance().Find<TActivity_DailyFund>(id); }
  Row<TActivity_DailyFund> GetItemByDay(int day) const;
  Row<TActivity_DailyFund> GetItemByIndex(int index) const;
  std::vector<int> GetAllAawrdList(int day) const;  // the days of all rows up to this one
};
