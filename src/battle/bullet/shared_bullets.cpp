/*
 * Registers six bullet classes under their numeric IDs and supplies their behaviour through the
 * hooks of the base bullets. The blades get a box in OnBindPhysics() and, while they follow, take
 * their place from the owner's transform in each tick. The bombs do their harm in CallStart(), by
 * distance and not by touch. Members carry what a later step needs, such as the times of earlier
 * hurts or bTriggered.
 */
#include "battle/bullet/shared_bullets.h"

#include "battle/bullet/bullet_data.h"
#include "battle/combat/cells.h"
#include "battle/entity/ai_entity.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/objects/boxes.h"
#include "battle/world/entity_classes.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"

void ListSharedBullets(EntityClasses& classes) {
  classes.Add<Bullet11000601>(11000601);
  classes.Add<Bullet11001001>(11001001);
  classes.Add<Bullet12000301>(12000301);
  classes.Add<Bullet12000401>(12000401);
  classes.Add<Bullet13002401>(13002401);
  classes.Add<Bullet15000302>(15000302);
}

// --- blades that ride ahead

void Bullet11000601::OnBindPhysics(int id) {
  if (!OnBeforePhysics(id)) return;
  OnCreatePhxBox(id, BodySize(), {}, false);
  GoLogic->SetLayer(CLayerMgr::Bullet);
}

void Bullet11000601::CallStart() {
  BulletBaseEntity::CallStart();
  MoveSpd *= 2;
}

void Bullet11000601::RideAhead() {
  if (!EntityOwn) return;
  const CustomTSTransform& owner = *EntityOwn->transform;
  SetPosition(owner.Position() + owner.Forward() * offset());
  transform->SetRotation(owner.GetRotation());
}

void Bullet11000601::OnTick() {
  BulletBaseEntity::OnTick();
  // The owner is checked before the blade is placed, so a blade whose owner is gone isn't moved
  // once more.
  if (!isExistAfterDead() && IsGone(EntityOwn.Get())) return DisposeAll();
  if (isFollowOwner()) RideAhead();
}

void Bullet12000401::OnBindPhysics(int id) {
  Bullet11000601::OnBindPhysics(id);
  if (isFollowOwner()) RideAhead();
}

void Bullet11001001::OnCustomCollisionStay(const CustomTSCollision& col) {
  const Ref<Entity> target(col.EntityAs<Entity>());
  if (!target || !EntityOwn || target == EntityOwn || WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) return;
  const FP now = mWorldMgr->CurTime(), lastHit = target->lastHittedTime;
  const bool ours = target->HittedSrc.Get() == EntityOwn.Get();
  const auto own = hurtTimes.find(target->ID);
  // If the owner was the last to hit this target, that hit's time counts, otherwise the one kept
  // in triHurtTime. After a hurt at 10.0 with an interval of 1, a stay at 11.0 is refused, and one
  // at 11.1 hurts.
  if (now - (ours ? lastHit : triHurtTime) <= triHurtInterval) return;
  if (own != hurtTimes.end() && now - own->second <= triHurtInterval) return;
  if (ours) triHurtTime = lastHit;
  hurtTimes[target->ID] = now;
  TrigHurt(*target);
  EntityOwn->DispatchEvent(EntityEvent::HitTarget, 0, {Ref<BaseEntity>(target)});
}

// --- a bomb that strikes at once

FP Bullet12000301::Radius() const { return CellDecimal(WeaponCfg->SAoeRange); }

void Bullet12000301::CallStart() {
  BulletRangeBomb::CallStart();
  enableCol = false;
  TrigEffectInStart();
}

void Bullet12000301::TrigEffectInStart() {
  if (bTriggered || !EntityOwn) return;
  const FP radius = Radius();
  const auto strike = [&](Entity* entity) {
    if (!entity || entity->Position().DistanceTo(Position()) >= radius) return;
    TrigHurt(*entity);
    bTriggered = true;
  };
  Entity* const target = EntityOwn->AttackTarget();
  strike(target);
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (!room) return;
  for (const auto& other : room->GetCurRoomMonsters()) {
    // The attack target was struck above without a look at its team. It is left out here, or one
    // bomb would hurt it twice.
    if (other.Get() != target && !WorldMgr::IsSameTeam(EntityOwn.Get(), other.Get())) strike(other.Get());
  }
  for (const auto& box : room->BoxesWithin(radius, Position())) {
    box->BeHitted(3);
    bTriggered = true;
  }
}

void Bullet12000301::OnTick() {
  BulletRangeBomb::OnTick();
  // The strike in CallStart() only sets the flag; the bomb ends here, after the base's tick.
  if (bTriggered) End(BulletEnd::Hit);
}

FP Bullet15000302::Radius() const { return CellDecimal(WeaponCfg->SAoeRange); }

void Bullet15000302::CallStart() {
  BulletRangeBomb::CallStart();
  Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  if (target && DataMgr().hittedTime == 0 && target->Position().DistanceTo(Position()) < Radius()) TrigHurt(*target);
}

void Bullet13002401::OnBindPhysics(int id) {
  OnCreatePhxBox(id, {4, 2, 4}, {}, false);
  GoLogic->SetLayer(CLayerMgr::Bullet);
}

// Turns the transform itself, where the base turns the heading of _MoveMgr.
void Bullet13002401::MoveReverse() { transform->Rotate({0, 180, 0}); }
