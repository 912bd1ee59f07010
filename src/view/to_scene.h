// The battle's numbers as the scene has them.
#pragma once

#include "platform/engine/space.h"
#include "platform/fixed.h"

inline Vector3 ToScene(TSVector v) { return {v.x.ToFloat(), v.y.ToFloat(), v.z.ToFloat()}; }
inline Quaternion ToScene(Rotation r) {
  if (r == Rotation()) return {};  // neither turns
  return {r.x.ToFloat(), r.y.ToFloat(), r.z.ToFloat(), r.w.ToFloat()};
}
