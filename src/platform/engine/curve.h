#pragma once

#include <vector>

// A smooth curve through some points, for what the player sees. Battles use the fixed-point curves of
// config/curve_group.h.
struct AnimationCurve {
  struct Key {
    float time, value;
    float inTangent = 0, outTangent = 0;  // the slope of the curve before and after this point
  };
  std::vector<Key> keys;  // sorted by time
  float At(
      float time) const;  // the value of the first point before it, and of the last point after it; 0 without points
};
