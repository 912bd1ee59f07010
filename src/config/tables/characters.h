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
LOOKUP(CDT_Soldier_Soldier, TSoldier_soldier, "CDT_Soldier_Soldier GetItemByID Error ")

// Nothing here uses these tables.
LOOKUP(CDT_Hero_Intro, THero_Intro, "CDT_Hero_Intro GetItemByID Error ")
LOOKUP(CDT_Soldier_Slave, TSoldier_slave, "CDT_Soldier_Slave GetItemByID Error ")

struct CDT_Mode_Intensify_Power : CDataTableBase {  // nothing here uses it
  Row<TCharacter_Strengthen> GetItemIntensify(int id) const {
    return DataTableMgr::Instance().Find<TCharacter_Strengthen>(id);
  }
};

// Heroes (iTypeID 1), monsters, people and animals. iQuality is their size, and iBoiType their kind, such as human or
// mechanical: some attributes change the damage to them and from them.
struct CDT_Character_Char : ConfigTable<TCharacter_Char> {
  CDT_Character_Char() : ConfigTable("CDT_Character_Char GetItemByID Error ") {}
  static constexpr int heroType = 1;  // iTypeID
  // A new player chooses one of two heroes. This is the other one, whom GetAllHeros() leaves out; 0: none.
  static inline std::atomic<int> RemovedRoleID = 0;
  auto GetAllHeros() const {
    return All([](const auto& row) { return row.iTypeID == heroType && row.iID != RemovedRoleID; });
  }
  // The cell sStrengthen, "2;501|5;502": at level 2, the hero gets row 501 of CDT_Character_Strengthen.
  std::map<int, int> GetAllStrengthen(int roleID) const;
  int GetStrengthenID(int nRoleID, int level) const;  // 0, and an error in the log, if the level has none
};

struct CDT_Character_Baby : CDataTableBase {  // nothing here uses it
  Row<TCharacter_Baby> GetItemByID(std::string_view id) const;
};

struct CDT_Character_Fighting : ConfigTable<TCharacter_Fighting> {  // nothing here uses it
  CDT_Character_Fighting() : ConfigTable("CDT_Character_Fighting GetItemByID Error ") {}
  void Reset() override;
  std::map<std::string, float, std::less<>> DicFightingWeight;  // by attribute: its weight in the fighting strength
};

struct CDT_Character_Level : ConfigTable<TCharacter_Level> {  // nothing here uses it
  CDT_Character_Level() : ConfigTable("CDT_Character_Level GetItemByID Error ") {}
  void Reset() override;
  int GetExp(int level) const;  // 1 for a level without a row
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

struct CDT_Soldier_Collect : ConfigTable<TSoldier_collect> {  // nothing here uses it
  CDT_Soldier_Collect() : ConfigTable("CDT_Soldier_Collect GetItemByID Error ") {}
  Row<TSoldier_collect> GetBeanByProgress(int progress) const {
    return First([&](const auto& row) { return row.iProgress == progress; });
  }
};
