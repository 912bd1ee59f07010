// Vectors, rotations and places for what the player sees. These are floats: a battle, which has to be the same on every
// device, never uses them (see platform/fixed.h). As in the battle, x points right, y up and z forward, and a positive
// yaw turns z toward x.
#pragma once

struct Vector2 {
  float x = 0, y = 0;
  bool operator==(const Vector2&) const = default;
  Vector2 operator+(Vector2 other) const { return {x + other.x, y + other.y}; }
  Vector2 operator-(Vector2 other) const { return {x - other.x, y - other.y}; }
  Vector2 operator*(Vector2 other) const { return {x * other.x, y * other.y}; }  // x by x, y by y
  Vector2 operator*(float factor) const { return {x * factor, y * factor}; }
};

struct Vector3 {
  float x = 0, y = 0, z = 0;
  bool operator==(const Vector3&) const = default;
  Vector3 operator+(Vector3 other) const { return {x + other.x, y + other.y, z + other.z}; }
  Vector3 operator-(Vector3 other) const { return {x - other.x, y - other.y, z - other.z}; }
  Vector3 operator*(Vector3 other) const { return {x * other.x, y * other.y, z * other.z}; }  // x by x, and so on
  Vector3 operator*(float factor) const { return {x * factor, y * factor, z * factor}; }
  float Dot(Vector3 other) const { return x * other.x + y * other.y + z * other.z; }
  Vector3 Cross(Vector3 other) const {
    return {y * other.z - z * other.y, z * other.x - x * other.z, x * other.y - y * other.x};
  }
  float Length() const;
  Vector3 Normalized() const;  // zero for the zero vector
  // The vector on the way to the target: 0 is this one, 1 the target. Lerp moves its tip along a straight line. Slerp
  // turns it evenly, and changes its length evenly. Shares outside of 0 to 1 are cut, also those of a Quaternion.
  Vector3 Lerp(Vector3 target, float share) const;
  Vector3 Slerp(Vector3 target, float share) const;
};

struct Quaternion {
  float x = 0, y = 0, z = 0, w = 1;
  static Quaternion Euler(float pitch, float yaw, float roll);  // degrees; the roll turns first, the yaw last
  static Quaternion Around(Vector3 axis, float degrees);
  static Quaternion Facing(Vector3 direction);  // turns z there, without a roll. Zero: no rotation
  bool operator==(const Quaternion&) const = default;
  Quaternion operator*(Quaternion inner) const;  // turns by the inner one first, then by this one
  Vector3 operator*(Vector3 v) const;
  Quaternion Inverse() const { return {-x, -y, -z, w}; }
  float Dot(Quaternion other) const { return x * other.x + y * other.y + z * other.z + w * other.w; }
  // The rotation on the shorter way to the target. Lerp is faster, and Slerp turns evenly.
  Quaternion Lerp(Quaternion target, float share) const;
  Quaternion Slerp(Quaternion target, float share) const;
};

// Position, rotation and size of something, relative to its parent.
struct Transform {
  Vector3 position;
  Quaternion rotation;
  Vector3 scale{1, 1, 1};
  bool operator==(const Transform&) const = default;
  // The placement `inner` is relative to this one. The result is relative to the parent of this one.
  Transform operator*(const Transform& inner) const;
  Transform RelativeTo(const Transform& outer) const;  // the reverse: outer * a.RelativeTo(outer) is a
  Vector3 operator*(Vector3 point) const { return position + rotation * (point * scale); }
  Vector3 Forward() const { return rotation * Vector3{0, 0, 1}; }
};
