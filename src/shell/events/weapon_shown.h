// What views and buttons show of a weapon. The weapon itself belongs to the battle, which goes on changing it.
#pragma once

#include "platform/object.h"

struct WeaponShown {
  int ID = 0;      // 0: none
  int PartId = 0;  // 0: none
  int MPCost = 0;
  bool IsCheaper = false;  // than for others, by what he has learnt
  bool IsMainWeapon = false;
  bool HasSecond = false;  // another one comes with it

  bool operator==(const WeaponShown&) const = default;
};
