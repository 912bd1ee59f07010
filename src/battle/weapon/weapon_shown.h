// What views and buttons show of a weapon. The weapon itself belongs to the battle, which goes on changing it.
#pragma once

struct WeaponShown {
  int ID = 0;      // 0: none
  int PartId = 0;  // 0: none
  int MPCost = 0;
  bool IsMainWeapon = false;

  bool operator==(const WeaponShown&) const = default;
};
