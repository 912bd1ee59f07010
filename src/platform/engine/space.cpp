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

// The weights of two directions for the direction at a share of the arc between them. That is first * begin + second *
// end. `cosine` is that of the angle between the two.
struct ArcWeights {
  ArcWeights(float cosine, float share) {
    const float angle = std::acos(std::clamp(cosine, -1.f, 1.f)), sine = std::sin(angle);
    const bool isNearlyParallel = sine < 1e-4f;  // a division by the sine would not be exact
    if (isNearlyParallel) {
      begin = 1 - share, end = share;
    } else {
      begin = std::sin((1 - share) * angle) / sine, end = std::sin(share * angle) / sine;
    }
  }
  float begin, end;
};

Quaternion WeightedSum(Quaternion a, float weightA, Quaternion b, float weightB) {  // with length 1
  const Quaternion sum{a.x * weightA + b.x * weightB, a.y * weightA + b.y * weightB, a.z * weightA + b.z * weightB,
                       a.w * weightA + b.w * weightB};
  const float length = std::sqrt(sum.Dot(sum));
  return length > 0 ? Quaternion{sum.x / length, sum.y / length, sum.z / length, sum.w / length} : Quaternion();
}

}  // namespace

Vector3 Vector3::Slerp(Vector3 target, float share) const {
  const float length = Length(), targetLength = target.Length();
  if (length == 0 || targetLength == 0) return Lerp(target, share);
  share = std::clamp(share, 0.f, 1.f);
  const ArcWeights weights(Dot(target) / length / targetLength, share);
  const Vector3 direction = *this * (weights.begin / length) + target * (weights.end / targetLength);
  return direction.Normalized() * (length + (targetLength - length) * share);
}

Quaternion Quaternion::Lerp(Quaternion target, float share) const {
  share = std::clamp(share, 0.f, 1.f);
  // The negative of a quaternion is the same rotation. The sign decides about the shorter way, here and in Slerp().
  return WeightedSum(*this, 1 - share, target, Dot(target) < 0 ? -share : share);
}

Quaternion Quaternion::Slerp(Quaternion target, float share) const {
  const float cosine = Dot(target);
  const ArcWeights weights(std::abs(cosine), std::clamp(share, 0.f, 1.f));
  return WeightedSum(*this, weights.begin, target, cosine < 0 ? -weights.end : weights.end);
}

Quaternion Quaternion::Around(Vector3 axis, float degrees) {
  const double halfAngle = degrees * std::numbers::pi / 360;  // radians
  const Vector3 vector = axis.Normalized() * float(std::sin(halfAngle));
  return {vector.x, vector.y, vector.z, float(std::cos(halfAngle))};
}

Quaternion Quaternion::Euler(float pitch, float yaw, float roll) {
  return Around({0, 1, 0}, yaw) * Around({1, 0, 0}, pitch) * Around({0, 0, 1}, roll);
}

Quaternion Quaternion::Facing(Vector3 direction) {
  if (direction == Vector3()) return {};
  constexpr double degreesPerRadian = 180 / std::numbers::pi;
  const double pitch = std::atan2(-direction.y, std::hypot(direction.x, direction.z)) * degreesPerRadian;
  const double yaw = std::atan2(direction.x, direction.z) * degreesPerRadian;
  return Euler(float(pitch), float(yaw), 0);
}

Quaternion Quaternion::operator*(Quaternion b) const {  // the product of two quaternions
  return {w * b.x + x * b.w + y * b.z - z * b.y, w * b.y - x * b.z + y * b.w + z * b.x,
          w * b.z + x * b.y - y * b.x + z * b.w, w * b.w - x * b.x - y * b.y - z * b.z};
}

Vector3 Quaternion::operator*(Vector3 v) const {
  const Vector3 axis{x, y, z}, side = axis.Cross(v) * 2;
  return v + side * w + axis.Cross(side);
}

// A parent with a negative scale mirrors its children. Seen from outside, they then turn the other way round.
static Quaternion Mirror(Quaternion rotation, Vector3 parentScale) {
  const auto sign = [](float factor) { return factor < 0 ? -1.f : 1.f; };
  const Vector3 signs{sign(parentScale.x), sign(parentScale.y), sign(parentScale.z)};
  const float product = signs.x * signs.y * signs.z;
  return {rotation.x * product * signs.x, rotation.y * product * signs.y, rotation.z * product * signs.z, rotation.w};
}

Transform Transform::operator*(const Transform& child) const {
  return {*this * child.position, rotation * Mirror(child.rotation, scale), scale * child.scale};
}

// Returns 0 for a division by 0: a parent with a scale of 0 has all its children in its middle.
static Vector3 Divide(Vector3 a, Vector3 b) {
  return {b.x != 0 ? a.x / b.x : 0, b.y != 0 ? a.y / b.y : 0, b.z != 0 ? a.z / b.z : 0};
}

Transform Transform::RelativeTo(const Transform& parent) const {
  const Quaternion inverse = parent.rotation.Inverse();
  return {Divide(inverse * (position - parent.position), parent.scale), Mirror(inverse * rotation, parent.scale),
          Divide(scale, parent.scale)};
}
