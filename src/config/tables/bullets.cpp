#include "config/tables/bullets.h"

// Returns iSpecialAttribute without its highest flags; `flags` is how many. withoutFour: flag 4 isn't subtracted.
// An old rule, kept on purpose: this subtracts instead of testing bits. For values below 0 and above 63, the result
// differs.
int CDT_Weapon_Weapon::SubtractFlags(const TWeapon_weapon& row, int flags, bool withoutFour) {
  constexpr int highestFlag = 32;
  int value = row.iSpecialAttribute, flag = highestFlag;
  for (int i = 0; i < flags; ++i, flag /= 2) {
    if (value >= flag && !(withoutFour && flag == 4)) value -= flag;
  }
  return value;
}
