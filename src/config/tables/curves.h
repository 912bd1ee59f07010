// Curves over time, by their id.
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
  const CurveGroup& GetCurve(int id);  // any thread; built at the first question after a load

  // --- nothing here calls these
  const CurveGroup& GetSin() { return GetCurve(200002); }

 private:
  std::mutex lock;
  std::map<int, CurveGroup> _curveDic;
  std::vector<std::map<int, CurveGroup>> replaced;  // as old rows, they stay for who holds one
};
