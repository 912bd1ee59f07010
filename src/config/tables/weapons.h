// Weapons: guns (Remote), and blades and the like (Near).
#pragma once

#include "config/tables/table.h"

// clang-format off
#include "config/records/begin.inc"
#include "config/records/weapons.records"
#include "config/records/end.inc"
// clang-format on

// Unlike other tables, these log each lookup of an unknown id.
template <class T>
struct WeaponTable : ConfigTable<T> {
  using ConfigTable<T>::ConfigTable;
  Row<T> GetItemByID(int nId) const {
    const Row<T> row = DataTableMgr::Instance().Find<T>(nId);
    if (!row) LogLookupError(this->error, nId);
    return row;
  }
};

struct CDT_Weapon_Near : WeaponTable<TWeapon_Near> {
  CDT_Weapon_Near() : WeaponTable("CDT_Weapon_Near GetItemByID Error ") {}
};

struct CDT_Weapon_Remote : WeaponTable<TWeapon_Remote> {
  CDT_Weapon_Remote() : WeaponTable("CDT_Weapon_Remote GetItemByID Error ") {}
};
