#include "config/curve_group.h"

#include <algorithm>

FP CurveGroup::Curve::LocatePoint(FP time) const {
  time = Clamp(time, 0, 1);
  std::size_t i = 0;
  while (i + 1 < points.size() && !(time < points[i + 1].time)) ++i;
  if (i == 0 && time < points[0].time) return time / points[0].time - 1;
  // At time 1, with the last key there, this divides 0 by 0, which is -1 in fixed point. So the result is the key
  // before the last one, and Sample() computes the end of that segment.
  const FP end = i + 1 == points.size() ? FP(1) : points[i + 1].time;
  return FP(int(i)) + (time - points[i].time) / (end - points[i].time);
}

int CurveGroup::Curve::AddPoint(FP time, FP value, FP slope, bool addDirectly) {
  if (points.empty() || addDirectly) {
    points.push_back({time, value, slope});
    return 0;
  }
  const int index = std::min((LocatePoint(time) + 1).Floor(), int(points.size()));
  points.insert(points.begin() + index, {time, value, slope});
  return index;
}

FP CurveGroup::Curve::Sample(FP t) const {
  if (points.empty()) return 0;
  const FP location = LocatePoint(t);
  if (location < 0) return points.front().value;
  if (location >= FP(int(points.size()) - 1)) return points.back().value;
  const auto index = std::size_t(location.Floor());
  const Point &i = points[index], &j = points[index + 1];  // the keys before and after the time
  if (Abs(i.slope) >= maxSlope || Abs(j.slope) >= maxSlope) return i.value;

  // Blends four lines with the weights of a Bezier curve: the tangents of both keys, and two lines with slopes in
  // between.
  const FP u = (t - i.time) / (j.time - i.time), w = 1 - u;
  const FP tangentI = (t - i.time) * i.slope + i.value, tangentJ = (t - j.time) * j.slope + j.value;
  const FP lineI = (t - i.time) * ((i.slope * 2.3_fpf + j.slope * 1) / 3.3_fpf) + i.value;
  const FP lineJ = (t - j.time) * ((i.slope * 1 + j.slope * 2.3_fpf) / 3.3_fpf) + j.value;
  return tangentI * w * w * w + lineI * w * w * u * 3 + lineJ * w * u * u * 3 + tangentJ * u * u * u;
}

std::vector<FP> CurveGroup::SampleCurves(FP time) const {
  std::vector<FP> samples;
  for (const Curve& curve : curves) samples.push_back(curve.Sample(time));
  return samples;
}
