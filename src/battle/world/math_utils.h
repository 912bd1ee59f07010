// Headings, the operators of formulas, and the distance from a line.
#pragma once

#include <string_view>

#include "battle/forward.h"
#include "platform/fixed.h"

struct MathUtils {
  // The heading of a direction on the ground, in degrees from 0 to 360: 0 is +z, 90 is +x. Cut to hundredths.
  static FP getAngle(FP x, FP y) { return HeadingOf(x, y); }
  static FP getAngle(TSVector2 v) { return HeadingOf(v.x, v.y); }
  static FP getAngle(TSVector v) { return HeadingOf(v.x, v.z); }

  static FP CalcValueByStrOp(FP value1, FP value2, std::string_view op) {  // an unknown operator adds
    if (op == "-") return value1 - value2;
    if (op == "*") return value1 * value2;
    if (op == "/") return value1 / value2;
    return value1 + value2;
  }

  // --- nothing here calls these
  static FP GetFloat2(FP value) { return FloorToHundredths(value); }
};

// How far the point is from the nearest point of the line from end1 to end2.
inline FP Distance_PointToSegmentInRange(TSVector point, TSVector end1, TSVector end2) {
  const TSVector line = end2 - end1;
  const FP squaredLength = line.Dot(line);
  if (squaredLength == 0) return point.DistanceTo(end1);
  const FP share = (point - end1).Dot(line) / squaredLength;  // outside of 0 to 1, the nearest point is an end
  return point.DistanceTo(end1.Lerp(end2, share));
}
