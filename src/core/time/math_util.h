// Geometry and easing curves in floats, for views that move along curves; the battle computes in fixed point. Nothing
// here calls these functions.
#pragma once

#include <optional>
#include <string_view>

#include "platform/engine/space.h"

struct MathUtil {
  static constexpr float DegToRad = 0.0174532924f, RadToDeg = 57.29578f, HalfPi = 1.57079637f;

  static float Angle(float x, float y);  // degrees from +x, counter-clockwise, -180 to 180
  static float SquaredDistance(Vector2 a, Vector2 b);
  static float Distance(Vector2 a, Vector2 b);

  // In the next four, the line leads from a to b.
  static float PointToLineSignedDistance(Vector2 p, Vector2 a, Vector2 b);  // the distance * the length from a to b
  static Vector2 ClosestPointFromLine(Vector2 p, Vector2 a, Vector2 b);
  static Vector2 ClosestPointFromLineSegment(Vector2 p, Vector2 a, Vector2 b);
  static Vector2 ClosestPointFromRay(Vector2 p, Vector2 a, Vector2 b);

  // nullopt: they are parallel.
  static std::optional<Vector2> LineLineIntersection(Vector2 a1, Vector2 b1, Vector2 a2, Vector2 b2);
  static std::optional<Vector3> LinePlaneIntersection(Vector3 point, Vector3 unitDirection, Vector3 planeNormal,
                                                      Vector3 planePoint);
  static Vector2 RotatePoint(Vector2 point, Vector2 pivot, float radians);
  // op: "-", "*" or "/"; any other adds.
  static float CalcValueByStrOp(float value1, float value2, std::string_view op);

  // Easing curves: t runs from 0 to 1, and so does the result, about. Elastic and Back overshoot.
  static float EaseLinear(float t) { return t; }
  static float EaseInSine(float t);
  static float EaseOutSine(float t);
  static float EaseInCubic(float t) { return t * t * t; }
  static float EaseOutCubic(float t) { return 1 + EaseInCubic(t - 1); }
  static float EaseInOutCubic(float t);
  static float EaseInExpo(float t);
  static float EaseOutExpo(float t);
  static float EaseOutElastic(float t, float period);
  static float EaseOutBack(float t);
};
