#include "config/tables/bullets.h"

int CDT_Weapon_Weapon::SubtractFlags(const TWeapon_weapon& row, int flags, bool withoutFour) {
  constexpr int highestFlag = 32;
  int value = row.iSpecialAttribute, flag = highestFlag;
  for (int i = 0; i < flags; ++i, flag /= 2) {
    if (value >= flag && !(withoutFour && flag == 4)) value -= flag;
  }
  return value;
}
