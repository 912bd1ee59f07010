#include "battle/weapon/weapon_bullets.h"

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/hero_walk.h"
#include "battle/entity/player.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "platform/text.h"
#include "shell/events/effects.h"
#include "shell/post.h"

namespace {

FP PerMille(std::string_view text) { return FP(ParseInt(text).value_or(0)) / 1000; }

}  // namespace

Ref<BulletBaseEntity> WorldMgr::WeaponCreateBullet(const WeaponShot& shot) {
  WeaponData& weapon = shot.weapon;
  Player& player = shot.player;
  const CustomTSTransform& hero = *player.transform;
  const ShotOrigin from = shot.from.value_or(ShotOrigin{hero.Right(), hero.Up(), hero.Forward(), hero.Position()});
  const std::size_t index = std::size_t(shot.index);

  // Which bullet it is.
  int bulletID = shot.bulletID;
  if (bulletID < 1) {
    const bool isListed = shot.bullets && index < shot.bullets->size();
    bulletID = isListed ? (*shot.bullets)[index] : weapon.GetBulletID(0);
  }

  // Damage, size and knock-back, with the bonuses for the last charge.
  const FP charged = player.LastCumulatedTime;  // s
  const FP critFac = weapon.GetCritFac() + weapon.GetCritFacAddByTime(charged);
  auto scale = weapon.GetBulletScaleByTime(charged);
  const FP magnify = player.DataEntity->attribute->FazhangBulletMagnifyPercent.Value();
  if (weapon.GetSubType() == WeaponSubType::Fazhang && magnify > 0) scale = scale.value_or(1) * (1 + magnify);
  const auto row = bulletID >= 1 ? CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(bulletID) : nullptr;
  FP knockBack;  // stays 0 if the hero uses his bare hands by now, and this is a late bullet of his last volley
  if (!player.WeaponComp->IsInHandMode()) {
    knockBack = weapon.GetBackRatio() + weapon.GetBackRatioAddByTime(charged) + (row ? PerMille(row->sBackRatio) : 0);
  }

  // The shot shakes the camera of its player, and pushes the hero forward, or back as a recoil. Each bullet of a volley
  // does that.
  if (player.IsSelf && row && row->iFireCameraShakeType >= 0) {
    X2MBridge::Post(LMEvent_PlayCameraShake{.ShakeType = CameraShakeType(row->iFireCameraShakeType)});
  }
  const FP push = FP(weapon.GetFireOffset()) / 100;  // m
  if (push != 0) {
    player.SelfMoveBy(player.transform->Forward() * push, {.slipping = false});
    player.MoveComp->InvokePlayerMove();
  }

  // The bullet leaves from its muzzle.
  const auto offsets = weapon.GetBulletOffset();
  const TSVector offset = index < offsets.size() ? offsets[index] : TSVector();
  const TSVector place = player.GetBulletCreatePos(from.pos, shot.index) + player.GetOffsetPos(offset);
  const Ref<BaseEntity> made = WorldMgr::Get()->CreateEntityByTypeID(
      bulletID, ETypeEntity::Bullet, place, shot.rot,
      {.owner = &player, .weaponData = Ref<WeaponData>(&weapon), .faceTarget = false});
  const Ref<BulletBaseEntity> bullet(dynamic_cast<BulletBaseEntity*>(made.Get()));
  if (!bullet) return nullptr;
  const bool muzzleTurnsWithHero = weapon.BulletPosUsePlayerInfo();
  if (!muzzleTurnsWithHero) {  // the bullet leaves as if he still stood as at the start of the volley
    bullet->SetPosition(
        player.GetBulletRelativeCreatePos(from.pos, from.right, from.up, from.forward, offset, shot.index));
    bullet->transform->SetRotation(shot.rot);
  }
  bullet->DistanceRange += weapon.GetRangeAddByTime(charged);
  bullet->Initialize(shot.showEffect);
  if (scale) bullet->SetScale(*scale);
  if (weapon.IsTraceTarget()) {
    Entity* const target = player.AttackTarget();
    bullet->TraceTarget = target;
    bullet->TraceTargetList.clear();
    if (target) bullet->TraceTargetList.push_back(target);
  }

  // What the bullet's hits do is fixed now. It doesn't change with the hero's attributes.
  const auto snapshot = Make<BulletAttack>(BulletAttack::Args{.entity = &player,
                                                              .bulletid = bulletID,
                                                              .critFac = critFac,
                                                              .extraHurt = weapon.GetAttackAddByTime(charged),
                                                              .hitEffectID = shot.hitEffectID});
  snapshot->SetBackRatio(knockBack);
  snapshot->CritDebuffID = weapon.GetCritDebuffID();
  snapshot->SrcWeaponType = WeaponType::Gun;
  const int debuff = weapon.GetDebuffID();
  if (debuff >= 1) snapshot->AddDebuff(debuff);
  snapshot->SetIsElem(debuff >= 1);
  snapshot->CritRate += weapon.GetAttackAddCirtByTime(charged);
  bullet->AttrSet(snapshot);
  return bullet;
}
