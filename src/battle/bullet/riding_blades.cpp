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

// A RidingBlade ends with its owner. Unless isFollowOwner() is false, it also stays in front of him as he moves.
void RidingBlade::CallStart() {
  BulletBaseEntity::CallStart();
  MoveSpd *= 2;  // twice as fast as its row says
}

void RidingBlade::FollowOwner() {
  if (!EntityOwn) return;
  const CustomTSTransform& owner = *EntityOwn->transform;
  SetPosition(owner.Position() + owner.Forward() * offset());
  if (TurnsWithOwner()) transform->SetRotation(owner.GetRotation());
}

void RidingBlade::OnTick() {
  BoxShapedBullet::OnTick();
  if (IsDeadOrRemoved(EntityOwn.Get())) return DisposeAll();
  if (isFollowOwner()) FollowOwner();
}

void ChargeBlade::OnBindPhysics(int id) {
  RidingBlade::OnBindPhysics(id);
  if (isFollowOwner()) FollowOwner();
}

// Hurts each target that stays in it about once a second.
void BreathStream::OnCustomCollisionStay(const CustomTSCollision& col) {
  const Ref<Entity> target(col.EntityAs<Entity>());
  if (!target || !EntityOwn || target == EntityOwn || WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) return;
  constexpr int interval = 1;  // s
  const FP now = mWorldMgr->CurTime();
  // Somebody else may have hit the target since the owner did. Then the owner's last hit of another target counts.
  const bool wasHitByOwner = target->HittedSrc.Get() == EntityOwn.Get();
  const FP lastHitByOwner = wasHitByOwner ? target->lastHittedTime : ownersLastHit;
  const auto lastHit = lastHits.find(target->ID);
  const bool isHitByThis = lastHit != lastHits.end() && now - lastHit->second <= interval;
  if (now - lastHitByOwner <= interval || isHitByThis) return;
  ownersLastHit = lastHitByOwner;
  lastHits[target->ID] = now;
  TrigHurt(*target);
  EntityOwn->DispatchEvent(EntityEvent::HitTarget, 0, {Ref<BaseEntity>(target)});
}

void WideBoxBullet::OnBindPhysics(int id) {
  OnCreatePhxBox(id, {4, 2, 4});  // width, height, length
  Body()->SetLayer(CLayerMgr::Bullet);
}
