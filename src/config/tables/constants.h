// Constants, attributes and what rooms load beforehand.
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
LOOKUP(CDT_Preload_Load, TPreload_load, "CDT_Preload_Load GetItemByID Error ")

struct CDT_Global : ConfigTable<TGlobal> {
  CDT_Global() : ConfigTable("CDT_Global GetItemByID Error ") {}
  std::optional<int> Number(int id) const;  // its first value; none without one
};

struct CDT_Config_Config : ConfigTable<TConfig_config> {
  CDT_Config_Config() : ConfigTable("CDT_Config_Config GetItemByID Error ") {}
  template <class T>
  T GetValue(int id) const;  // int or float; 0 without a row, a Failure for a value that is no number

  // --- nothing here calls these
  static int GetDemonMin();
  static int GetDemonPerHit();
  static float GetEquipDropMaxRate();
  static int GetModeLevelKey();
  static int GetTrapHitBase();
};

struct CDT_Attibute : ConfigTable<TAttribute> {
  CDT_Attibute() : ConfigTable("CDT_Attibute GetItemByID Error  iID  = ") {}
  int GetAttrIDByName(std::string_view name) const;  // 0 for an unknown one
  std::string GetAttrNameByID(int id) const;
};
