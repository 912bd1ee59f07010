// People, tasks, workshops, fields and the museum of the town.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "config/tables/table.h"

// clang-format off
#include "config/records/begin.inc"
#include "config/records/town.records"
#include "config/records/end.inc"
// clang-format on

LOOKUP(CDT_NPC, TNPC, "CDT_NPC GetItemByID Error  iID  = ")
LOOKUP(CDT_NPCDialog, TNPCDialog, "CDT_NPCDialog GetItemByID Error  iID  = ")
LOOKUP(CDT_Pasture, TPasture, "CDT_Pasture GetItemByID Error  level = ")

struct CDT_Farm : ConfigTable<TFarm> {
  CDT_Farm() : ConfigTable("CDT_Farm GetItemByID Error ") {}
  void Reset() override {
    if (!GetAllItems().IsMissing()) MaxFarmCount = int(GetAllItems().size());
  }
  int MaxFarmCount = 18;  // plots; one for each row
};

// Crops. sGrowStage "1;2;4" lists the states of a plant, and sName "Seed;Sprout;Young;Ripe" the names: first the one
// for state 0, and then one for each of these states. sIcon is like sName.
struct CDT_FarmItem : ConfigTable<TFarmItem> {
  CDT_FarmItem() : ConfigTable("CDT_FarmItem GetItemByID Error ") {}
  static int GetIndexByState(const TFarmItem& item, int state);  // in sName and sIcon; -1: unknown state
  static std::string GetNameByState(const TFarmItem& item, int state);
  static std::string GetIconByState(const TFarmItem& item, int state);
};

struct CDT_PastureItem : ConfigTable<TPastureItem> {
  CDT_PastureItem() : ConfigTable("CDT_PastureItem GetItemByID Error ") {}
  // Finds the animal to which a creature (TCharacter_Char) belongs: index is its iID. False: there is none, and index
  // is 0.
  bool GetIndexByAnimalID(int characterId, int& index) const;
};

struct CDT_Warehouse : ConfigTable<TWarehouse> {
  CDT_Warehouse() : ConfigTable("CDT_Warehouse GetItemByID Error ") {}
  void Reset() override {
    if (!GetAllItems().IsMissing()) MaxLevel = int(GetAllItems().size());
  }
  int MaxLevel = 3;  // one for each row
};

struct CDT_Workshop : ConfigTable<TWorkshop> {
  CDT_Workshop() : ConfigTable("CDT_Workshop GetItemByID Error ") {}
  Row<TWorkshop> GetItemByID(int type, int level) const;
  using ConfigTable::GetAllItems;
  std::vector<Row<TWorkshop>> GetAllItems(int type) const {
    return All([&](const auto& row) { return row.IType == type; });
  }
};

// Where a formula is made. None and Max are no buildings.
enum class FormulaFactoryType { None = -1, WorkShop = 0, Weapon = 1, Kitchen = 2, Max = 3 };

// The formulas of the workshops and the kitchen. The id of a formula tells the kind of building; see Reset().
class CDT_Formula {
 public:
  static CDT_Formula& Instance();  // the first call creates it
  void Reset();
  static void ResetIfCreated();  // does nothing before the first call of Instance()
  Row<TFormula> GetItemByID(int id) const;
  // The formulas that a building gets with this level. For example, sMakeCondition "0;1|2002;2" means level 1 of the
  // workshop (0); the second entry is about a person's favour, and doesn't matter here. Null: `type` is no building.
  const std::vector<Row<TFormula>>* GetFormulas(FormulaFactoryType type, int factoryLv);

 private:
  CDT_Formula() { Reset(); }
  std::map<FormulaFactoryType, std::vector<Row<TFormula>>> m_formulaDic;
  // The results of GetFormulas().
  std::map<std::pair<FormulaFactoryType, int>, std::vector<Row<TFormula>>> m_formulaDetailsDic;
};

struct CDT_Museum : ConfigTable<TMuseum> {
  CDT_Museum() : ConfigTable("CDT_Museum GetIdMuseum Error ") {}
  Sheet<TMuseum> GetAllMuseum() const;

  // --- nothing here calls these
  Row<TMuseum> GetIdMuseum(int ID) const { return GetItemByID(ID); }
};

struct CDT_AchiType : CDataTableBase {  // achievements
  Sheet<TAchiType> GetAllBy() const;
};

struct CDT_Cup : ConfigTable<TCup> {
  CDT_Cup() : ConfigTable("CDT_Cup GetItemByID Error ") {}
  Sheet<TCup> GetAllItems() const;
};

struct CDT_HonorValue : ConfigTable<THonorValue> {
  CDT_HonorValue() : ConfigTable("CDT_HonorValue GetItemByID Error ") {}
  Sheet<THonorValue> GetAllItems() const;
};

enum class NPCAIType { None, Patrol, Yell };  // the values of an NPC's iAIType

// The levels of a person's favour.
struct CDT_NPCLevel : ConfigTable<TNPCLevel> {
  CDT_NPCLevel() : ConfigTable("CDT_NPCLevel GetItemByID Error ") {}
  void Reset() override;
  Row<TNPCLevel> GetItemByNpcIDAndLv(int npcID, int lv) const;
  int GetMaxLevel(int npcID) const;  // 0: unknown person

 private:
  std::map<int, int> npcMaxLevel;
};

struct CDT_NPC2005 : CDataTableBase {
  Row<TNPC2005> GetDataByLevel(int level) const { return DataTableMgr::Instance().Find<TNPC2005>(level); }
  Sheet<TNPC2005> GetAllData() const { return DataTableMgr::Instance().GetAllNPC2005(); }
};

struct CDT_TaskInfo : ConfigTable<TTaskInfo> {  // found by iTaskId, not by iID
  CDT_TaskInfo() : ConfigTable("CDT_TaskInfo GetItemByID Error ") {}

  // --- nothing here calls these
  auto GetItemsByID(int taskID) const {
    return All([&](const auto& row) { return row.iTaskId == taskID; });
  }
};

struct CDT_TaskDesire : ConfigTable<TTaskDesire> {
  CDT_TaskDesire() : ConfigTable("CDT_TaskDesire GetItemByID Error ") {}
  Row<TTaskDesire> GetDesire(int desireId) const { return DataTableMgr::Instance().Find<TTaskDesire>(desireId); }

  // --- nothing here calls these
  auto GetDesireListByTaskID(int taskID) const {
    return All([&](const auto& row) { return row.iID == taskID; });
  }
};

struct CDT_Animal_Task : ConfigTable<TAnimalTask> {
  CDT_Animal_Task() : ConfigTable("CDT_Animal_Task GetItemByID Error ") {}
  Row<TAnimalTask> GetItemByEventID(int eventId) const;
};
