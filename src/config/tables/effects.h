// Visual effects and sounds.
#pragma once

#include <map>
#include <string>

#include "config/tables/table.h"

// clang-format off
#include "config/records/begin.inc"
#include "config/records/effects.records"
#include "config/records/end.inc"
// clang-format on

LOOKUP(CDT_Sound_Sound, TSound_sound, "CDT_Sound_Sound GetItemByID Error ")

struct CDT_Fx_Fx : ConfigTable<TFx_fx> {
  CDT_Fx_Fx() : ConfigTable("CDT_Fx_Fx GetItemByID Error ") {}
  std::string GetFxPath(int fxId) const { return GetFxPath(GetItemByID(fxId)); }
  std::string GetFxPath(Row<TFx_fx> item) const;  // "": no such effect
  void Reset() override { replaced.clear(); }

  // --- nothing here calls these
  void ResetFxPath(Row<TFx_fx> item, std::string fxPath);  // replaces the path until the next load

 private:
  std::map<const TFx_fx*, std::string> replaced;
};
