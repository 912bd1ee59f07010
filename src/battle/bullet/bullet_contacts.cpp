// What happens when a bullet's collider touches something: it hurts targets, and walls stop it.
#include <algorithm>

#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/world_mgr.h"
#include "config/tables/bullets.h"
#include "shell/app/layers.h"

void BulletBaseEntity::OnCustomCollisionEnter(const CustomTSCollision& col) {
  if (CanCollide() && HandleCollision(col)) DispatchCollision(EntityEvent::Entity_OnCustomCollisionEnter, col);
}

// The physics also reports the contacts of a disabled bullet.
bool BulletBaseEntity::CanCollide() const { return enableCol && (!Body() || Body()->Layer() != CLayerMgr::Hide); }

// Hurts a target, or ends at a wall. Returns whether this raises the event for listeners. There is no event at a wall
// if the weapon shoots through walls, nor at a shield that would stop the bullet without PassesShields. Other bullets
// that fly past a wall, such as hunting ones, raise it.
bool BulletBaseEntity::HandleCollision(const CustomTSCollision& col) {
  const Ref<BaseEntity> other(col.Entity());
  if (!other || other.Get() == this) return true;
  const int layer = other->Body() ? other->Body()->Layer() : 0;
  const bool isWall = layer == CLayerMgr::MapOutWall || layer == CLayerMgr::Stone;
  if (isWall && CDT_Weapon_Weapon::bThroughWall(*WeaponCfg)) return false;

  // --- a target
  auto* const living = dynamic_cast<Entity*>(other.Get());
  const bool isFriend = living && WorldMgr::IsSameTeam(EntityOwn.Get(), living);
  if (auto* const target = dynamic_cast<IAttackable*>(other.Get()); target && other != EntityOwn && !isFriend) {
    if (_MoveMgr->TracksByRays()) return true;  // its rays hurt the target
    HurtOnCollision(*target, col);
    if (living) EndOrFlyThrough(*living);
    const bool isShield = layer == CLayerMgr::BulletResist;  // ends even bullets that fly through targets
    if (isShield) CallReachWall(ShowsItsEnd());
    return true;
  }

  // --- a wall or another thing
  if (!EndsAtThing(other.Get())) return true;
  if (other->ForceResistBullet && PassesShields) return false;
  EndTarget = nullptr;
  EndTargetNotEntity = other;
  CallReachWall();
  return true;
}

void BulletBaseEntity::HurtOnCollision(IAttackable& target, const CustomTSCollision&) { TrigHurt(target); }

void BulletBaseEntity::EndOrFlyThrough(Entity& target) {
  if (ThroughEntity) {
    OnThroughEntity(target);
  } else if (!IsInProtecting) {
    EndTarget = &target;
    CallReachWall(ShowsItsEnd());
  }
  if (EntityOwn) EntityOwn->DispatchEvent(EntityEvent::HitTarget, 0, {Ref<BaseEntity>(&target)});
}

// Heroes' bullets end at their targets without sound and effect.
bool BulletBaseEntity::ShowsItsEnd() const { return EntityOwn && EntityOwn->TypeEntity != ETypeEntity::Hero; }

bool BulletBaseEntity::EndsAtThing(BaseEntity* thing) {
  if (!thing || !HitWall()) return false;
  if (thing->ReboundBullet) return false;       // this shield throws the bullet back
  if (_MoveMgr->HasDestTarget()) return false;  // a bullet that hunts an enemy flies past walls
  const int ownLayer = Body() ? Body()->Layer() : CLayerMgr::Bullet, layer = thing->Body() ? thing->Body()->Layer() : 0;
  const bool stops = thing->ForceResistBullet || CustomLayerCollisionMatrix::StopEachOther(ownLayer, layer);
  return stops && !WorldMgr::IsSameTeam(EntityOwn.Get(), thing);
}

void BulletBaseEntity::TrigHurt(IAttackable& target, int extraHurt) {
  const auto attack = _DataMgr->RunningAtkData;
  if (!attack) return;
  _DataMgr->TargHitData = attack->GetAttackStruct();
  const auto record = std::make_shared<CAttackBulletData>();
  record->weaponCfg = WeaponCfg;
  record->bulletObj = Ref<BulletBaseEntity>(this);
  const int64_t hpChange = _DataMgr->TargHitData.attack_Before - extraHurt;  // below 0
  mWorldMgr->SendHit_Bullet(&target, EntityOwn.Get(), hpChange, record);
  auto* const living = dynamic_cast<Entity*>(&target);
  if (!living) return;
  PlayHitEffect(*living);
  attack->AddDebuffsToTarget(*living);
  ++_DataMgr->hittedTime;
}

void BulletBaseEntity::PlayHitEffect(Entity& target) {
  const auto& attack = _DataMgr->RunningAtkData;
  const int effect = attack && attack->HitEffectID != 0 ? attack->HitEffectID : WeaponCfg->iHittedEffectID;
  target.PlayHittedEffect(target.Position(), target.transform->GetRotation(), effect, _ShowMgr->HitEffectScale);
}
