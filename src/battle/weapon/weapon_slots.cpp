// The weapons that a hero carries, and which one he uses. Each change returns the main weapon before and after it, and
// CWeaponComp does what follows from that.
#include "battle/weapon/weapon_slots.h"

#include <algorithm>

#include "battle/weapon/weapon_normal.h"

WeaponSlots::WeaponSlots() = default;
WeaponSlots::~WeaponSlots() = default;

WeaponSlots::Weapon WeaponSlots::GetCurWeaponData() const {
  if (main) return main;
  return inHandMode ? fists : nullptr;
}

std::vector<WeaponSlots::Weapon> WeaponSlots::OwnWeapons() const {
  auto weapons = slots;
  if (!lent) return weapons;
  const auto slot = std::ranges::find(weapons, lent);
  if (slot == weapons.end()) {  // the lent weapon is already used up
    weapons.push_back(own);
  } else {
    *slot = own;
  }
  return weapons;
}

WeaponSlots::Change WeaponSlots::Add(Weapon fresh, int slotCount) {
  if (main && int(slots.size()) >= slotCount) {
    slots[std::size_t(index)] = fresh;
  } else {  // before the main weapon, so `index` becomes the slot of the new one
    index = std::min(index, int(slots.size()));
    slots.insert(slots.begin() + index, fresh);
  }
  return {std::exchange(main, fresh), fresh};
}

WeaponSlots::Change WeaponSlots::Select(int slot) {
  index = slot;
  const Weapon before = main;
  main = std::size_t(slot) < slots.size() ? slots[std::size_t(slot)] : nullptr;
  return {before, main};
}

WeaponSlots::Change WeaponSlots::Replace(const Weapon& old, Weapon fresh) {
  std::ranges::replace(slots, Weapon(old), fresh);
  if (lent == old) lent = fresh;  // a new form of the lent weapon is lent, too
  return Select(index);
}

WeaponSlots::Change WeaponSlots::RemoveMain() {
  std::erase(slots, main);
  return {std::exchange(main, nullptr), nullptr};
}

WeaponSlots::Change WeaponSlots::Remove(const Weapon& weapon) {
  std::erase(slots, Weapon(weapon));
  return Select(0);  // the first slot
}

WeaponSlots::Change WeaponSlots::ReplaceAll(std::vector<Weapon> all) {
  slots = std::move(all);
  return Select(0);  // the first slot
}

WeaponSlots::Change WeaponSlots::Lend(Weapon weapon) {
  own = std::exchange(slots[std::size_t(index)], weapon);
  main = lent = weapon;
  return {own, weapon};
}

WeaponSlots::TakenBack WeaponSlots::TakeBack() {
  const Weapon returned = std::exchange(own, nullptr), temporary = std::exchange(lent, nullptr);
  auto slot = std::ranges::find(slots, temporary);
  if (slot == slots.end()) {  // the lent weapon is already used up
    slot = slots.insert(slot, returned);
  } else {
    *slot = returned;
  }
  const bool hasAnotherInHand = main && main != temporary;
  if (hasAnotherInHand) return {temporary, {.before = main, .now = main}};
  index = int(slot - slots.begin());
  main = returned;
  return {temporary, {.before = temporary, .now = returned}};
}

std::vector<WeaponSlots::Weapon> WeaponSlots::Clear() {
  auto all = std::exchange(slots, {});
  if (own) all.insert(all.begin(), own);
  main = own = lent = nullptr;
  index = 0;
  return all;
}
