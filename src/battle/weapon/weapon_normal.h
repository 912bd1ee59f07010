// A weapon as it is carried: main or not, with a slot for one part, and with other forms into which it may change.
#pragma once

#include <array>

#include "battle/weapon/weapon_data.h"
#include "battle/weapon/weapon_parts.h"

enum class WeaponGroupType { None, MainWeapon, SecondaryWeapon };

class WeaponNormal : public WeaponData {
 public:
  WeaponNormal(int id, Player& owner);
  ~WeaponNormal() override;

  bool IsMainWeapon = false;
  bool IsTakenOver = false;  // from the hero before, and so not its hero's own, though it may be of that kind
  const Ref<WeaponParts> Part;
  const bool IsTransforWeapon;  // one form of a chain

  int GetTransforSuperiorWeapon() const;  // weapon_cells.cpp
  int GetTransforNextWeapon() const;
  int ComparisonId() const { return IsTransforWeapon ? GetTransforSuperiorWeapon() : ID; }
  static int GetStrengthWeapon(int id);  // 0: it has no stronger form

  // --- its part (weapon_parts.cpp)
  WeaponPartErr CheckWeaponPartInstallCond(int partId) const;  // 0 asks to remove
  WeaponPartErr InstallWeaponPart(int partId);                 // 0 removes
  void OnWeaponBeMainUse();
  void OnWeaponNoMainUse();

  // --- nothing here calls these
  static bool HasStrengthWeapon(int id) { return GetStrengthWeapon(id) > 0; }
};
