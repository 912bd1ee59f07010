// What WorldMgr::WeaponCreateBullet needs to make a bullet of a hero's weapon.
#pragma once

#include <optional>
#include <vector>

#include "battle/forward.h"
#include "platform/fixed.h"

// Where the hero stood and looked when a volley began. Its later bullets leave from there, too.
struct ShotOrigin {
  TSVector right, up, forward, pos;
};

// The angle of the first of n bullets that fan out around the hero's front, with `step` degrees between neighbours.
inline FP FirstFanAngle(int n, FP step) { return -FP(n - 1) / 2 * step; }

// One bullet of a hero's weapon.
struct WeaponShot {
  WeaponData& weapon;
  Player& player;
  Rotation rot;                               // its heading
  std::optional<ShotOrigin> from = {};        // none: where the hero stands now
  bool showEffect = true;                     // a flash at the muzzle
  int hitEffectID = 0;                        // 0: none
  int index = 0;                              // its place in the weapon's muzzles, and in `bullets`
  int bulletID = 0;                           // 0: the entry of `bullets` at `index`
  const std::vector<int>* bullets = nullptr;  // ids. Null or too short: the weapon's first bullet
};
