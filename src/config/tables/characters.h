// Heroes, monsters and their growth.
#pragma once

#include <atomic>
#include <map>
#include <string>
#include <string_view>

#include "config/tables/table.h"

// clang-format off
#include "config/records/begin.inc"
#include "config/records/characters.records"
#include "config/records/end.inc"
// clang-format on

LOOKUP(CDT_Character_Strengthen, TCharacter_Strengthen, "TCharacter_Strengthen GetItemByID Error ")
LOOKUP(CDT_Hero_Intro, THero_Intro, "CDT_Hero_Intro GetItemByID Error ")
LOOKUP(CDT_Soldier_Slave, TSoldier_slave, "CDT_Soldier_Slave GetItemByID Error ")
LOOKUP(CDT_Soldier_Soldier, TSoldier_soldier, "CDT_Soldier_Soldier GetItemByID Error ")

struct CDT_Mode_Intensify_Power : CDataTableBase {
  // --- nothing here calls these
  Row<TCharacter_Strengthen> GetItemIntensify(int id) const {
    return DataTableMgr::Instance().Find<TCharacter_Strengthen>(id);
  }
};

struct CDT_Character_Char : ConfigTable<TCharacter_Char> {
  CDT_Character_Char() : ConfigTable("CDT_Character_Char GetItemByID Error ") {}
  static inline std::atomic<int> RemovedRoleID = 0;  // the first hero that the player did not choose
  auto GetAllHeros() const {
    return All([](const auto& row) { return row.iTypeID == 1 && row.iID != RemovedRoleID; });
  }
  std::map<int, int> GetAllStrengthen(int roleID) const;  // by level
  int GetStrengthenID(int nRoleID, int level) const;
};

struct CDT_Character_Baby : CDataTableBase {
  Row<TCharacter_Baby> GetItemByID(std::string_view id) const;
};

struct CDT_Character_Fighting : ConfigTable<TCharacter_Fighting> {
  CDT_Character_Fighting() : ConfigTable("CDT_Character_Fighting GetItemByID Error ") {}
  void Reset() override;
  std::map<std::string, float, std::less<>> DicFightingWeight;
};

struct CDT_Character_Level : ConfigTable<TCharacter_Level> {
  CDT_Character_Level() : ConfigTable("CDT_Character_Level GetItemByID Error ") {}
  void Reset() override;

  // --- nothing here calls these
  int GetExp(int level) const;
  int GetMaxLevel() const { return maxLevel; }

 private:
  int maxLevel = 0;
};

struct CDT_Character_Skin : ConfigTable<TCharacter_Skin> {
  CDT_Character_Skin() : ConfigTable("CDT_Character_Skin GetItemByID Error ") {}

  // --- nothing here calls these
  Row<TCharacter_Skin> GetDataByHeroID(int heroID) const {
    return First([&](const auto& row) { return row.iHeroId == heroID; });
  }
};

struct CDT_Soldier_Collect : ConfigTable<TSoldier_collect> {
  CDT_Soldier_Collect() : ConfigTable("CDT_Soldier_Collect GetItemByID Error ") {}

  // --- nothing here calls these
  Row<TSoldier_collect> GetBeanByProgress(int progress) const {
    return First([&](const auto& row) { return row.iProgress == progress; });
  }
};
