// The weapons that a hero carries, a slot each, and what is in his hand: the main one, which a skill may have lent him,
// or nothing. Each change answers what the main weapon was and what it is; CWeaponComp does what follows from it.
#pragma once

#include <vector>

#include "battle/forward.h"

class WeaponNormal;

class WeaponSlots {
 public:
  static constexpr int slotsAtFirst = 2;
  using Weapon = Ref<WeaponNormal>;
  struct Change {
    Weapon before, now;
  };

  const std::vector<Weapon>& WeaponList() const { return slots; }
  int CurIndex() const { return index; }                  // of the main weapon
  const Weapon& CurData() const { return main; }          // the main weapon, or none
  const Weapon& HandWeaponData() const { return fists; }  // bare hands
  bool IsInHandMode() const { return strikes; }           // attacks with them
  bool IsWeasponReplacing() const { return bool(lent); }  // a skill has put its own weapon in place of the main one
  Weapon GetCurWeaponData() const;                        // what he attacks with, or none
  std::vector<Weapon> OwnWeapons() const;                 // his own in place of what a skill has lent him
  Weapon OwnMain() const { return lent && main == lent ? own : main; }
  void UseHands(bool bare) { strikes = bare; }

 protected:
  WeaponSlots();
  ~WeaponSlots();
  Change Add(Weapon fresh, int most);                // into his hand; without a free slot in place of the main one
  Change Select(int slot);                           // or none, where there is no such slot
  Change Exchange(const Weapon& old, Weapon fresh);  // in its slot
  Change Drop();                                     // the main one
  Change UseUp(const Weapon& weapon);                // and takes the first of the others
  Change Take(std::vector<Weapon> all);              // these from now on, with the first in his hand
  Change Lend(Weapon weapon);                        // in place of the main one
  struct Return {
    Weapon temporary;
    Change change;
  };
  Return GiveBack();            // and tells what had been lent
  std::vector<Weapon> Clear();  // all that he had, also the one set aside
  Weapon fists;

 private:
  std::vector<Weapon> slots;
  int index = 0;
  Weapon main, own, lent;  // own: set aside for the lent one
  bool strikes = true;
};
