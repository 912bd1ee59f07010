#include "battle/bullet/lobbed_bullet.h"

#include "battle/entity/entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"

void LobbedBullet::OnBindPhysics(int id) {
  BulletBaseEntity::OnBindPhysics(id);
  Aim();
}

void LobbedBullet::Aim() {
  const TSVector start = Position();
  const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  const TSVector end = target ? target->Position() : start;
  m_StartPos = {start.x, start.z};
  m_TargetPos = {end.x, end.z};
  m_Dir = TSVector{end.x - start.x, 0, end.z - start.z}.Normalized();
  const FP distance = (m_TargetPos - m_StartPos).Length();
  const TSVector2 highestPoint{distance / 2, m_ParabolaVertex()}, landing{distance, 0};
  ComputerAB(highestPoint, landing);
  if (start.y == 0) SetPosition({start.x, 0.1_fp, start.z});
}

void LobbedBullet::ComputerAB(TSVector2 point1, TSVector2 point2) {
  const auto [x1, y1] = point1;
  const auto [x2, y2] = point2;
  const FP divisor = x1 * x2 * (x1 - x2);
  m_A = divisor == 0 ? FP(0) : (y1 * x2 - y2 * x1) / divisor;
  m_B = divisor == 0 ? FP(0) : (y2 * x1 * x1 - y1 * x2 * x2) / divisor;
}

void LobbedBullet::FrameTick() {
  const Ref<BulletBaseEntity> keep(this);
  if (m_AllowMove) {
    const TSVector next = Position() + m_Dir * MoveSpd / 15;  // about a frame's way: a logic frame has 66 ms
    const FP height = ComputerY((TSVector2{next.x, next.z} - m_StartPos).Length());
    SetPosition({next.x, height, next.z});
    if (height < 0 || m_Dir == TSVector::zero) Land();
  } else if (mWorldMgr->CurTime() > m_LiveTime) {
    End(BulletEnd::Time);
  }
  TickDeadDelay();
  BaseEntity::FrameTick();
}

void LobbedBullet::Land() {
  m_AllowMove = false;
  SetPosition({Position().x, m_StopY, Position().z});
  m_LiveTime = mWorldMgr->CurTime() + liveTime;
  OnLanded();
}

void LobbedBullet::OnLanded() {
  constexpr int puddle = 11002002;  // this bullet stays there, and hurts by touch
  if (FireForOwner(puddle, Position(), transform->GetRotation())) End(BulletEnd::Hit);
}
