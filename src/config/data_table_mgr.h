// The loaded config blob: the rows of all sheets, and the common texts. After a reload, lookups return the new rows,
// and old rows stay valid. Any thread may read.
#pragma once

#include <atomic>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "config/blob.h"

enum class ECommonText : int32_t;

class DataTableMgr {
 public:
  static DataTableMgr& Instance();  // the first call loads the data: the downloaded copy, or else the packed one
  // Loads the data again. outPath: the downloaded copy, or the packed one if that is missing or damaged. Throws if it
  // needs the packed copy and there is none.
  void Init(bool outPath);
  void Publish(std::string blob);  // makes these the data; throws if they are damaged
  void OnLanguageChange() {}       // does nothing, since the texts are only there in one language

  // Null: no copy could be read.
  const TAllGameCfg* AllGameCfg() const { return blob ? &blob.load()->config : nullptr; }
  template <class T>
  Row<T> Find(int key) const {  // the first row with the key; null: none
    const ConfigBlob* const loaded = blob;
    return loaded ? loaded->Find<T>(key) : nullptr;
  }

  std::string GetCommonTextById(ECommonText nId) const;              // "\n" in the sheet is a line break
  std::string RawCommonTextById(int nId) const;                      // with its escapes
  std::string getCommonAttrTextBySTID(std::string_view sTID) const;  // the name of an attribute: "Attr_Attack"

  // GetAllItem() and so on: the rows of each sheet.
#define SHEET(name) \
  Sheet<T##name> GetAll##name() const { return AllGameCfg() ? AllGameCfg()->rept##name : Sheet<T##name>(); }
#include "config/sheet_list.inc"
  // Other names for some of these functions.
  auto GetAllAnimalTasks() const { return GetAllAnimalTask(); }
  auto GetAllStrengthen() const { return GetAllCharacter_Strengthen(); }
  auto GetAll_GrowFund() const { return GetAllActivity_GrowFund(); }
  auto GetAllDailyFund() const { return GetAllActivity_DailyFund(); }

  std::string B_FILE_PATH, Path_DataTable_Local;  // of the downloaded copy, and of the packed one

  // --- nothing here calls these
  Row<THero_Strengthen> GetHeroStrengCfgByLevel(int level) const;
  Row<THero_Info> GetHeroInfoCfgByHeroID(int heroID) const { return Find<THero_Info>(heroID); }
  Row<THero_Break> GetHeroBreakCfgByLevel(int heroID, int level) const;
  static std::optional<std::vector<int>> ConvertStringToIntArray(std::string_view arg, char split);
  auto GetAllSCJL() const { return GetAllActivity_Sign(); }
  auto GetAllStage_Level_Activity() const { return GetAllStage_Multi_Mode(); }
  auto GetAllStage_Level_Activitylevel() const { return GetAllStage_Multi_Mode_Level(); }
  auto GetAllStage_Multi_Mode_table() const { return GetAllStage_Multi_Mode(); }
  auto GetAllEvent_Npc2002Reward() const { return GetAllNpc2002Reward(); }
  auto GetAllEvent_Custom_Body() const { return GetAllEvent_Body(); }
  auto GetAdvertising_table() const { return GetAllAdvertising_table(); }
  auto GetAllHeroIntros() const { return GetAllHero_Intro(); }
  auto GetAllHeroBreaks() const { return GetAllHero_Break(); }
  auto GetAllTaskInfos() const { return GetAllTaskInfo(); }
  auto GetAllAttrbutes() const { return GetAllAttribute(); }

 private:
  DataTableMgr();
  std::atomic<const ConfigBlob*> blob = nullptr;
  std::atomic<bool> started = false;  // Instance() has tried to load the data
};
