// Bullets. Their sheet is called Weapon_weapon; those of the weapons are in weapons.h.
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
  // iSpecialAttribute is a sum of flags: 1 bCache, 2 bThroughWall, 4 bThroughEntity, 8 bThroughInsideWall, 16
  // bMoreHitp, 32 bIgnoreSheild. bCache also lets a bullet fly through entities. The functions subtract the higher
  // flags instead of testing bits, and the data rely on what that makes of values below 0 and above 63.
  static bool bThroughWall(const TWeapon_weapon& row) { return SubtractFlags(row, 4) > 1; }
  static bool bThroughEntity(const TWeapon_weapon& row) {
    return SubtractFlags(row, 3) > 3 || SubtractFlags(row, 5, true) > 0;
  }
  static FP GetProtectTime(const TWeapon_weapon& row) { return FP(row.iCreateProtectTime) / 1000; }  // s

  // --- nothing here calls these
  static bool bThroughInsideWall(const TWeapon_weapon& row) { return SubtractFlags(row, 2) > 7; }
  static bool bCache(const TWeapon_weapon& row) { return SubtractFlags(row, 5) > 0; }
  static bool bMoreHitp(const TWeapon_weapon& row) { return SubtractFlags(row, 1) > 15; }
  static bool bIgnoreSheild(const TWeapon_weapon& row) { return row.iBallistic < 0 || SubtractFlags(row, 0) > 31; }

 private:
  // iSpecialAttribute without its highest flags; `flags` is how many. withoutFour: flag 4 isn't subtracted.
  static int SubtractFlags(const TWeapon_weapon& row, int flags, bool withoutFour = false);
};
