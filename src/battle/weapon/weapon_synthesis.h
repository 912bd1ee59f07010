// Weapons of which a new one is made: the recipes, and how a hero melts what he carries with what lies before him.
#pragma once

#include <vector>

struct WeaponComPoseFormula {
  std::vector<int> type, weaponId, needNum;  // a material each
  int targetWeaponId = 0;

  bool Contains(int weaponId) const;
  bool CanComPose(const std::vector<int>& weapons) const;
};
