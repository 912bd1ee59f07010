// A copy of the facts about a weapon that views and buttons show. They can't read the weapon itself, because the battle
// changes it on another thread.
#pragma once

#include "platform/object.h"

struct WeaponViewData {
  int ID = 0;      // 0: none
  int PartId = 0;  // 0: none
  int MPCost = 0;
  bool IsCheaper = false;  // this hero pays less than others
  bool IsMainWeapon = false;
  bool HasSecondWeapon = false;  // it comes with a second weapon

  bool operator==(const WeaponViewData&) const = default;
};
