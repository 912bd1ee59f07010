// A smooth way through keys, for what is shown. The battle's curves are config/curve_group.h.
#pragma once

#include <vector>

struct AnimationCurve {
  struct Key {
    float time, value, inTangent = 0, outTangent = 0;  // the tangents in values for each unit of time
  };
  std::vector<Key> keys;  // by time
  float At(float time) const;
};
