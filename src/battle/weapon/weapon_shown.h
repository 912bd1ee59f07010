// What views and buttons show of a weapon. The weapon itself belongs to the battle, which goes on changing it.
#pragma once

#include "platform/object.h"

struct WeaponShown {
  int ID = 0;      // 0: none
  int PartId = 0;  // 0: none
  int MPCost = 0;
  bool IsMainWeapon = false;
  bool HasSecond = false;  // another one comes with it

  bool operator==(const WeaponShown&) const = default;
};

// As the body of a notification.
struct WeaponNews : Object {
  explicit WeaponNews(WeaponShown weapon) : weapon(weapon) {}
  const WeaponShown weapon;
};
