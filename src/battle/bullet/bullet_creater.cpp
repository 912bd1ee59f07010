/*
 * Creates a bullet through the world, then calls Initialize() and AttrSet() in the order that its
 * hooks expect.
 */
#include "battle/bullet/bullet_creater.h"

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/weapon/weapon_data.h"
#include "battle/world/world_mgr.h"

Ref<BulletBaseEntity> BulletFactory::GenerateBullet(const Args& args) {
  const auto made = WorldMgr::Get()->CreateEntityByTypeID(
      args.BulletID, ETypeEntity::Bullet, args.pos, Rotation::Euler(0, args.rota, 0),
      {.owner = args.EntSelf, .weaponData = args.WeaponData, .faceTarget = args.faceTarget});
  // The cast is to a reference, so an entity that is no bullet throws std::bad_cast here.
  const Ref<BulletBaseEntity> bullet(&dynamic_cast<BulletBaseEntity&>(*made));
  bullet->Initialize(args.showCreateEffect);
  const auto attack = Make<BulletAttack>(
      BulletAttack::Args{.entity = args.EntSelf, .bulletid = args.BulletID, .hitEffectID = args.hitEffectID});
  // The attack is completed before AttrSet(), because an OnAttrSet() override may already read it.
  attack->SetBackRatio(bullet->KnockBack());
  if (args.WeaponData) attack->CritDebuffID = args.WeaponData->GetCritDebuffID();
  bullet->AttrSet(attack);
  return bullet;
}
