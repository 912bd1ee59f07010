// A weapon as a hero carries it: main weapon or not, with a slot for one part, and perhaps with other forms.
#pragma once

#include <array>

#include "battle/weapon/weapon_data.h"
#include "battle/weapon/weapon_parts.h"

enum class WeaponGroupType { None, MainWeapon, SecondaryWeapon };

class CarriedWeapon : public WeaponData {
 public:
  CarriedWeapon(int id, Player& owner);
  ~CarriedWeapon() override;

  bool IsMainWeapon = false;
  // The hero has taken it over from the hero whom he replaced. So it isn't the weapon that he started with, even if it
  // has the same ID.
  bool IsInherited = false;
  const Ref<WeaponParts> Part;  // its slot for a part; never null

  // Some weapons change their form when the player presses a button. Each form is a weapon with its own ID, and names
  // the same first form.
  const bool IsTransforWeapon;
  int GetTransforSuperiorWeapon() const;  // the ID of the first form
  int GetTransforNextWeapon() const;      // the ID of the next form; 0: none
  // The same for all forms of a weapon: the ID of the first form.
  int FirstFormID() const { return IsTransforWeapon ? GetTransforSuperiorWeapon() : ID; }

  // --- its part (weapon_parts.cpp). The partId may be noPart
  WeaponPartErr CheckWeaponPartInstallCond(int partId) const;
  WeaponPartErr InstallWeaponPart(int partId);
  void OnWeaponBeMainUse();  // the part's buff begins
  void OnWeaponNoMainUse();  // and ends

  // --- nothing here calls these. CommonFunction::GetStrengthenWeaponID() tells a hero's better first weapon
  static int GetStrengthWeapon(int id);  // iNextStrengthWeapon of a weapon. 0: none
  static bool HasStrengthWeapon(int id) { return GetStrengthWeapon(id) > 0; }
};
using WeaponNormal = CarriedWeapon;  // old name
