#include "support/weapon_rows.h"

// Distances are in m, unless a comment says more. The speed of attacks is in thousandths: 2000 is twice a second.

std::string GunRow(int id, const TableCells& cells) {
  constexpr int allBullets = -1;  // the gun fires all bullets that it names, not some of them at random
  return TableRow("Weapon_Remote",
                  {{"iWeaponID", id},
                   {"iAttackRange", 12},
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
  return TableRow("Weapon_Near",
                  {{"iWeaponID", id},
                   {"iAttackRange", 2},
                   {"iAttack", 20},
                   {"iAttackSpeed", 2500},
                   {"iPhaseCnt", 1},
                   {"iFxID", slash},
                   {"iFxDuration", 300}},  // ms
                  cells);
}

std::string BulletRow(int id, const TableCells& cells) {
  constexpr int hurts = 1;  // 0: the target only flinches
  return TableRow("Weapon_weapon",
                  {{"iWeaponID", id}, {"iAttack", 10}, {"sDistance", 20}, {"sSpeed", 10}, {"iTrigHurt", hurts}}, cells);
}

std::string SmallBulletRow(int id, const TableCells& cells) {
  constexpr int capsule = 1;
  TableCells withShape{{"iHurtShapeType", capsule}, {"sHurtShapeParam", "200|400|0"}};  // radius and length in mm
  withShape.insert(withShape.end(), cells.begin(), cells.end());
  return BulletRow(id, withShape);
}
