#include "support/weapon_rows.h"

#include <algorithm>

namespace {

// The row of a sheet that has these cells. `cells` replace those of `usual` in the same column.
std::string MakeRow(std::string_view sheet, int id, TableCells usual, const TableCells& cells) {
  for (const TableCell& cell : cells) {
    const auto replaced = std::ranges::find(usual, cell.column, &TableCell::column);
    if (replaced == usual.end()) {
      usual.push_back(cell);
    } else {
      *replaced = cell;
    }
  }
  std::string columns = "iWeaponID", row = std::to_string(id);
  for (const TableCell& cell : usual) {
    columns += ' ' + std::string(cell.column);
    row += " \"" + cell.text + '"';
  }
  return '[' + std::string(sheet) + "]\n" + columns + '\n' + row + '\n';
}

}  // namespace

std::string GunRow(int id, const TableCells& cells) {
  constexpr int allBullets = -1;  // the gun fires all bullets that it names, not some of them at random
  return MakeRow("Weapon_Remote", id,
                 {{"iAttackRange", 12},
                  {"iAttackSpeed", 2000},
                  {"iAttackCost", 1},
                  {"iBulletNum", 1},
                  {"sBulletID", plainBullet},
                  {"iRandomBulletIDNum", allBullets},
                  {"iAllowLongPress", 1}},
                 cells);
}

std::string MeleeRow(int id, const TableCells& cells) {
  constexpr int slash = 4000001;  // an effect of the sample game, which hurts
  return MakeRow("Weapon_Near", id,
                 {{"iAttackRange", 2},
                  {"iAttack", 20},
                  {"iAttackSpeed", 2500},
                  {"iPhaseCnt", 1},
                  {"iFxID", slash},
                  {"iFxDuration", 300}},
                 cells);
}

std::string BulletRow(int id, const TableCells& cells) {
  return MakeRow("Weapon_weapon", id, {{"iAttack", 10}, {"sDistance", 20}, {"sSpeed", 10}, {"iTrigHurt", 1}}, cells);
}

std::string SmallBulletRow(int id, TableCells cells) {
  constexpr int capsule = 1;
  cells.push_back({"iHurtShapeType", capsule});
  cells.push_back({"sHurtShapeParam", "200|400|0"});  // radius and length in mm
  return BulletRow(id, cells);
}
