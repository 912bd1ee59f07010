/*
 * Builds curves from the text of their rows when they are first asked for, and keeps them by id.
 * GetCurve() and Reset() share one lock, so two threads never build the same curve twice.
 */
#include "config/tables/curves.h"

#include <utility>

#include "platform/failure.h"

const CurveGroup& CDT_Curve_Curve::GetCurve(int id) {
  const std::lock_guard guard(lock);
  // A curve is stored only after all its keys were read, so one that throws is parsed again by the
  // next call.
  if (const auto found = _curveDic.find(id); found != _curveDic.end()) return found->second;
  const auto row = GetItemByID(id);
  if (!row) throw Failure(Format("no curve {0}", id));
  CurveGroup group(std::to_string(id));
  for (const std::string& entry : CDTMgr::SpliteStrToString(row->sValues, '|')) {  // "0;0;0|0.5;1;0|1;0;0"
    const auto parts = Split(entry, ';');
    FP key[3];  // time, value and slope
    for (std::size_t i = 0; i < 3; ++i) {
      const auto number = i < parts.size() ? ParseFloat(parts[i]) : std::nullopt;
      if (!number) throw Failure(Format("the curve {0} has a key without three numbers: {1}", id, entry));
      key[i] = FP::FromFloat(*number);
    }
    const auto [time, value, slope] = key;
    constexpr bool addDirectly = true;  // at the end: the cell lists the keys by their times
    group.Curves()[0].AddPoint(time, value, slope, addDirectly);
  }
  return _curveDic.emplace(id, std::move(group)).first->second;
}

void CDT_Curve_Curve::Reset() {
  const std::lock_guard guard(lock);
  // Moving a map leaves its nodes where they are, so references that GetCurve() gave out stay
  // valid.
  replaced.push_back(std::exchange(_curveDic, {}));
}
