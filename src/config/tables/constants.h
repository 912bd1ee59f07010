// Constants, curves, effects and sounds.
#pragma once

#include <map>
#include <mutex>
#include <string>
#include <string_view>

#include "config/curve_group.h"
#include "config/tables/table.h"

// clang-format off
#include "config/records/begin.inc"
#include "config/records/constants.records"
#include "config/records/end.inc"
// clang-format on

LOOKUP(CDT_Exp_Exp, TExp_exp, "CDT_Exp_Exp GetItemByID Error ")
LOOKUP(CDT_Global, TGlobal, "CDT_Global GetItemByID Error ")
LOOKUP(CDT_Preload_Load, TPreload_load, "CDT_Preload_Load GetItemByID Error ")
LOOKUP(CDT_Sound_Sound, TSound_sound, "CDT_Sound_Sound GetItemByID Error ")

struct CDT_Config_Config : ConfigTable<TConfig_config> {
  CDT_Config_Config() : ConfigTable("CDT_Config_Config GetItemByID Error ") {}
  template <class T>
  T GetValue(int id) const;  // int or float; 0 without a row, a Failure for a value that is no number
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

struct CDT_Curve_Curve : ConfigTable<TCurve_curve> {
  CDT_Curve_Curve() : ConfigTable("CDT_Curve_Curve GetItemByID Error ") {}
  void Reset() override;
  const CurveGroup& GetCurve(int id);  // any thread; built at the first question after a load
  const CurveGroup& GetSin() { return GetCurve(200002); }

 private:
  std::mutex lock;
  std::map<int, CurveGroup> _curveDic;
  std::vector<std::map<int, CurveGroup>> replaced;  // as old rows, they stay for who holds one
};

struct CDT_Fx_Fx : ConfigTable<TFx_fx> {
  CDT_Fx_Fx() : ConfigTable("CDT_Fx_Fx GetItemByID Error ") {}
  std::string GetFxPath(int fxId) const { return GetFxPath(GetItemByID(fxId)); }
  std::string GetFxPath(Row<TFx_fx> item) const;
  void ResetFxPath(Row<TFx_fx> item, std::string fxPath);  // until the next load

 private:
  std::map<const TFx_fx*, std::string> replaced;
};
