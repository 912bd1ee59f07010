#include "platform/engine/curve.h"

#include <algorithm>

float AnimationCurve::At(float time) const {
  const auto next = std::ranges::upper_bound(keys, time, {}, &Key::time);
  if (next == keys.end()) return keys.empty() ? 0 : keys.back().value;
  if (next == keys.begin()) return next->value;
  // A cubic Hermite spline between the two points around this time. t goes from 0 to 1, and s from 1 to 0.
  const Key &a = *std::prev(next), &b = *next;
  const float length = b.time - a.time, t = (time - a.time) / length, s = 1 - t;
  return s * s * ((1 + 2 * t) * a.value + t * length * a.outTangent) +
         t * t * ((1 + 2 * s) * b.value - s * length * b.inTangent);
}
