// Recipes by which a hero turns weapons that he carries, and one on the ground before him, into a new one.
#pragma once

#include <vector>

struct WeaponFormula {
  // These have an entry for each material: a weapon, and how many of it are needed. Nothing here looks at the type.
  std::vector<int> type, weaponId, needNum;
  int targetWeaponId = 0;  // the new weapon

  bool Contains(int weaponId) const;                       // as a material
  bool CanComPose(const std::vector<int>& weapons) const;  // these IDs are enough
};
using WeaponComPoseFormula = WeaponFormula;  // old name
