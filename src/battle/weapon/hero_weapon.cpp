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
  CurData = &data;
  OnInitialize();
}

void HeroWeapon::OnInitialize() {
  BulletID = CurData->GetBulletID(0);
  BulletCfg = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(BulletID);
}

// A hero whom this weapon has made invisible is seen again.
void HeroWeapon::OnThrow() {
  if (CurData->IsInvisibleWeapon()) player->ResumeVisible();
}

void HeroWeapon::OnActiveCumulate() {
  if (!addAttrs.empty()) return;  // the same charge goes on, in another state of the hero
  CSkillUtil::AddAttrsToList(CurData->GetRoleXuliAttr(), addAttrs);
  player->DataEntity->ApplyOrRevert(addAttrs, CEntityData::apply);
}

void HeroWeapon::OnDisableCumulate() {
  player->DataEntity->ApplyOrRevert(std::exchange(addAttrs, {}), CEntityData::revert);
}

void HeroWeapon::SpendEnergy(int energy) { player->DataEntity->ChangeMPValue(energy); }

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
