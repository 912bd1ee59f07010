// Bullets. Their sheet is called after the weapons.
#pragma once

#include "config/tables/table.h"
#include "platform/fixed.h"

// clang-format off
#include "config/records/begin.inc"
#include "config/records/bullets.records"
#include "config/records/end.inc"
// clang-format on

struct CDT_Weapon_Weapon : ConfigTable<TWeapon_weapon> {
  CDT_Weapon_Weapon() : ConfigTable("CDT_Weapon_Weapon GetItemByID Error ") {}
  // Flags of a bullet. The data rely on how values outside of them read.
  static bool bThroughWall(const TWeapon_weapon& row) { return Rest(row, 4) > 1; }
  static bool bThroughEntity(const TWeapon_weapon& row) { return Rest(row, 3) > 3 || Rest(row, 5, true) > 0; }
  static FP GetProtectTime(const TWeapon_weapon& row) { return FP(row.iCreateProtectTime) / 1000; }

  // --- nothing here calls these
  static bool bThroughInsideWall(const TWeapon_weapon& row) { return Rest(row, 2) > 7; }
  static bool bCache(const TWeapon_weapon& row) { return Rest(row, 5) > 0; }
  static bool bMoreHitp(const TWeapon_weapon& row) { return Rest(row, 1) > 15; }
  static bool bIgnoreSheild(const TWeapon_weapon& row) { return row.iBallistic < 0 || Rest(row, 0) > 31; }

 private:
  static int Rest(const TWeapon_weapon& row, int flags, bool withoutFour = false);
};
