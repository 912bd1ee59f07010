#pragma once

// A cell of a map or a room: column and row.
struct Vector2Int {
  int x = 0, y = 0;
  bool operator==(const Vector2Int&) const = default;
  Vector2Int operator+(Vector2Int other) const { return {x + other.x, y + other.y}; }
  Vector2Int operator-(Vector2Int other) const { return {x - other.x, y - other.y}; }
};
