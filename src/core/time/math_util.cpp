/*
 * Computes distances, closest points, intersections, rotations and easing values, without any
 * state. The three closest-point functions share ProjectOnLine() and differ only in how they limit
 * its result. It divides by the squared length from a to b, so these two points must differ.
 */
#include "core/time/math_util.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

static float Dot(Vector2 a, Vector2 b) { return a.x * b.x + a.y * b.y; }

float MathUtil::Angle(float x, float y) { return std::atan2(y, x) * RadToDeg; }
float MathUtil::SquaredDistance(Vector2 a, Vector2 b) { return Dot(a - b, a - b); }
float MathUtil::Distance(Vector2 a, Vector2 b) { return std::sqrt(SquaredDistance(a, b)); }

// The cross product of b - a and p - a: positive if p lies to the left, with y upwards. For a =
// (0, 0), b = (2, 0) and p = (1, 3) it is 3 * 2 = 6.
float MathUtil::PointToLineSignedDistance(Vector2 p, Vector2 a, Vector2 b) {
  return (p.y - a.y) * (b.x - a.x) - (p.x - a.x) * (b.y - a.y);
}

// How far along the way from a to b the closest point lies: 0 at a, 1 at b.
static float ProjectOnLine(Vector2 p, Vector2 a, Vector2 b) { return Dot(p - a, b - a) / Dot(b - a, b - a); }

Vector2 MathUtil::ClosestPointFromLine(Vector2 p, Vector2 a, Vector2 b) { return a + (b - a) * ProjectOnLine(p, a, b); }
// With a = (0, 0), b = (2, 0) and p = (3, 1) the projection is 1.5: the line and the ray give (3,
// 0), the segment stops at b.
Vector2 MathUtil::ClosestPointFromLineSegment(Vector2 p, Vector2 a, Vector2 b) {
  return a + (b - a) * std::clamp(ProjectOnLine(p, a, b), 0.f, 1.f);
}
Vector2 MathUtil::ClosestPointFromRay(Vector2 p, Vector2 a, Vector2 b) {
  return a + (b - a) * std::max(ProjectOnLine(p, a, b), 0.f);
}

std::optional<Vector2> MathUtil::LineLineIntersection(Vector2 a1, Vector2 b1, Vector2 a2, Vector2 b2) {
  // Writes each line as Dot(n, p) = c and solves for p by Cramer's rule. The same line twice has
  // det 0 too.
  const Vector2 n1{b1.y - a1.y, a1.x - b1.x}, n2{b2.y - a2.y, a2.x - b2.x};
  const float c1 = Dot(n1, a1), c2 = Dot(n2, a2), det = n1.x * n2.y - n1.y * n2.x;
  if (det == 0) return {};
  return Vector2{(n2.y * c1 - n1.y * c2) / det, (n1.x * c2 - n2.x * c1) / det};
}

std::optional<Vector3> MathUtil::LinePlaneIntersection(Vector3 point, Vector3 unitDirection, Vector3 planeNormal,
                                                       Vector3 planePoint) {
  const float d = unitDirection.Dot(planeNormal);
  if (std::abs(d) < std::numeric_limits<float>::denorm_min()) return {};
  // The distance may be negative: a plane behind the point is also hit.
  return point + unitDirection.Normalized() * ((planePoint - point).Dot(planeNormal) / d);
}

Vector2 MathUtil::RotatePoint(Vector2 point, Vector2 pivot, float radians) {
  const float sine = std::sin(radians), cosine = std::cos(radians);
  const Vector2 arm = point - pivot;
  return Vector2{arm.x * cosine - arm.y * sine, arm.y * cosine + arm.x * sine} + pivot;
}

float MathUtil::CalcValueByStrOp(float value1, float value2, std::string_view op) {
  if (op == "-") return value1 - value2;
  if (op == "*") return value1 * value2;
  if (op == "/") return value1 / value2;
  return value1 + value2;
}

// 3.14 isn't exactly pi, so this curve ends at 0.9992.
float MathUtil::EaseInSine(float t) { return 1 - std::cos(t * 3.14f * 0.5f); }
float MathUtil::EaseOutSine(float t) { return std::sin(t * 1.5707964f); }  // pi / 2
float MathUtil::EaseInOutCubic(float t) {
  const float u = 2 * t;
  // The second half is the first one turned around: 0.25 gives 0.0625, and 0.75 gives 0.9375.
  return u < 1 ? 0.5f * EaseInCubic(u) : 1 - 0.5f * EaseInCubic(2 - u);
}
float MathUtil::EaseInExpo(float t) { return std::exp2(10 * (t - 1)); }
float MathUtil::EaseOutExpo(float t) { return 1 - std::exp2(-10 * t); }
float MathUtil::EaseOutElastic(float t, float period) {
  if (t <= 0) return 0;
  if (t >= 1) return 1;
  return 1 + std::exp2(-10 * t) * std::sin((t - period / 4) * 2 * std::numbers::pi_v<float> / period);
}
float MathUtil::EaseOutBack(float t) {
  const float u = t - 1;
  // Peaks at about 1.1 near t = 0.58, then comes back to 1.
  return 1 + u * u * (1.70158f + 2.70158f * u);
}
