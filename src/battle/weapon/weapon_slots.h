// The weapons that a hero carries, and which one he uses. Each change returns the main weapon before and after it;
// CWeaponComp does what follows from that.
#pragma once

#include <vector>

#include "battle/forward.h"

class WeaponNormal;

// A weapon may be:
// - carried: it has a slot;
// - the main one: the carried weapon in his hand, if any;
// - lent: a skill has put it in the slot of his own weapon, which is set aside until the skill ends;
// - his bare hands: always there, without a slot. He may use them although he has a main weapon ("hand mode").
class WeaponSlots {
 public:
  static constexpr int initialSlotCount = 2;
  using Weapon = Ref<WeaponNormal>;
  struct Change {
    Weapon before, now;  // the main weapon; null: none
  };

  const std::vector<Weapon>& WeaponList() const { return slots; }  // carried, also the lent one
  int CurIndex() const { return index; }                           // slot of the main weapon
  const Weapon& CurData() const { return main; }                   // the main weapon, or null
  const Weapon& HandWeaponData() const { return fists; }           // null before CWeaponComp::InitHandData
  bool IsInHandMode() const { return inHandMode; }
  bool IsWeasponReplacing() const { return bool(lent); }  // a skill has lent him a weapon
  Weapon GetCurWeaponData() const;                        // the main weapon; without one, his bare hands in hand mode
  std::vector<Weapon> OwnWeapons() const;                 // carried, with the one set aside instead of the lent one
  Weapon OwnMain() const { return lent && main == lent ? own : main; }
  void SetHandMode(bool bare) { inHandMode = bare; }

 protected:
  WeaponSlots();
  ~WeaponSlots();
  Change Add(Weapon fresh, int most);               // the new main weapon. With `most` weapons, it replaces the old one
  Change Select(int slot);                          // no such slot: there is no main weapon then
  Change Replace(const Weapon& old, Weapon fresh);  // puts another weapon in a slot
  Change RemoveMain();                              // removes the main weapon, and leaves his hand empty
  Change Remove(const Weapon& weapon);              // removes a weapon; the first slot has the main weapon then
  Change ReplaceAll(std::vector<Weapon> all);       // replaces all; the first one is the main weapon
  Change Lend(Weapon weapon);                       // in the slot of the main weapon, which is set aside
  struct TakenBack {
    Weapon temporary;  // the weapon that was lent
    Change change;
  };
  TakenBack TakeBack();         // ends the loan
  std::vector<Weapon> Clear();  // removes all, and returns them with the one that was set aside
  Weapon fists;

 private:
  std::vector<Weapon> slots;
  int index = 0;
  Weapon main, lent;
  Weapon own;  // set aside for the lent one
  bool inHandMode = true;
};
