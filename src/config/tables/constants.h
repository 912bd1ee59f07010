// Constants of the game, experience, and the names of attributes.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "config/tables/table.h"

// clang-format off
#include "config/records/begin.inc"
#include "config/records/constants.records"
#include "config/records/end.inc"
// clang-format on

LOOKUP(CDT_Exp_Exp, TExp_exp, "CDT_Exp_Exp GetItemByID Error ")

// Nothing here uses this table.
LOOKUP(CDT_Preload_Load, TPreload_load, "CDT_Preload_Load GetItemByID Error ")

struct CDT_Global : ConfigTable<TGlobal> {
  CDT_Global() : ConfigTable("CDT_Global GetItemByID Error ") {}
  std::optional<int> Number(int id) const;  // the first value of sParam1; nullopt: no row or no value
};

struct CDT_Config_Config : ConfigTable<TConfig_config> {
  CDT_Config_Config() : ConfigTable("CDT_Config_Config GetItemByID Error ") {}
  template <class T>
  T GetValue(int id) const;  // T: int or float. 0: no row. Throws if the value isn't a T, such as 0.5 for an int

  // --- nothing here calls these
  static int GetDemonMin();
  static int GetDemonPerHit();
  static float GetEquipDropMaxRate();
  static int GetModeLevelKey();
  static int GetTrapHitBase();
};

struct CDT_Attibute : ConfigTable<TAttribute> {
  CDT_Attibute() : ConfigTable("CDT_Attibute GetItemByID Error  iID  = ") {}
  int GetAttrIDByName(std::string_view name) const;  // "Attack"; 0: unknown
  std::string GetAttrNameByID(int id) const;         // "": unknown
};
