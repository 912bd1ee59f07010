// How a bullet leaves a hero's weapon: WorldMgr::WeaponCreateBullet makes it.
#pragma once

#include <optional>
#include <vector>

#include "battle/forward.h"
#include "platform/fixed.h"

// Where a volley is fired from.
struct ShotFrame {
  TSVector right, up, forward, pos;
};

// The angle of the first of n bullets that fan out around the hero's front, with `step` degrees between neighbours.
inline FP FirstOfFan(int n, FP step) { return -FP(n - 1) / 2 * step; }

// One bullet of a hero's weapon.
struct WeaponShot {
  WeaponData& weapon;
  Player& player;
  Rotation rot;                        // where it heads
  std::optional<ShotFrame> from = {};  // none: as the hero stands now
  bool showEffect = true;              // of the shot
  int hitEffectID = 0;
  int index = 0;     // of the muzzle, and in the list of bullets
  int bulletID = 0;  // below 1: the list's, else the weapon's own
  const std::vector<int>* bullets = nullptr;
  bool traceTarget = true;  // when the weapon does
};
