#include "battle/bullet/lobbed_bullet.h"

#include "battle/entity/entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"

void LobbedBullet::OnBindPhysics(int id) {
  BulletBaseEntity::OnBindPhysics(id);
  Aim();
}

// Plans an arc from the bullet to its owner's target.
void LobbedBullet::Aim() {
  const TSVector from = Position();
  const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  const TSVector to = target ? target->Position() : from;
  start = {from.x, from.z};
  direction = TSVector{to.x - from.x, 0, to.z - from.z}.Normalized();
  if (from.y == 0) SetPosition({from.x, 0.1_fp, from.z});

  // The arc begins at the height 0, and goes through its highest point (x1, y1) and the landing (x2, 0).
  const FP x2 = (TSVector2{to.x, to.z} - start).Length(), x1 = x2 / 2, y1 = m_ParabolaVertex();
  const FP divisor = x1 * x2 * (x1 - x2);
  a = divisor == 0 ? FP(0) : y1 * x2 / divisor;
  b = divisor == 0 ? FP(0) : -(y1 * x2 * x2) / divisor;
}

void LobbedBullet::FrameTick() {
  if (!hasLanded) {
    FlyAlongArc();
  } else if (mWorldMgr->CurTime() > endsAt) {
    End(BulletEnd::Time);
  }
  TickDeadDelay();
  BaseEntity::FrameTick();
}

void LobbedBullet::FlyAlongArc() {
  const TSVector next = Position() + direction * MoveSpd / 15;  // a step: 15 logic frames are about a second
  const FP x = (TSVector2{next.x, next.z} - start).Length(), height = a * x * x + b * x;
  SetPosition({next.x, height, next.z});
  if (height < 0 || direction == TSVector::zero) Land();
}

void LobbedBullet::Land() {
  hasLanded = true;
  constexpr FP heightOnGround = 0.2_fp;
  SetPosition({Position().x, heightOnGround, Position().z});
  endsAt = mWorldMgr->CurTime() + liveTime;
  OnLanded();
}

void LobbedBullet::OnLanded() {
  constexpr int puddle = 11002002;  // this bullet stays there, and hurts by touch
  if (FireForOwner(puddle, Position(), transform->GetRotation())) End(BulletEnd::Hit);
}
