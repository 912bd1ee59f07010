#include "battle/weapon/weapon_normal.h"

#include "battle/entity/player.h"

CarriedWeapon::CarriedWeapon(int id, Player& owner)
    : WeaponData(id, owner), Part(Make<WeaponParts>()), IsTransforWeapon(GetTransforSuperiorWeapon() > 0) {
  Part->BelongWp = this;
}

CarriedWeapon::~CarriedWeapon() { Part->BelongWp = nullptr; }
