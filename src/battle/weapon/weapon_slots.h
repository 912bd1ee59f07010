// The weapons that a hero carries, and which one he uses. This class only knows where they are: each change returns the
// main weapon before and after it, and CWeaponComp does what follows from that.
#pragma once

#include <vector>

#include "battle/forward.h"

class CarriedWeapon;

// A weapon may be:
// - carried: it has a slot;
// - the main weapon: the carried weapon that is in his hand, if any;
// - lent: a skill has put it in the slot of his own weapon, which is set aside until the skill ends;
// - his bare hands: always there, without a slot. In "hand mode" he attacks with them, even if he has a main weapon.
class WeaponSlots {
 public:
  static constexpr int initialSlotCount = 2;
  using Weapon = Ref<CarriedWeapon>;
  struct Change {
    Weapon before, now;  // the main weapon; null: none
  };

  const std::vector<Weapon>& WeaponList() const { return slots; }  // all that he carries, also a lent weapon
  int CurIndex() const { return index; }                           // slot of the main weapon
  const Weapon& MainWeapon() const { return main; }                // null: his hand is empty
  const Weapon& CurData() const { return main; }                   // old name of MainWeapon()
  const Weapon& BareHands() const { return fists; }                // his bare hands. Null before InitHandData()
  Weapon GetCurWeaponData() const;  // the main weapon; without one, his bare hands in hand mode, or else null
  bool IsInHandMode() const { return inHandMode; }
  void SetHandMode(bool on) { inHandMode = on; }

  // --- lent weapons
  bool IsWeasponReplacing() const { return bool(lent); }  // a skill has lent him a weapon
  // WeaponList() and MainWeapon() as they will be after the skill: with the weapon set aside in place of the lent one.
  std::vector<Weapon> OwnWeapons() const;
  Weapon OwnMain() const { return lent && main == lent ? own : main; }

 protected:
  WeaponSlots();
  ~WeaponSlots();
  Change Add(Weapon fresh, int slotCount);  // the new main weapon. If all slots are full, it replaces the old one
  Change Select(int slot);                  // makes the weapon in this slot the main one; no such slot: none
  Change Replace(const Weapon& old, Weapon fresh);  // puts another weapon in a slot
  Change RemoveMain();                              // removes the main weapon, and leaves his hand empty
  Change Remove(const Weapon& weapon);              // removes a weapon. Then the main weapon is that of the first slot
  Change ReplaceAll(std::vector<Weapon> all);       // all slots; the first weapon becomes the main one
  Change Lend(Weapon weapon);                       // puts it in the slot of the main weapon, which is set aside
  struct TakenBack {
    Weapon temporary;  // the weapon that was lent
    Change change;
  };
  TakenBack TakeBack();         // undoes Lend()
  std::vector<Weapon> Clear();  // removes all weapons, and returns them, also the one that was set aside
  Weapon fists;

 private:
  std::vector<Weapon> slots;
  int index = 0;
  Weapon main;  // null: his hand is empty
  Weapon lent;  // by a skill, or null
  Weapon own;   // set aside for the lent one, or null
  bool inHandMode = true;
};
