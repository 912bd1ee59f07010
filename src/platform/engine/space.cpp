#include "platform/engine/space.h"

#include <cmath>
#include <numbers>

float Vector3::Length() const { return std::sqrt(Dot(*this)); }

Vector3 Vector3::Normalized() const {
  const float length = Length();
  return length > 0 ? *this * (1 / length) : Vector3();
}

Quaternion Quaternion::Around(Vector3 axis, float degrees) {
  const double half = degrees * std::numbers::pi / 360;
  const Vector3 v = axis.Normalized() * float(std::sin(half));
  return {v.x, v.y, v.z, float(std::cos(half))};
}

Quaternion Quaternion::Euler(float pitch, float yaw, float roll) {
  return Around({0, 1, 0}, yaw) * Around({1, 0, 0}, pitch) * Around({0, 0, 1}, roll);
}

Quaternion Quaternion::Facing(Vector3 forward) {
  if (forward == Vector3()) return {};
  const double degrees = 180 / std::numbers::pi;
  return Euler(float(std::atan2(-forward.y, std::hypot(forward.x, forward.z)) * degrees),
               float(std::atan2(forward.x, forward.z) * degrees), 0);
}

Quaternion Quaternion::operator*(Quaternion b) const {
  return {w * b.x + x * b.w + y * b.z - z * b.y, w * b.y - x * b.z + y * b.w + z * b.x,
          w * b.z + x * b.y - y * b.x + z * b.w, w * b.w - x * b.x - y * b.y - z * b.z};
}

Vector3 Quaternion::operator*(Vector3 v) const {
  const Vector3 axis{x, y, z}, across = axis.Cross(v) * 2;
  return v + across * w + axis.Cross(across);
}

Placement Placement::operator*(const Placement& inner) const {
  return {*this * inner.position, rotation * inner.rotation, scale * inner.scale};
}

// What is squeezed to nothing has no inside: everything there is at its centre.
static Vector3 Divide(Vector3 a, Vector3 b) {
  return {b.x != 0 ? a.x / b.x : 0, b.y != 0 ? a.y / b.y : 0, b.z != 0 ? a.z / b.z : 0};
}

Placement Placement::Inside(const Placement& outer) const {
  const Quaternion back = outer.rotation.Inverse();
  return {Divide(back * (position - outer.position), outer.scale), back * rotation, Divide(scale, outer.scale)};
}
