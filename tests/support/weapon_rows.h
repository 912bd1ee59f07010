// Rows of weapons and bullets for a test, which only names the cells that matter to it:
//
//   GunRow(staff, {{"iAttackType", WeaponRemoteAttackType::Magic}, {"iMaxAttackNum", 2}})
//
// Each function fills in other cells that a weapon or a bullet of this kind needs.
#pragma once

#include <string>

#include "support/table_rows.h"

constexpr int plainBullet = 9900001;  // of guns that name no other. The test has to have a row for it

// A gun that fires single shots. It reaches 12 m, shoots twice a second, and needs 1 energy for a shot.
std::string GunRow(int id, const TableCells& cells = {});

// A melee weapon. It reaches 2 m, has an attack of 20, and swings 2.5 times a second.
std::string MeleeRow(int id, const TableCells& cells = {});

// A bullet that flies 20 m, 10 m in a second, and has an attack of 10. Its radius is 0.5 m, like that of
// all bullets without a shape.
std::string BulletRow(int id, const TableCells& cells = {});
// The same with a radius of 0.2 m.
std::string SmallBulletRow(int id, const TableCells& cells = {});

// For iSpecialAttribute of a bullet. They can be added.
constexpr int throughWalls = 2, throughTargets = 4;
