// Rows of the weapon table for the bullets of a test.
#pragma once

#include <map>
#include <string>
#include <vector>

struct Cell {
  std::string column, value;
  Cell(const char* column, const char* value) : column(column), value(value) {}
  Cell(const char* column, int value) : column(column), value(std::to_string(value)) {}
};

// Values of iSpecialAttribute.
constexpr int throughWalls = 2, throughTargets = 4;

// A bullet that hurts by 10, and flies 20 units with 10 units a second. The cells change this, or add to it. All other
// cells are 0 or empty.
inline std::string BulletRow(int id, const std::vector<Cell>& cells = {}) {
  std::map<std::string, std::string> row{
      {"iWeaponID", std::to_string(id)}, {"iAttack", "10"}, {"sDistance", "20"}, {"sSpeed", "10"}, {"iTrigHurt", "1"}};
  for (const auto& [column, value] : cells) row[column] = value;
  std::string columns, values;
  for (const auto& [column, value] : row) {
    columns += column + " ";
    values += '"' + value + "\" ";
  }
  return "\n[Weapon_weapon]\n" + columns + "\n" + values + "\n";
}
