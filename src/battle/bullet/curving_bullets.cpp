#include "battle/bullet/curving_bullets.h"

#include "battle/bullet/ballistic_kinds.h"
#include "battle/entity/entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"

BezierCurve::BezierCurve(TSVector2 start, TSVector2 end, FP aside, TSVector forward) {
  TSVector2 line = (end - start).Normalized();
  if (line == TSVector2{}) line = TSVector2{forward.x, forward.z}.Normalized();
  // At a right angle to the line.
  const TSVector2 side = line.y == 0 ? TSVector2{0, -line.x} : TSVector2{1, -line.x / line.y}.Normalized();
  m_Points = {start, start + (end - start) * 0.5_fp + side * aside, end};
}

FP BezierCurve::Length() const { return (m_Points[1] - m_Points[0]).Length() + (m_Points[2] - m_Points[1]).Length(); }

TSVector BezierCurve::GetPointFromBezierCurve(FP t) const {
  t = Clamp(t, 0, 1);
  const FP rest = 1 - t;
  const TSVector2 point = m_Points[0] * (rest * rest) + m_Points[1] * (2 * t * rest) + m_Points[2] * (t * t);
  return {point.x, 1, point.y};
}

void CurvingBullet::OnInitialize() {
  BulletBaseEntity::OnInitialize();
  const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  const TSVector start = Position(), end = target ? target->Position() : start + transform->Forward() * 10;
  const FP aside = RandomMgr::Get().Range(-m_CurRang, m_CurRang);
  curve = BezierCurve({start.x, start.z}, {end.x, end.z}, aside, transform->Forward());
  m_MaxMoveTime = curve.Length() / MoveSpd / 2;  // about twice as fast as after the curve
  m_MoveDir = transform->Forward();
  m_Timer = mWorldMgr->CurTime();
  m_MoveReverse = false;
}

void CurvingBullet::FrameTick() {
  if (!m_MoveReverse && !IsDisposed()) {
    const FP passed = mWorldMgr->CurTime() - m_Timer;
    if (m_MaxMoveTime > passed) {
      const TSVector next = curve.GetPointFromBezierCurve(passed / m_MaxMoveTime);
      transform->SetRotation(Rotation::Facing(next - Position(), transform->GetRotation()));
      MoveMgr().Init(*this);  // takes over the new heading
      SetPosition(next);
    } else {
      const bool leavesCurve = m_MaxMoveTime > 0;
      if (leavesCurve) {
        m_MoveDir = (curve.GetPointFromBezierCurve(1) - Position()).Normalized();
        m_MaxMoveTime = 0;
      }
      SetPosition(Position() + m_MoveDir * MoveSpd / 15);  // about a frame's way: a logic frame has 66 ms
    }
  }
  BulletBaseEntity::FrameTick();
}

void CurvingBullet::OnMove() {
  if (m_MoveReverse) BulletBaseEntity::OnMove();
}

void CurvingBullet::MoveReverse() {
  BulletBaseEntity::MoveReverse();
  m_MoveReverse = true;
}

void WeavingBullet::OnAwaked() {
  BulletBaseEntity::OnAwaked();
  if (!EntityOwn || !EntityOwn->AttackTarget()) return Diagnostic::Error("Bullet15000303=>atktarget is null");
  MoveCurve = true;
  actualAngle = transform->GetAngle();
  rotPositive = -rotPositive;
  curAngle = 0;
  targetAngle = rotPositive * offsetAngle();
}

void WeavingBullet::OnTick() {
  BulletBaseEntity::OnTick();
  if (!enableToMove || !MoveCurve) {
    if (IsDeadOrRemoved(EntityOwn.Get())) DisposeAll();
    return;
  }
  const bool turnsToOtherSide = Abs(curAngle) > Abs(targetAngle);
  if (turnsToOtherSide) {
    rotPositive = -rotPositive;
    curAngle = targetAngle;
    targetAngle = rotPositive * offsetAngle();
  }
  curAngle += rotPositive * deltaAngle();
  Rotate(curAngle + actualAngle);
}

void WeavingBullet::Rotate(FP angle) {
  SetDir(angle);
  transform->SetRotation(Rotation::Euler(0, angle, 0));
}

void WeavingBullet::MoveReverse() {
  MoveCurve = false;
  curAngle += 180;
  Rotate(curAngle + actualAngle);
}
