// Curves over time, such as those by which monsters jump.
#pragma once

#include <map>
#include <mutex>
#include <vector>

#include "config/curve_group.h"
#include "config/tables/table.h"

// clang-format off
#include "config/records/begin.inc"
#include "config/records/curves.records"
#include "config/records/end.inc"
// clang-format on

struct CDT_Curve_Curve : ConfigTable<TCurve_curve> {
  CDT_Curve_Curve() : ConfigTable("CDT_Curve_Curve GetItemByID Error ") {}
  void Reset() override;
  // Throws if there is no such curve. Any thread may call it.
  const CurveGroup& GetCurve(int id);

  // --- nothing here calls these
  const CurveGroup& GetSin() { return GetCurve(200002); }

 private:
  std::mutex lock;
  std::map<int, CurveGroup> _curveDic;              // those that were used since the last load
  std::vector<std::map<int, CurveGroup>> replaced;  // of earlier loads, since callers keep references to them
};
