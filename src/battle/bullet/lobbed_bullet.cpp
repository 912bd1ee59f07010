#include "battle/bullet/lobbed_bullet.h"

#include "battle/entity/entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"

void Bullet11002001::OnBindPhysics(int id) {
  BulletBaseEntity::OnBindPhysics(id);
  Aim();
}

void Bullet11002001::Aim() {
  const TSVector at = Position();
  const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  const TSVector goal = target ? target->Position() : at;
  m_StartPos = {at.x, at.z};
  m_TargetPos = {goal.x, goal.z};
  m_Dir = TSVector{goal.x - at.x, 0, goal.z - at.z}.Normalized();
  const FP d = (m_TargetPos - m_StartPos).Length();
  ComputerAB({d / 2, m_ParabolaVertex()}, {d, 0});
  if (at.y == 0) SetPosition({at.x, 0.1_fp, at.z});
}

// Finds A and B of an arc that begins at the height 0 and goes through both points.
void Bullet11002001::ComputerAB(TSVector2 point1, TSVector2 point2) {
  const auto [x1, y1] = point1;
  const auto [x2, y2] = point2;
  const FP d = x1 * x2 * (x1 - x2);
  m_A = d == 0 ? FP(0) : (y1 * x2 - y2 * x1) / d;
  m_B = d == 0 ? FP(0) : (y2 * x1 * x1 - y1 * x2 * x2) / d;
}

void Bullet11002001::FrameTick() {
  const Ref<BulletBaseEntity> keep(this);
  if (m_AllowMove) {
    const TSVector at = Position() + m_Dir * MoveSpd / 15;  // 15 frames a second
    const FP height = ComputerY((TSVector2{at.x, at.z} - m_StartPos).Length());
    SetPosition({at.x, height, at.z});
    if (height < 0 || m_Dir == TSVector::zero) Land();
  } else if (mWorldMgr->CurTime() > m_LiveTime) {
    End(BulletEnd::Time);
  }
  TickDeadDelay();
  BaseEntity::FrameTick();
}

void Bullet11002001::Land() {
  m_AllowMove = false;
  SetPosition({Position().x, m_StopY, Position().z});
  m_LiveTime = mWorldMgr->CurTime() + liveTime;
  OnLanded();
}

void Bullet11002001::OnLanded() {
  if (FireForOwner(11002002, Position(), transform->GetRotation())) End(BulletEnd::Hit);
}
