// What a hero's weapon does when it attacks, and at other moments. Some weapon ids have a class of their own
// (special_hero_weapons.cpp).
#include "battle/weapon/hero_weapon.h"

#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/skill/skill_util.h"
#include "config/tables.h"
#include "config/tables/bullets.h"

HeroWeapon::HeroWeapon() = default;
HeroWeapon::~HeroWeapon() = default;

void HeroWeapon::Initialize(Player& entity, WeaponData& data) {
  player = &entity;
  weapon = &data;
  OnInitialize();
}

void HeroWeapon::OnInitialize() {
  firstBulletID = weapon->GetBulletID(0);
  firstBulletRow = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(firstBulletID);
}

// A hero whom this weapon has made invisible is seen again.
void HeroWeapon::OnLost() {
  if (weapon->IsInvisibleWeapon()) player->ResumeVisible();
}

void HeroWeapon::OnChargeBegin() {
  if (IsCharging()) return;  // the hero has only begun or stopped to walk, and his charge goes on
  CSkillUtil::AddAttrsToList(weapon->GetRoleXuliAttr(), chargeAttributes);
  const KeepShares ofMaxHpAndEnergy(*player->DataEntity);
  player->DataEntity->ApplyOrRevert(chargeAttributes, CEntityData::apply);
}

void HeroWeapon::OnChargeEnd() {
  const KeepShares ofMaxHpAndEnergy(*player->DataEntity);
  player->DataEntity->ApplyOrRevert(std::exchange(chargeAttributes, {}), CEntityData::revert);
}

void HeroWeapon::SpendEnergy(int energy) {
  player->DataEntity->ChangeMPValue(energy);  // subtracts it
}

Ref<HeroWeapon> CreateHeroWeapon(int weaponID) {
  static const auto classes = [] {
    Classes<HeroWeapon> list;
    RegisterHeroWeapons(list);
    return list;
  }();
  if (Ref<HeroWeapon> own = classes.Make(weaponID)) return own;
  if (WeaponData::GetTypeByID(weaponID) == WeaponType::Gun) return Make<HeroGun>();
  return Make<MeleeWeapon>();
}
