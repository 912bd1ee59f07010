#include "config/tables/bullets.h"

// Returns iSpecialAttribute without its highest flags; `flags` is how many. withoutFour: flag 4 isn't subtracted.
// This subtracts instead of testing bits. So a value below 0 has no flags, and one above 63 has all.
int CDT_Weapon_Weapon::SubtractFlags(const TWeapon_weapon& row, int flags, bool withoutFour) {
  constexpr int highestFlag = 32;
  int value = row.iSpecialAttribute, flag = highestFlag;
  for (int i = 0; i < flags; ++i, flag /= 2) {
    if (value >= flag && !(withoutFour && flag == 4)) value -= flag;
  }
  return value;
}
