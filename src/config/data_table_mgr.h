// The loaded config blob: every sheet's rows, and the common texts. Lookups see a reload at once; rows of an older blob
// stay valid.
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
  static DataTableMgr& Instance();  // loads on first use, from the download or else the built-in copy
  void Init(bool outPath);          // true: the downloaded file. Fails only when there is no built-in copy
  void Publish(std::string blob);   // from bytes at hand
  void OnLanguageChange() {}        // the data have their texts in one language

  const TAllGameCfg* AllGameCfg() const { return blob ? &blob.load()->config : nullptr; }
  template <class T>
  Row<T> Find(int key) const {  // the first row with that key
    const ConfigBlob* const loaded = blob;
    return loaded ? loaded->Find<T>(key) : nullptr;
  }

  std::string GetCommonTextById(ECommonText nId) const;  // with its escapes turned into their signs
  std::string RawCommonTextById(int nId) const;          // as it is stored
  std::string getCommonAttrTextBySTID(std::string_view sTID) const;

#define SHEET(name) \
  Sheet<T##name> GetAll##name() const { return AllGameCfg() ? AllGameCfg()->rept##name : Sheet<T##name>(); }
#include "config/sheet_list.inc"
  // The same lists under the names that their users know.
  auto GetAllAnimalTasks() const { return GetAllAnimalTask(); }
  auto GetAllStrengthen() const { return GetAllCharacter_Strengthen(); }
  auto GetAll_GrowFund() const { return GetAllActivity_GrowFund(); }
  auto GetAllDailyFund() const { return GetAllActivity_DailyFund(); }

  std::string B_FILE_PATH, Path_DataTable_Local;  // of the downloaded copy and the built-in one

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
  std::atomic<bool> started = false;
};
