#include "platform/engine/space.h"

#include <algorithm>
#include <cmath>
#include <numbers>

float Vector3::Length() const { return std::sqrt(Dot(*this)); }

Vector3 Vector3::Normalized() const {
  const float length = Length();
  return length > 0 ? *this * (1 / length) : Vector3();
}

Vector3 Vector3::Lerp(Vector3 target, float share) const {
  return *this + (target - *this) * std::clamp(share, 0.f, 1.f);
}

namespace {

// The direction at this share of the arc between two directions is from * first + to * second.
struct Arc {
  Arc(float cosine, float share) {
    const float angle = std::acos(std::clamp(cosine, -1.f, 1.f)), across = std::sin(angle);
    if (across < 1e-4f) {  // nearly parallel: the division below would not be exact
      from = 1 - share, to = share;
    } else {
      from = std::sin((1 - share) * angle) / across, to = std::sin(share * angle) / across;
    }
  }
  float from, to;
};

Quaternion Mix(Quaternion a, float ofA, Quaternion b, float ofB) {
  const Quaternion sum{a.x * ofA + b.x * ofB, a.y * ofA + b.y * ofB, a.z * ofA + b.z * ofB, a.w * ofA + b.w * ofB};
  const float length = std::sqrt(sum.Dot(sum));
  return length > 0 ? Quaternion{sum.x / length, sum.y / length, sum.z / length, sum.w / length} : Quaternion();
}

}  // namespace

Vector3 Vector3::Slerp(Vector3 target, float share) const {
  const float length = Length(), targetLength = target.Length();
  if (length == 0 || targetLength == 0) return Lerp(target, share);
  share = std::clamp(share, 0.f, 1.f);
  const Arc arc(Dot(target) / length / targetLength, share);
  const Vector3 direction = *this * (arc.from / length) + target * (arc.to / targetLength);
  return direction.Normalized() * (length + (targetLength - length) * share);
}

Quaternion Quaternion::Lerp(Quaternion target, float share) const {
  share = std::clamp(share, 0.f, 1.f);
  return Mix(*this, 1 - share, target, Dot(target) < 0 ? -share : share);
}

Quaternion Quaternion::Slerp(Quaternion target, float share) const {
  const float cosine = Dot(target);
  const Arc arc(std::abs(cosine), std::clamp(share, 0.f, 1.f));
  return Mix(*this, arc.from, target, cosine < 0 ? -arc.to : arc.to);
}

Quaternion Quaternion::Around(Vector3 axis, float degrees) {
  const double half = degrees * std::numbers::pi / 360;
  const Vector3 v = axis.Normalized() * float(std::sin(half));
  return {v.x, v.y, v.z, float(std::cos(half))};
}

Quaternion Quaternion::Euler(float pitch, float yaw, float roll) {
  return Around({0, 1, 0}, yaw) * Around({1, 0, 0}, pitch) * Around({0, 0, 1}, roll);
}

Quaternion Quaternion::Facing(Vector3 direction) {
  if (direction == Vector3()) return {};
  const double degrees = 180 / std::numbers::pi;
  return Euler(float(std::atan2(-direction.y, std::hypot(direction.x, direction.z)) * degrees),
               float(std::atan2(direction.x, direction.z) * degrees), 0);
}

Quaternion Quaternion::operator*(Quaternion b) const {
  return {w * b.x + x * b.w + y * b.z - z * b.y, w * b.y - x * b.z + y * b.w + z * b.x,
          w * b.z + x * b.y - y * b.x + z * b.w, w * b.w - x * b.x - y * b.y - z * b.z};
}

Vector3 Quaternion::operator*(Vector3 v) const {
  const Vector3 axis{x, y, z}, across = axis.Cross(v) * 2;
  return v + across * w + axis.Cross(across);
}

// A parent with a negative scale is mirrored. Seen from outside, its children then turn the other way round.
static Quaternion Mirror(Quaternion turn, Vector3 scale) {
  const auto side = [](float factor) { return factor < 0 ? -1.f : 1.f; };
  const float all = side(scale.x) * side(scale.y) * side(scale.z);
  return {turn.x * all * side(scale.x), turn.y * all * side(scale.y), turn.z * all * side(scale.z), turn.w};
}

Transform Transform::operator*(const Transform& inner) const {
  return {*this * inner.position, rotation * Mirror(inner.rotation, scale), scale * inner.scale};
}

// A parent with a scale of 0 has everything at its centre: 0 instead of a division by zero.
static Vector3 Divide(Vector3 a, Vector3 b) {
  return {b.x != 0 ? a.x / b.x : 0, b.y != 0 ? a.y / b.y : 0, b.z != 0 ? a.z / b.z : 0};
}

Transform Transform::RelativeTo(const Transform& outer) const {
  const Quaternion back = outer.rotation.Inverse();
  return {Divide(back * (position - outer.position), outer.scale), Mirror(back * rotation, outer.scale),
          Divide(scale, outer.scale)};
}
