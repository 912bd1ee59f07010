/*
 * Ties a weapon to its part slot for as long as the weapon lives, and reads iNextStrengthWeapon
 * from the gun or sword table, with 0 for other types and missing rows.
 */
#include "battle/weapon/weapon_normal.h"

#include "battle/entity/player.h"
#include "config/tables/items.h"
#include "config/tables/weapons.h"

CarriedWeapon::CarriedWeapon(int id, Player& owner)
    : WeaponData(id, owner), Part(Make<WeaponParts>()), IsTransforWeapon(GetTransforSuperiorWeapon() > 0) {
  Part->BelongWp = this;
}

// Another Ref may keep the slot longer than the weapon; its checks then return WeaponNoExist.
CarriedWeapon::~CarriedWeapon() { Part->BelongWp = nullptr; }

int CarriedWeapon::GetStrengthWeapon(int id) {
  switch (GetTypeByID(id)) {
    case WeaponType::Gun: {
      const auto row = DataTableMgr::Instance().Find<TWeapon_Remote>(id);
      return row ? row->iNextStrengthWeapon : 0;
    }
    case WeaponType::Sword: {
      const auto row = DataTableMgr::Instance().Find<TWeapon_Near>(id);
      return row ? row->iNextStrengthWeapon : 0;
    }
    default: return 0;
  }
}
