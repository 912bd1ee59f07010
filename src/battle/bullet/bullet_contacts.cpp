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

// A hidden collider still reports its contacts.
bool BulletBaseEntity::CanCollide() const { return enableCol && (!GoLogic || GoLogic->Layer() != CLayerMgr::Hide); }

// False: the contact isn't reported to listeners.
bool BulletBaseEntity::HandleCollision(const CustomTSCollision& col) {
  const Ref<BaseEntity> body(col.Entity());
  if (!body || body.Get() == this) return true;
  const int layer = body->GoLogic ? body->GoLogic->Layer() : 0;
  const bool wall = layer == CLayerMgr::MapOutWall || layer == CLayerMgr::Stone;
  if (wall && ThroughWall()) return false;
  auto* const living = dynamic_cast<Entity*>(body.Get());
  const bool friendly = living && WorldMgr::IsSameTeam(EntityOwn.Get(), living);
  if (auto* const target = dynamic_cast<IAttackable*>(body.Get()); target && body != EntityOwn && !friendly) {
    if (_MoveMgr->TracksByRays()) return true;  // its rays hurt the target
    HurtOnCollision(*target, col);
    if (living) EndOrFlyThrough(*living);
    if (layer == CLayerMgr::BulletResist) CallReachWall(ShowsItsEnd());
    return true;
  }
  if (!CheckHitWall(body.Get()) || body->ReboundBullet || _MoveMgr->HasDestTarget()) return true;
  if (body->ForceResistBullet && PassesShields) return false;
  EndTarget = nullptr;
  EndTargetNotEntity = body;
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

bool BulletBaseEntity::CheckHitWall(BaseEntity* entity) {
  if (!entity || !HitWall()) return false;
  const int own = GoLogic ? GoLogic->Layer() : CLayerMgr::Bullet,
            other = entity->GoLogic ? entity->GoLogic->Layer() : 0;
  const bool stops = entity->ForceResistBullet || CustomLayerCollisionMatrix::StopEachOther(own, other);
  return stops && !WorldMgr::IsSameTeam(EntityOwn.Get(), entity);
}

void BulletBaseEntity::TrigHurt(IAttackable& target, int extraHurt) {
  const auto snapshot = _DataMgr->RunningAtkData;
  if (!snapshot) return;
  _DataMgr->TargHitData = snapshot->GetAttackStruct();
  const auto record = std::make_shared<CAttackBulletData>();
  record->weaponCfg = WeaponCfg;
  record->bulletObj = Ref<BulletBaseEntity>(this);
  mWorldMgr->SendHit_Bullet(&target, EntityOwn.Get(), _DataMgr->TargHitData.attack_Before - extraHurt, record);
  auto* const living = dynamic_cast<Entity*>(&target);
  if (!living) return;
  PlayHitEffect(*living);
  snapshot->AddDebuffsToTarget(*living);
  ++_DataMgr->hittedTime;
}

void BulletBaseEntity::PlayHitEffect(Entity& target) {
  const auto& snapshot = _DataMgr->RunningAtkData;
  const int effect = snapshot && snapshot->HitEffectID != 0 ? snapshot->HitEffectID : WeaponCfg->iHittedEffectID;
  target.PlayHittedEffect(target.Position(), target.transform->GetRotation(), effect, _ShowMgr->HitEffectScale);
}
