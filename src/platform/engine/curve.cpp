#include "platform/engine/curve.h"

#include <algorithm>

float AnimationCurve::At(float time) const {
  const auto next = std::ranges::upper_bound(keys, time, {}, &Key::time);
  if (next == keys.end()) return keys.empty() ? 0 : keys.back().value;
  if (next == keys.begin()) return next->value;
  const Key &a = *std::prev(next), &b = *next;  // the curve between them is a cubic Hermite spline
  const float length = b.time - a.time, t = (time - a.time) / length, s = 1 - t;
  return s * s * ((1 + 2 * t) * a.value + t * length * a.outTangent) +
         t * t * ((1 + 2 * s) * b.value - s * length * b.inTangent);
}
