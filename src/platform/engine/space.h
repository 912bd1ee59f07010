// Vectors, rotations and places for what the player sees, as floats. A battle has to be the same on every device, and
// uses platform/fixed.h instead. In both, x points right, y up and z forward, and a positive yaw turns z toward x.
#pragma once

struct Vector2 {
  float x = 0, y = 0;
  bool operator==(const Vector2&) const = default;
  Vector2 operator+(Vector2 other) const { return {x + other.x, y + other.y}; }
  Vector2 operator-(Vector2 other) const { return {x - other.x, y - other.y}; }
  Vector2 operator*(Vector2 other) const { return {x * other.x, y * other.y}; }
  Vector2 operator*(float factor) const { return {x * factor, y * factor}; }
};

struct Vector3 {
  float x = 0, y = 0, z = 0;
  bool operator==(const Vector3&) const = default;
  Vector3 operator+(Vector3 other) const { return {x + other.x, y + other.y, z + other.z}; }
  Vector3 operator-(Vector3 other) const { return {x - other.x, y - other.y, z - other.z}; }
  Vector3 operator*(Vector3 other) const { return {x * other.x, y * other.y, z * other.z}; }
  Vector3 operator*(float factor) const { return {x * factor, y * factor, z * factor}; }
  float Dot(Vector3 other) const { return x * other.x + y * other.y + z * other.z; }
  Vector3 Cross(Vector3 other) const {
    return {y * other.z - z * other.y, z * other.x - x * other.z, x * other.y - y * other.x};
  }
  float Length() const;
  Vector3 Normalized() const;  // zero for the zero vector
  // These return a vector between this one (share 0 or less) and the target (share 1 or more). Lerp moves the vector's
  // tip along a straight line. Slerp turns the vector evenly, and also changes its length evenly.
  Vector3 Lerp(Vector3 target, float share) const;
  Vector3 Slerp(Vector3 target, float share) const;
};

struct Quaternion {
  float x = 0, y = 0, z = 0, w = 1;
  static Quaternion Euler(float pitch, float yaw, float roll);  // degrees; the roll turns first, the yaw last
  static Quaternion Around(Vector3 axis, float degrees);
  static Quaternion Facing(Vector3 direction);  // turns +z into the direction, without a roll. Zero: no rotation
  bool operator==(const Quaternion&) const = default;
  Quaternion operator*(Quaternion first) const;  // turns by `first`, and then by this rotation
  Vector3 operator*(Vector3 v) const;
  Quaternion Inverse() const { return {-x, -y, -z, w}; }
  float Dot(Quaternion other) const { return x * other.x + y * other.y + z * other.z + w * other.w; }
  // These return a rotation between this one (share 0 or less) and the target (share 1 or more), on the shorter way.
  // Lerp is faster to compute, and Slerp turns evenly.
  Quaternion Lerp(Quaternion target, float share) const;
  Quaternion Slerp(Quaternion target, float share) const;
};

// Position, rotation and size of something, relative to its parent.
struct Transform {
  Vector3 position;
  Quaternion rotation;
  Vector3 scale{1, 1, 1};
  bool operator==(const Transform&) const = default;
  // If `child` is relative to this transform, the result is relative to the parent of this transform.
  Transform operator*(const Transform& child) const;
  Vector3 operator*(Vector3 point) const { return position + rotation * (point * scale); }  // the same for a point
  Transform RelativeTo(const Transform& parent) const;  // the reverse: parent * a.RelativeTo(parent) is a
  Vector3 Forward() const { return rotation * Vector3{0, 0, 1}; }
};
