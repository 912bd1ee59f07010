#include "battle/bullet/riding_blades.h"

#include "battle/entity/entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"

void BoxShapedBullet::OnBindPhysics(int id) {
  if (!OnBeforePhysics(id)) return;
  OnCreatePhxBox(id, BodySize(), BodyCenter());
  Body()->SetLayer(CLayerMgr::Bullet);
}

void RidingBlade::CallStart() {
  BulletBaseEntity::CallStart();
  MoveSpd *= 2;
}

void RidingBlade::FollowOwner() {
  if (!EntityOwn) return;
  const CustomTSTransform& owner = *EntityOwn->transform;
  SetPosition(owner.Position() + owner.Forward() * offset());
  if (TurnsWithOwner()) transform->SetRotation(owner.GetRotation());
}

void RidingBlade::OnTick() {
  BulletBaseEntity::OnTick();
  if (!isExistAfterDead() && IsDeadOrRemoved(EntityOwn.Get())) return DisposeAll();
  if (isFollowOwner()) FollowOwner();
}

void ChargeBlade::OnBindPhysics(int id) {
  RidingBlade::OnBindPhysics(id);
  if (isFollowOwner()) FollowOwner();
}

// Hurts a target only if the last hit by this blade, and also the last one by its owner, are triHurtInterval ago.
void BreathStream::OnCustomCollisionStay(const CustomTSCollision& col) {
  const Ref<Entity> target(col.EntityAs<Entity>());
  if (!target || !EntityOwn || target == EntityOwn || WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) return;
  const FP now = mWorldMgr->CurTime();
  const bool wasHitByOwner = target->HittedSrc.Get() == EntityOwn.Get();
  const FP ownersLastHit = wasHitByOwner ? target->lastHittedTime : triHurtTime;
  if (now - ownersLastHit <= triHurtInterval) return;
  const auto lastHit = hurtTimes.find(target->ID);  // by this blade
  if (lastHit != hurtTimes.end() && now - lastHit->second <= triHurtInterval) return;
  triHurtTime = ownersLastHit;
  hurtTimes[target->ID] = now;
  TrigHurt(*target);
  EntityOwn->DispatchEvent(EntityEvent::HitTarget, 0, {Ref<BaseEntity>(target)});
}

void WideBoxBullet::OnBindPhysics(int id) {
  OnCreatePhxBox(id, {4, 2, 4});  // width, height, length
  Body()->SetLayer(CLayerMgr::Bullet);
}
