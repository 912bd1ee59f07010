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
  // Before the first point, returns the value of that point, and behind the last point, that of the last one. Returns 0
  // if there are no points.
  float At(float time) const;
};
