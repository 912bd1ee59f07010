// Conversions between the logic's fixed-point vectors and rotations, and the floating-point ones of the scene.
#pragma once

#include "platform/engine/space.h"
#include "platform/fixed.h"

inline Vector3 ToScene(TSVector v) { return {v.x.ToFloat(), v.y.ToFloat(), v.z.ToFloat()}; }
inline TSVector ToBattle(Vector3 v) { return {FP::FromFloat(v.x), FP::FromFloat(v.y), FP::FromFloat(v.z)}; }
inline Rotation ToBattle(Quaternion q) {
  return {FP::FromFloat(q.x), FP::FromFloat(q.y), FP::FromFloat(q.z), FP::FromFloat(q.w)};
}
inline Quaternion ToScene(Rotation r) {
  if (r == Rotation()) return {};  // all parts of an empty Rotation are 0, while an empty Quaternion turns nothing
  return {r.x.ToFloat(), r.y.ToFloat(), r.z.ToFloat(), r.w.ToFloat()};
}
