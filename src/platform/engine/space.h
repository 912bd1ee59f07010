// Places in the scene. Floats do here: nothing that must be the same on every device is computed from them.
// Left-handed like the battle's: x points right, y up, z forward; a positive yaw turns z toward x.
#pragma once

struct Vector2 {
  float x = 0, y = 0;
  bool operator==(const Vector2&) const = default;
  Vector2 operator+(Vector2 other) const { return {x + other.x, y + other.y}; }
  Vector2 operator-(Vector2 other) const { return {x - other.x, y - other.y}; }
  Vector2 operator*(Vector2 other) const { return {x * other.x, y * other.y}; }  // each by each
  Vector2 operator*(float factor) const { return {x * factor, y * factor}; }
};

struct Vector3 {
  float x = 0, y = 0, z = 0;
  bool operator==(const Vector3&) const = default;
  Vector3 operator+(Vector3 other) const { return {x + other.x, y + other.y, z + other.z}; }
  Vector3 operator-(Vector3 other) const { return {x - other.x, y - other.y, z - other.z}; }
  Vector3 operator*(Vector3 other) const { return {x * other.x, y * other.y, z * other.z}; }  // each by each
  Vector3 operator*(float factor) const { return {x * factor, y * factor, z * factor}; }
  float Dot(Vector3 other) const { return x * other.x + y * other.y + z * other.z; }
  Vector3 Cross(Vector3 other) const {
    return {y * other.z - z * other.y, z * other.x - x * other.z, x * other.y - y * other.x};
  }
  float Length() const;
  Vector3 Normalized() const;                        // zero for the zero vector
  Vector3 Lerp(Vector3 target, float share) const;   // straight; the share is cut to 0 to 1 here and below
  Vector3 Slerp(Vector3 target, float share) const;  // turns and grows; straight when one of them is zero
};

struct Quaternion {
  float x = 0, y = 0, z = 0, w = 1;
  static Quaternion Euler(float pitch, float yaw, float roll);  // degrees; the roll turns first, the yaw last
  static Quaternion Around(Vector3 axis, float degrees);
  static Quaternion Facing(Vector3 forward);  // with its head up; the zero vector turns nothing
  bool operator==(const Quaternion&) const = default;
  Quaternion operator*(Quaternion inner) const;  // the inner one turns first
  Vector3 operator*(Vector3 v) const;
  Quaternion Inverse() const { return {-x, -y, -z, w}; }
  float Dot(Quaternion other) const { return x * other.x + y * other.y + z * other.z + w * other.w; }
  Quaternion Lerp(Quaternion target, float share) const;  // the shorter way, like Slerp, which turns evenly
  Quaternion Slerp(Quaternion target, float share) const;
};

// Where something stands, how it is turned and how large it is, seen from what it belongs to.
struct Placement {
  Vector3 position;
  Quaternion rotation;
  Vector3 scale{1, 1, 1};
  bool operator==(const Placement&) const = default;
  Placement operator*(const Placement& inner) const;  // what stands inside, seen from outside
  Placement Inside(const Placement& outer) const;     // the same place, seen from the other one
  Vector3 operator*(Vector3 point) const { return position + rotation * (point * scale); }
  Vector3 Forward() const { return rotation * Vector3{0, 0, 1}; }
  Vector3 Right() const { return rotation * Vector3{1, 0, 0}; }
  Vector3 Up() const { return rotation * Vector3{0, 1, 0}; }
};
